import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

/** What the values of some properties can name. */
type ReferenceReach = {
  readonly targetTypeIds: ReadonlySet<DomainTypeId>
  /** An inline value may refer to anything. */
  readonly holdsInlineValue: boolean
}

export function referenceReach(properties: Iterable<DomainTypeProperty>): ReferenceReach {
  const targetTypeIds = new Set<DomainTypeId>()
  let holdsInlineValue = false
  const waiting = [...properties]
  for (const { type } of waiting) {
    const element = type.kind === 'list' ? type.elementType : type
    if (element.kind === 'inline') holdsInlineValue = true
    if (element.kind === 'ref' && element.targetTypeId !== undefined) targetTypeIds.add(element.targetTypeId)
    const schema = elementSchemaOf(type)
    if (schema !== undefined) waiting.push(...InlineElementSchema.effectiveProperties(schema).ordered)
  }
  return { targetTypeIds, holdsInlineValue }
}

/** A type of which a package stores values. */
type StoredRowType = { readonly pkg: Package; readonly type: PackageTypeKey }

type StoredType = StoredRowType & { readonly resolved: ResolvedType }

const reachOfType = new WeakMap<ResolvedType, ReferenceReach>()

/**
 * The types whose stored values may name a row of the given ones. A key that does takes its id along, so that the
 * types which name the keyed row count too.
 */
export function storedRowTypesReaching(project: Project, types: Iterable<PackageTypeKey>): readonly StoredRowType[] {
  const reachedIds = new Set<DomainTypeId>()
  const addIdsOf = (type: PackageTypeKey): void => {
    reachedIds.add(type.domainTypeId)
    for (const { domainType } of project.typeIndex.declarationsOfCanonicalType(type)) reachedIds.add(domainType.id)
  }
  for (const type of types) addIdsOf(type)
  if (reachedIds.size === 0) return []
  const reaches = ({ resolved }: StoredType): boolean => {
    const reach = cachedCompute(reachOfType, resolved, () => referenceReach(resolved.effectiveProperties.ordered))
    return reach.holdsInlineValue || [...reach.targetTypeIds].some((id) => reachedIds.has(id))
  }
  const stored = storedTypesOf(project)
  let keyed = stored.filter(({ resolved }) => resolved.identity.compositeKey !== undefined)
  while (true) {
    const added = keyed.filter(reaches)
    if (added.length === 0) return stored.filter(reaches).map(({ pkg, type }) => ({ pkg, type }))
    for (const { type } of added) addIdsOf(type)
    keyed = keyed.filter((candidate) => !added.includes(candidate))
  }
}

/** Packages whose view of a type does not resolve are left out. */
const storedTypesOf = (project: Project): readonly StoredType[] =>
  [...project].flatMap((pkg) => {
    const overlaid = pkg.overlayInstances.types.filter((type) =>
      pkg.overlayInstances.getByType(type).some(OverlayDomainInstance.writesValues),
    )
    return PackageTypeKey.distinct([...pkg.authoredInstances.types, ...overlaid]).flatMap((type): StoredType[] => {
      const view = writerViewsOf(project, type).resolutionOf(pkg.id)
      return view.kind === 'resolved' ? [{ pkg, type, resolved: view.resolution.resolved }] : []
    })
  })
