import type { ActionEntry, Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModelEntry } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { TransactionAction } from '#core/catalog/models/service-catalog.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { SchemaMode } from './schema-resolution.ts'
import type { CatalogSchemaError, CatalogSchemaSlot, InnerModelSchemaType } from './schema-type.ts'

/** A field as a form asks for it. */
export type FormField = CatalogSchemaSlot & { readonly description: CatalogText }

export type FormSchema = Result<readonly FormField[], NotFoundError | CatalogSchemaError>

/** A transaction action as it is offered. Its description serves as its label. */
export type OfferedTransactionAction = ActionEntry<TransactionAction> & { readonly actionName: KvxActionName }

/** The fields of a model that a form fills, in the model's order. */
export function getModelFormSchema(
  lookup: CatalogModelLocation & { readonly catalog: Catalog; readonly mode?: SchemaMode },
): FormSchema {
  const { catalog, mode = 'masterData' } = lookup
  return Result.flatMap(
    resolveCatalogModelEntry(lookup),
    ({ model }): FormSchema =>
      Result.map(catalog.resolveResourceModelProperties(model, mode), (slots) => described(slots, model.properties)),
  )
}

/** The fields of an action's request, in the action's order. */
export function getTransactionActionFormSchema(
  catalog: Catalog,
  actionName: KvxActionName | UnverifiedKvxActionName,
): FormSchema {
  const entry = catalog.getTransactionActionEntry(actionName)
  if (entry === undefined) return Result.failure(CoreError.notFound('Action', actionName))
  const { service, action } = entry
  return Result.map(catalog.resolveActionParameters(action, service.serviceName), (slots) =>
    described(slots, action.parameters),
  )
}

/** The fields inside another one, or inside the elements of its list. */
export const getInnerModelFormFields = (
  catalog: Catalog,
  { service, modelName, properties }: Pick<InnerModelSchemaType, 'service' | 'modelName' | 'properties'>,
): readonly FormField[] => described(properties, catalog.getModel(service, modelName)?.properties ?? new Map())

/** The actions of a category, by service and name. */
export const getTransactionActionEntries = (
  catalog: Catalog,
  category: ActionCategory,
): readonly OfferedTransactionAction[] =>
  Array.from(catalog).flatMap((service) =>
    service.transactions
      .filter((action) => action.category === category)
      .map((action): OfferedTransactionAction => ({ service, action, actionName: action.action }))
      .sort((a, b) => compareIdentifierOrdinal(a.actionName, b.actionName)),
  )

const NOT_DESCRIBED: CatalogText = { ja: '', en: '', ko: '' }

const formFields = new WeakMap<readonly CatalogSchemaSlot[], readonly FormField[]>()

/** The slots are remembered for their model or action, and so are the fields. */
const described = (
  slots: readonly CatalogSchemaSlot[],
  fields: ReadonlyMap<string, { readonly description: CatalogText }>,
): readonly FormField[] =>
  cachedCompute(formFields, slots, () =>
    slots.map((slot) => ({ ...slot, description: fields.get(slot.name)?.description ?? NOT_DESCRIBED })),
  )
