import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataElementTree, takesModel } from './master-data-element-tree.ts'

/** A resource below another one, by their models. */
type ChildPlacement = {
  readonly parent: CatalogModelLocation
  readonly child: CatalogModelLocation
  /** Only a resource that is an element of a list names the key that holds it. */
  readonly arrayProperty?: KvxPropertyName
}

/** The keys of the parent's items that a child fills. */
export type ChildElementSlots =
  | { readonly kind: 'slots'; readonly jsonKeys: readonly KvxPropertyName[] }
  /** The format has no place for the child, or leaves open which of several is meant. */
  | { readonly kind: 'dropped' }
  /** No master data holds the parent itself. */
  | { readonly kind: 'parentNotElement' }

/** A direct child for which the backend's format has no place. */
export type DirectChildDrop = { readonly childModel: CatalogModelLocation; readonly parentModel: CatalogModelLocation }

export const ChildElementSlots = {
  under(catalog: Catalog, { parent, child, arrayProperty }: ChildPlacement): ChildElementSlots {
    const slots = catalog.isRootModel(parent)
      ? MasterDataElementTree.topLevelSlots(catalog, parent.service)
      : MasterDataElementTree.childSlots(MasterDataElementTree.forCatalog(catalog), parent)
    if (slots === undefined) return { kind: 'parentNotElement' }
    const jsonKeys = slots.filter((slot) => takesModel(slot, child)).map(({ jsonKey }) => jsonKey)
    const filled = arrayProperty === undefined ? jsonKeys : jsonKeys.filter((jsonKey) => jsonKey === arrayProperty)
    return filled.length === 1 ? { kind: 'slots', jsonKeys: filled } : { kind: 'dropped' }
  },

  /** Nothing for an element of a list, which names its place. */
  directChildDrop(catalog: Catalog, placement: ChildPlacement): DirectChildDrop | undefined {
    if (placement.arrayProperty !== undefined) return undefined
    const { parent: parentModel, child: childModel } = placement
    return ChildElementSlots.under(catalog, placement).kind === 'dropped' ? { childModel, parentModel } : undefined
  },
}
