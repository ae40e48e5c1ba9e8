import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots } from '#core/catalog/models/child-element-slots.ts'
import type { BoundMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'

/** Where the rows of a master data resource stand in what the backend receives. */
export type RowPlacement =
  /** Each row is an entry of its own. */
  | 'placed'
  /** A row stands inside the entries of its parent rows, in each that it belongs to. */
  | 'underParent'
  /** The format has no place for them, or the parent is missing. */
  | 'notPlaced'

/** Follows from no row: whether there are any, and whether they have a parent row, others decide. */
export function rowPlacementOf(catalog: Catalog, resource: BoundMasterDataResource): RowPlacement {
  const { ancestors } = resource.ancestors
  const chain = [resource, ...ancestors]
  const rootIndex = chain.findIndex(({ location }) => catalog.isRootModel(location))
  const isPlaced = chain.slice(0, rootIndex).every((child, index) => {
    const parent = chain[index + 1]
    const { parent: parentRef } = child.resource
    const arrayProperty = parentRef.kind === 'arrayElement' ? parentRef.arrayProperty : undefined
    const placement = parent && { parent: parent.location, child: child.location, arrayProperty }
    return placement !== undefined && ChildElementSlots.under(catalog, placement).kind === 'slots'
  })
  if (rootIndex < 1 || !isPlaced) return 'notPlaced'
  return rootIndex === 1 ? 'placed' : 'underParent'
}
