import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots, type DirectChildDrop } from '#core/catalog/models/child-element-slots.ts'
import { boundMasterDataResources } from '#core/model/bound-resources/bound-resources.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { cachedComputeWeakPair, entryOf } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

type ChildFilledFields = {
  /** By parent, the keys that the resources below it fill. */
  readonly filledFields: ReadonlyMap<MasterDataResourceId, ReadonlySet<KvxPropertyName>>
  /** By child, those for which the backend's format has no place. */
  readonly directChildDrops: ReadonlyMap<MasterDataResourceId, DirectChildDrop>
}

const fieldsOfPackage = new WeakMap<PackageStructure, WeakMap<Catalog, ChildFilledFields>>()

export const indexChildFilledFields = (catalog: Catalog, pkg: PackageStructure): ChildFilledFields =>
  cachedComputeWeakPair(fieldsOfPackage, pkg, catalog, () => {
    const filledFields = new Map<MasterDataResourceId, Set<KvxPropertyName>>()
    const directChildDrops = new Map<MasterDataResourceId, DirectChildDrop>()
    for (const child of boundMasterDataResources(pkg)) {
      const parent = child.parent()
      if (parent === undefined) continue
      const { parent: place } = child.resource
      const arrayProperty = place.kind === 'arrayElement' ? place.arrayProperty : undefined
      const placement = { parent: parent.location, child: child.location, arrayProperty }
      const drop = ChildElementSlots.directChildDrop(catalog, placement)
      if (drop !== undefined) directChildDrops.set(child.id, drop)
      const slots = ChildElementSlots.under(catalog, placement)
      if (slots.kind !== 'slots') continue
      const keys = entryOf(filledFields, parent.id, () => new Set<KvxPropertyName>())
      for (const key of slots.jsonKeys) keys.add(key)
    }
    return { filledFields, directChildDrops }
  })
