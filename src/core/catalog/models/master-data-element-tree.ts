import type { Catalog } from '#core/catalog/catalog.ts'
import { formatModel } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataElement } from './master-data-format.ts'

/** A key inside the items of a model and what stands below it. */
export type ChildSlot = {
  readonly jsonKey: KvxPropertyName
  /** The key holds one object, not a list. */
  readonly singular: boolean
  /** None where the key holds plain values. */
  readonly models: readonly CatalogModelLocation[]
}

/** Where the master data of all services takes which models, by the name of the holding model. */
export type MasterDataElementTree = ReadonlyMap<string, readonly ChildSlot[]>

const trees = new WeakMap<Catalog, MasterDataElementTree>()

export const MasterDataElementTree = {
  forCatalog: (catalog: Catalog): MasterDataElementTree => cachedCompute(trees, catalog, () => buildTree(catalog)),

  /** Nothing for a model that no master data holds. */
  childSlots: (
    tree: MasterDataElementTree,
    { service, modelName }: CatalogModelLocation,
  ): readonly ChildSlot[] | undefined => tree.get(formatModel(service, modelName)),
}

function buildTree(catalog: Catalog): MasterDataElementTree {
  const tree = new Map<string, readonly ChildSlot[]>()
  const add = ({ modelRef, children = [] }: MasterDataElement) => {
    if (modelRef === undefined) return
    const model = formatModel(modelRef.service, modelRef.model)
    tree.set(model, children.map(toSlot).reduce(withSlot, tree.get(model) ?? []))
    children.forEach(add)
  }
  for (const { masterData } of catalog) masterData?.elements.forEach(add)
  return tree
}

const toSlot = ({ jsonKey, maximumItems, modelRef }: MasterDataElement): ChildSlot => ({
  jsonKey,
  singular: maximumItems === 1,
  models: modelRef === undefined ? [] : [{ service: modelRef.service, modelName: modelRef.model }],
})

/** A model that stands in several places takes under one key what any of them takes. */
function withSlot(slots: readonly ChildSlot[], slot: ChildSlot): readonly ChildSlot[] {
  const known = slots.find(({ jsonKey }) => jsonKey === slot.jsonKey)
  if (known === undefined) return [...slots, slot]
  const added = slot.models.filter(
    (model) =>
      !known.models.some(({ service, modelName }) => service === model.service && modelName === model.modelName),
  )
  if (added.length === 0) return slots
  return slots.map((other) => (other === known ? { ...known, models: [...known.models, ...added] } : other))
}
