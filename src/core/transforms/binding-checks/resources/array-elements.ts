/*
 * Judges how child resources sit below their parents, in two independent ways. One compares an
 * array element's model with what the parent's array accepts and words a disagreement as a
 * diagnostic. The other goes through the resources of a build and lists those whose rows are left
 * out for lack of a place. Both look parents up in the collection they are given, so an array
 * element whose parent is not in it produces no finding.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots } from '#core/catalog/models/child-element-slots.ts'
import { MasterDataElementTree } from '#core/catalog/models/master-data-element-tree.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { ResourceDiagnostic } from '#core/transforms/binding-checks/binding-warnings.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { indexChildFilledFields } from './child-filled-fields.ts'

/**
 * Lookup is all that is needed, so a collection with only some of the resources fits as well.
 */
type ResourcesById = { readonly get: (id: MasterDataResourceId) => MasterDataResource | undefined }

/**
 * The pattern picks every diagnostic whose code begins with 'arrayElement', so a new one with that
 * prefix joins by itself.
 */
type ArrayElementDiagnostic = Extract<ResourceDiagnostic, { readonly code: `arrayElement${string}` }>

/** What speaks against a resource as an element of its parent's array. */
export function findArrayElementLocationMismatch(
  catalog: Catalog,
  resources: ResourcesById,
  { location: child, parent: place }: MasterDataResource,
): ArrayElementDiagnostic | undefined {
  const parent = place.kind === 'arrayElement' ? resources.get(place.parentId) : undefined
  // Roots, direct children and elements whose parent is not found have no slot to compare with.
  // The repeated test of the kind also narrows the type, so that the array property can be read
  // below.
  if (place.kind !== 'arrayElement' || parent === undefined) return undefined
  const { arrayProperty: parentProperty } = place
  const tree = MasterDataElementTree.forCatalog(catalog)
  const match = MasterDataElementTree.matchArrayElementSlot(tree, {
    parent: parent.location,
    arrayProperty: parentProperty,
    child,
  })
  switch (match.kind) {
    case 'matched':
    // This outcome is as silent as a match, so an undefined result does not prove that the child
    // fits.
    case 'parentNotElement':
      return undefined
    // Both outcomes share one code, and the reason tells them apart.
    case 'propertyMissing':
    case 'noChildModel':
      return {
        code: 'arrayElementParentPropertyUnresolved',
        parentModel: parent.location,
        parentProperty,
        reason: match.kind,
      }
    case 'modelMismatch':
      return {
        code: 'arrayElementLocationMismatch',
        actualModel: child,
        parentProperty,
        expectedModels: match.expectedModels,
      }
    default:
      return assertNever(match)
  }
}

type DroppedChild = {
  readonly resourceId: MasterDataResourceId
  readonly resourceRefKey: string
  readonly childModel: KvxResourceLocation
  readonly parentResourceId: MasterDataResourceId
  readonly parentModel: KvxResourceLocation
}

/** A resource for which the backend's format has no place below its parent, so that its rows are left out. */
export type MasterDataChildDrop =
  | (DroppedChild & { readonly kind: 'directChildResourceDropped'; readonly ownerPackageId: PackageId })
  | (DroppedChild & { readonly kind: 'arrayElementResourceDropped'; readonly arrayProperty: KvxPropertyName })

/** Those of the resources of a build, which may hold only a part of the package's. */
export function collectMasterDataChildDrops(
  resources: ResourcesById & Iterable<MasterDataResource>,
  pkg: PackageStructure,
  catalog: Catalog,
): readonly MasterDataChildDrop[] {
  // The index is built from the whole package, even when the build holds only a part of it.
  const { directChildDrops } = indexChildFilledFields(catalog, pkg)
  return Array.from(resources).flatMap(({ id: resourceId, location, parent: place }): MasterDataChildDrop[] => {
    if (place.kind === 'root') return []
    const { parentId: parentResourceId } = place
    const parent = resources.get(parentResourceId)
    const resourceRefKey = ExternalResourceRef.masterDataKey(pkg.id, resourceId)
    const dropped = { resourceId, resourceRefKey, parentResourceId }
    const direct = directChildDrops.get(resourceId)
    // The index speaks about the package's own parent, so it applies only if the build holds that
    // very object. With a different or absent parent, a direct child yields nothing and an array
    // element is still judged by its slot below.
    if (direct !== undefined && parent === pkg.masterDataResources.get(parentResourceId)) {
      // The index entry supplies the two models that the shared fields lack.
      return [{ kind: 'directChildResourceDropped', ...dropped, ...direct, ownerPackageId: pkg.id }]
    }
    if (place.kind !== 'arrayElement' || parent === undefined) return []
    const { arrayProperty } = place
    const placement = { parent: parent.location, child: location, arrayProperty }
    // Any outcome other than 'dropped' means that there is nothing to report, so each resource
    // adds at most one entry to the list.
    if (ChildElementSlots.under(catalog, placement).kind !== 'dropped') return []
    const models = { childModel: location, parentModel: parent.location }
    return [{ kind: 'arrayElementResourceDropped', ...dropped, ...models, arrayProperty }]
  })
}
