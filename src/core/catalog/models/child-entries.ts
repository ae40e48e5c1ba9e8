import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModelEntry } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { RequirementCondition } from '#core/values/conditions/requirement-condition.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { MasterDataElementTree } from './master-data-element-tree.ts'
import type { ModelCatalog, ModelRef } from './model-catalog.ts'

/** A model whose resources may stand below a resource of the parent model. */
export type ChildModelEntry = CatalogModelLocation & {
  /** The parent's key that holds the children. */
  readonly sourceArrayProperty: KvxPropertyName
  /** Absent when only the master data format limits their number. */
  readonly maxItems?: number
  /** When the parent has the key; absent when it always has. */
  readonly condition?: RequirementCondition
}

export type ChildEntries = Result<readonly ChildModelEntry[], NotFoundError>

/** Which keys are asked for: those that hold one object, or those that hold lists. */
export type SlotSelector = 'singular' | 'array'

/** The children that a resource of the model may have. A model that no format holds tells them by its properties. */
export function childEntriesOf(catalog: Catalog, model: ModelCatalog, selector: SlotSelector): ChildEntries {
  const isElement = slotsOf(catalog, model) !== undefined
  if (isElement || !isMasterDataModel(model)) return resolveElementSlotEntries(catalog, model, selector)
  const options = selector === 'singular' ? { include: isMasterDataModel, maxItems: 1 } : {}
  return resolveChildEntriesFromRefs(catalog, model.getModelRefs(selector), options)
}

const slotsOf = (catalog: Catalog, { serviceName: service, name: modelName }: ModelCatalog) =>
  MasterDataElementTree.childSlots(MasterDataElementTree.forCatalog(catalog), { service, modelName })

/** The children that the master data formats place below the parent, by key. */
function resolveElementSlotEntries(catalog: Catalog, parent: ModelCatalog, selector: SlotSelector): ChildEntries {
  const slots = slotsOf(catalog, parent) ?? []
  const candidates = slots
    .filter(({ singular }) => singular === (selector === 'singular'))
    .flatMap(({ jsonKey, models }) =>
      models.map((location) => ({
        location,
        sourceArrayProperty: jsonKey,
        maxItems: selector === 'singular' ? 1 : undefined,
        condition: parent.getModelRef(jsonKey)?.ref.condition,
      })),
    )
  return resolveEntries(catalog, candidates, selector === 'singular' ? isMasterDataModel : undefined)
}

/** The children that properties of a model name, by property. */
const resolveChildEntriesFromRefs = (
  catalog: Catalog,
  refs: readonly ModelRef[],
  { include, maxItems }: { readonly include?: (child: ModelCatalog) => boolean; readonly maxItems?: number } = {},
): ChildEntries =>
  resolveEntries(
    catalog,
    refs.map(({ targetService, targetModel, propertyName, condition }) => ({
      location: { service: targetService, modelName: targetModel },
      sourceArrayProperty: propertyName,
      maxItems,
      condition,
    })),
    include,
  )

/** Single objects of other models are values of the parent itself, not resources below it. */
const isMasterDataModel = ({ dataKind }: ModelCatalog): boolean => dataKind === 'masterData'

type Candidate = Omit<ChildModelEntry, keyof CatalogModelLocation> & { readonly location: CatalogModelLocation }

function resolveEntries(
  catalog: Catalog,
  candidates: readonly Candidate[],
  include: (child: ModelCatalog) => boolean = () => true,
): ChildEntries {
  const found = Result.traverse(candidates, ({ location, ...entry }) =>
    Result.map(resolveCatalogModelEntry({ catalog, ...location }), ({ model }) =>
      include(model) ? [{ ...location, ...entry }] : [],
    ),
  )
  return Result.map(found, (entries) => entries.flat().sort(bySourceArrayProperty))
}

export const bySourceArrayProperty = (a: ChildModelEntry, b: ChildModelEntry): number =>
  compareIdentifierOrdinal(a.sourceArrayProperty, b.sourceArrayProperty)
