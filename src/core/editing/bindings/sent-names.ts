import type { Catalog } from '#core/catalog/catalog.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import {
  type MountedSite,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceCoordinate,
  mountedSiteRowSourceKey,
} from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import type { ChoosingResource } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { entryNameKey } from '#core/validation/action-targets/entries.ts'
import { keysOfSentRow, sentNamespaceOf } from '#core/validation/action-targets/sent-rows.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

type SentModel = {
  readonly project: Project
  /** Looks for resources in itself and in all that it depends on. */
  readonly pkg: Package
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
}

export type SentName = {
  readonly name: string
  /** The texts of its row, by which people know it. */
  readonly texts: string
}

/**
 * The names under which resources of a model are sent, such as the items that a price can be paid in: a mistyped one
 * would be sent too. It looks at rows, so that it is computed when a list opens.
 */
export function sentNamesOf({ project, pkg, catalog, location }: SentModel): readonly SentName[] {
  const keyName = entryNameKey(catalog.getModelFor(location))
  if (keyName === undefined) return []
  const names = new Map<string, SentName>()
  for (const holder of project.dependencyGraph.getDependencyClosurePackages(pkg)) {
    const bound = requirePackage(project, holder.id)
    const textsOf = new Map<string, readonly PropertyId[]>()
    for (const root of holder.masterDataResources) {
      if (root.parent.kind !== 'root' || root.location.service !== location.service) continue
      const sent = sentNamespaceOf(root, { project, catalog, pkg: holder })
      if (sent.kind === 'notDeployed') continue
      for (const sentRow of sent.rows) {
        const { scope } = sentRow
        const name = KvxResourceLocation.equals(scope.location, location) ? keysOfSentRow(sentRow)(keyName) : undefined
        if (!name || names.has(name)) continue
        const resource = holder.masterDataResources.get(scope.resourceId)
        const properties = textsOf.get(scope.resourceId) ?? textProperties(resource && siteOf(bound, resource))
        textsOf.set(scope.resourceId, properties)
        const row = scope.origin.kind === 'mounted' ? scope.origin.sourceRow?.instance : undefined
        const texts = properties.flatMap((id) => row?.getValue(id) ?? []).filter((text) => text !== '' && text !== name)
        names.set(name, { name, texts: texts.slice(0, MOST_TEXTS).join(' · ') })
      }
    }
  }
  return inNaturalOrder([...names.values()], ({ name }) => name)
}

const MOST_TEXTS = 2

const textProperties = (site: MountedSite | undefined): readonly PropertyId[] =>
  (site === undefined ? [] : mountedSiteEffectiveProperties(site).ordered).flatMap(({ id, type }) =>
    type.kind === 'primitive' && type.primitiveType === 'string' ? id : [],
  )

function siteOf(bound: ProjectPackage, resource: MasterDataResource): MountedSite | undefined {
  const mountPath = bound.resolveEffectiveMountPath(resource)
  return mountPath && bound.resolveMountPathToSite(mountPath)
}

export type NamedEntry = Pick<SentModel, 'location'> & {
  /** An action takes it. Nobody pays a sword for a sword, so that the rows don't name themselves. */
  readonly isTaken?: boolean
}

/**
 * The property that holds what resources of a model are called: that from which they have their names, when they are made
 * of the same rows, else the only reference to the rows that they are made of.
 */
export function namingProperty(
  { location, catalog, isTaken = false }: NamedEntry & Pick<SentModel, 'catalog'>,
  choices: readonly BindableProperty[],
  { resource, bound }: ChoosingResource,
): BindableProperty | undefined {
  const keyField = catalog.getModelFor(location)?.keys.at(-1)?.fieldName
  if (keyField === undefined) return undefined
  const named = bound.pkg.masterDataResources.toArray().flatMap((other) => {
    const binding = KvxResourceLocation.equals(other.location, location)
      ? other.declaredBindings.getPreferredByParameterName(keyField)
      : undefined
    const site = binding?.kind === 'domainProperty' ? siteOf(bound, other) : undefined
    return site && binding?.kind === 'domainProperty' ? { site, source: binding.source } : []
  })
  const own = siteOf(bound, resource)
  const rows = own && mountedSiteRowSourceKey(own)
  // The rows may be those of a resource above.
  const steps = selfAndAncestors(bound.pkg.masterDataResources, resource).findIndex(
    ({ ownMountPath }) => ownMountPath !== undefined,
  )
  const ofRows = choices.filter(({ source }) => source.scopes.length === steps)
  const ofSameRows = named.find(({ site }) => mountedSiteRowSourceKey(site) === rows)
  if (ofSameRows !== undefined && !isTaken) {
    const key = BindingSource.terminalKey(ofSameRows.source.terminal)
    return ofRows.find(({ source }) => BindingSource.terminalKey(source.terminal) === key)
  }
  const types = new Set(
    named.flatMap(({ site, source: { terminal } }) => {
      const rowSource = mountedSiteRowSourceCoordinate(site)
      // References are sent as ids.
      const isId = terminal.kind === 'direct' && terminal.propertyId === RESERVED_ID
      return isId && rowSource?.kind === 'ordinary' ? PackageTypeKey.toKeyString(rowSource.type) : []
    }),
  )
  const references = ofRows.filter(({ propertyType }) => {
    const typeId = PropertyType.referencedTypeId(propertyType, { includeInline: false })
    const type = typeId && bound.project.typeIndex.canonicalType(bound.pkg, typeId)
    return type !== undefined && types.has(PackageTypeKey.toKeyString(type))
  })
  const ownReferences = references.filter(({ refDisplayPath }) => refDisplayPath.length === 0)
  const [reference, ...others] = ownReferences.length > 0 ? ownReferences : references
  return others.length === 0 ? reference : undefined
}
