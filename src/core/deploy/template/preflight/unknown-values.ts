import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import { transformsRunFor } from '#core/deploy/template/preparation/run-transforms.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { TypedValuePlace } from '#core/model/project/typed-values.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { type UnknownValue, unknownValuesOf } from '#core/rows/checks/unknown-values.ts'
import { packagePropertyReadersOf } from '#core/transforms/resource-facts/property-readers.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyName } from '#core/values/names/names.ts'

/** Whether any package of the project sends something else because of the value. */
export const isDecidingValue = (
  { place, subject: { packageId } }: UnknownValue,
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
): boolean =>
  Array.from(project).some(({ id }) => decidingPlacesOf(requirePackage(project, id), catalog)(packageId, place))

/** Conditions and calls that decide what a package sends and name what does not exist, in whichever package they stand. */
export const collectUnknownValues = (
  bound: ProjectPackage,
  catalog: Catalog,
): readonly DeployTemplateWarning<'fixedValueUnknown'>[] => {
  const decides = decidingPlacesOf(bound, catalog)
  return Array.from(bound.project).flatMap(({ id: packageId }) =>
    unknownValuesOf(packageId, bound.project).flatMap((value) =>
      decides(packageId, value.place) ? [{ kind: 'fixedValueUnknown', value }] : [],
    ),
  )
}

type PlaceJudge = (packageId: PackageId, place: TypedValuePlace) => boolean

const judges = new WeakChainCache<PlaceJudge>()

/** Whether what a package sends depends on a fixed value that stands there. */
const decidingPlacesOf = (bound: ProjectPackage, catalog: Catalog): PlaceJudge =>
  cachedComputeWeakChain(judges, [bound.project.structure, catalog], bound.pkg.id, () => {
    const run = new Set(transformsRunFor(bound).map(({ packageId, transformId }) => `${packageId}/${transformId}`))
    const laid = new Set(
      bound.pkg.masterDataResources.toArray().flatMap((resource) =>
        materializeResolutions(resource, bound)
          .flatMap(materializeContextsOf)
          .map(({ hostDeclaration, transform }) => laidKey(hostDeclaration, transform.targetPropertyId)),
      ),
    )
    const isRead = conditionedReadsOf(bound, catalog)
    return (packageId, place) => {
      switch (place.kind) {
        case 'propertyCondition':
          return isRead({ packageId, domainTypeId: place.typeId }, place.propertyPath)
        case 'transformCondition':
        case 'delegation':
          return run.has(`${packageId}/${place.transformId}`)
        case 'masterDataCall':
          return packageId === bound.pkg.id
        case 'laidCall':
          return laid.has(laidKey({ packageId, domainTypeId: place.typeId }, place.propertyId))
        // The game reads player data and shows components; nothing of them is sent.
        case 'decodedCall':
        case 'component':
          return false
        default:
          return assertNever(place)
      }
    }
  })

const laidKey = (declaration: PackageTypeKey, propertyId: PropertyId): string =>
  `${PackageTypeKey.toKeyString(declaration)}/${propertyId}`

type ReadJudge = (
  declaration: PackageTypeKey,
  propertyPath: readonly [...above: PropertyId[], property: PropertyId],
) => boolean

/** Whether a value is sent, or decides by its own condition about one that is. */
function conditionedReadsOf({ project, pkg }: ProjectPackage, catalog: Catalog): ReadJudge {
  const { typeIndex } = project.withoutRows()
  const readers = packagePropertyReadersOf(requirePackage(project, pkg.id), catalog)
  const readOfTypes = new Map<string, ReadonlySet<PropertyId>>()
  const readIn = (type: PackageTypeKey): ReadonlySet<PropertyId> => {
    const rowSource = RowSourceCoordinate.key({ kind: 'ordinary', type })
    const read = new Set<PropertyId>()
    const views = typeIndex
      .declarationsOfCanonicalType(type)
      .map(({ resolution }) => resolution.resolved.properties.effective)
    const waiting = views.flatMap(({ ordered }) => ordered.filter(({ id }) => readers.needsOf(rowSource, id)))
    for (const { id } of waiting) {
      if (read.has(id)) continue
      read.add(id)
      for (const { byId, byName } of views) {
        const requirement = byId.get(id)?.requirement
        if (requirement?.kind !== 'conditional') continue
        waiting.push(
          ...propertyNamesOf(requirement.condition).flatMap((name) => byName.get(PropertyName.trusted(name)) ?? []),
        )
      }
    }
    return read
  }
  return (declaration, [...above]) => {
    const propertyId = above.pop()
    const type = typeIndex.rowTypeOf(declaration)
    const [list, ...further] = above
    if (propertyId === undefined) return false
    if (list === undefined) {
      return cachedCompute(readOfTypes, PackageTypeKey.toKeyString(type), () => readIn(type)).has(propertyId)
    }
    const elements = {
      kind: 'inlineElement',
      hostType: type,
      declaringHost: declaration,
      propertyPath: [list, ...further],
    } as const
    return readers.needsOf(RowSourceCoordinate.key(elements), propertyId) !== undefined
  }
}
