import { sentReferenceValue } from '#core/deploy/reads/source-reads/sent-reference-warnings.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { mapTypedValues, type TypedValue, typedValuesOf } from '#core/model/project/typed-values.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import {
  cachedComputeTwoLevel,
  cachedComputeWeakChain,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** A package in the project as a deployment reads it; its resources, types and rows have the same ids there. */
export const sentRevision = (project: Project, pkg: Package): ProjectPackage =>
  requirePackage(withSentValues(requirePackageRevision(project, pkg).project), pkg.id)

const sentProjects = new WeakMap<Project, Project>()

/**
 * Fixed values name rows as cells do. A row whose key another package gives is sent under another id than it stores:
 * here calls hand that id over, and conditions of transforms ask for it. Conditions of properties read what cells store,
 * which may be either id, so that both mean the row. It is the same project where that changes nothing.
 */
export function withSentValues(project: Project): Project {
  const known = sentProjects.get(project)
  if (known !== undefined) return known
  let sent = project
  for (const pkg of project) {
    sent = Result.unwrapInvariant(sent.withReplacedPackage(sentPackage(project, pkg)), 'the project holds its packages')
  }
  sentProjects.set(project, sent)
  // An id that is put in twice may be the one of another row.
  sentProjects.set(sent, sent)
  return sent
}

const packagesOfStructure = new WeakChainCache<Package>()

function sentPackage(project: Project, pkg: Package): Package {
  const values = keyedValuesOf(project, pkg.id)
  const sentValues = new Map(
    values.flatMap((typed) => {
      const value = sentValueOf(typed, { project, writer: pkg })
      return value === typed.value ? [] : [[textOf(typed), value] as const]
    }),
  )
  if (sentValues.size === 0) return pkg
  const variant = `${pkg.id}/${JSON.stringify([...sentValues])}`
  const structure = cachedComputeWeakChain(packagesOfStructure, [project.structure], variant, () => {
    const withoutRows = project.withoutRows()
    return mapTypedValues(requirePackage(withoutRows, pkg.id).pkg, withoutRows, (typed) =>
      typed.rowType === undefined ? typed.value : (sentValues.get(textOf(typed)) ?? typed.value),
    )
  })
  return structure.withFields({ authoredInstances: pkg.authoredInstances, overlayInstances: pkg.overlayInstances })
}

const textOf = ({ declaring, type, place, value }: TypedValue): string =>
  JSON.stringify([declaring, targetOf(type), place.kind === 'propertyCondition', value])

const targetOf = (type: PropertyType) => PropertyType.referencedTypeId(type, { includeInline: false })

const keyedValues = new WeakMap<ProjectStructure, Map<PackageId, readonly TypedValue[]>>()

/** The fixed values that name rows whose ids follow from a key. All others are sent as they stand. */
const keyedValuesOf = (project: Project, packageId: PackageId): readonly TypedValue[] =>
  cachedComputeTwoLevel(keyedValues, project.structure, packageId, () => {
    const { typeIndex } = project.withoutRows()
    return typedValuesOf(packageId, project).filter(
      ({ rowType }) => rowType !== undefined && typeIndex.typeIdentity(rowType).deployKey.kind === 'elected',
    )
  })

function sentValueOf(
  { declaring: declaringPackageId, type, place, value }: TypedValue,
  { project, writer }: { readonly project: Project; readonly writer: Package },
): StaticValue {
  const targetTypeId = targetOf(type)
  if (targetTypeId === undefined) return value
  const reference = { declaringPackageId, targetTypeId }
  if (place.kind !== 'propertyCondition' || typeof value !== 'string') {
    return sentReferenceValue(value, reference, { writer, project })
  }
  const identities = CompositeIdentityContext.forPackage(writer, project, 'deploy')
  const named = identities.matchRef({ ...reference, rawValue: value })
  if (named.kind !== 'unique') return value
  const storedId = named.rows[0].row.instance.id
  const others = [storedId, named.composedId].filter((id) => {
    const match = identities.matchRef({ ...reference, rawValue: id })
    return match.kind === 'unique' && match.rows[0].row.instance.id === storedId
  })
  const ids = new Set<string>([value, ...others])
  return ids.size === 1 ? value : [...ids]
}
