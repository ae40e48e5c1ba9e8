import type { Catalog } from '#core/catalog/catalog.ts'
import { formatModel } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataElement } from './master-data-format.ts'

/** A key inside the items of a model and what stands below it. */
type ChildSlot = {
  readonly jsonKey: KvxPropertyName
  /** The key holds one object, not a list. */
  readonly singular: boolean
  /** None where the key holds plain values. */
  readonly models: readonly CatalogModelLocation[]
}

/** Where the master data of all services takes which models, by the name of the holding model. */
export type MasterDataElementTree = ReadonlyMap<string, readonly ChildSlot[]>

/** Whether a key of the parent's items takes resources of the child's model. */
type ArrayElementSlotMatch =
  | { readonly kind: 'matched' }
  /** No master data holds the parent's model. */
  | { readonly kind: 'parentNotElement' }
  | { readonly kind: 'propertyMissing' }
  /** The key holds plain values. */
  | { readonly kind: 'noChildModel' }
  | { readonly kind: 'modelMismatch'; readonly expectedModels: readonly CatalogModelLocation[] }

const trees = new WeakMap<Catalog, MasterDataElementTree>()

export const MasterDataElementTree = {
  forCatalog: (catalog: Catalog): MasterDataElementTree => cachedCompute(trees, catalog, () => buildTree(catalog)),

  /** Nothing for a model that no master data holds. */
  childSlots: (
    tree: MasterDataElementTree,
    { service, modelName }: CatalogModelLocation,
  ): readonly ChildSlot[] | undefined => tree.get(formatModel(service, modelName)),

  /** What stands in the master data of a service itself, beside no other element. */
  topLevelSlots: (catalog: Catalog, service: KvxServiceName): readonly ChildSlot[] =>
    catalog.getService(service)?.masterData?.elements.map(toSlot) ?? [],

  matchArrayElementSlot(
    tree: MasterDataElementTree,
    {
      parent,
      arrayProperty,
      child,
    }: {
      readonly parent: CatalogModelLocation
      readonly arrayProperty: KvxPropertyName
      readonly child: CatalogModelLocation
    },
  ): ArrayElementSlotMatch {
    const slots = MasterDataElementTree.childSlots(tree, parent)
    if (slots === undefined) return { kind: 'parentNotElement' }
    const slot = slots.find(({ jsonKey }) => jsonKey === arrayProperty)
    if (slot === undefined) return { kind: 'propertyMissing' }
    if (slot.models.length === 0) return { kind: 'noChildModel' }
    return takesModel(slot, child) ? { kind: 'matched' } : { kind: 'modelMismatch', expectedModels: slot.models }
  },
}

export const takesModel = ({ models }: ChildSlot, { service, modelName }: CatalogModelLocation): boolean =>
  models.some((model) => model.service === service && model.modelName === modelName)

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
  const added = slot.models.filter((model) => !takesModel(known, model))
  if (added.length === 0) return slots
  return slots.map((other) => (other === known ? { ...known, models: [...known.models, ...added] } : other))
}
