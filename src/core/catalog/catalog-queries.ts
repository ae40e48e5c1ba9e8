import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import {
  DYNAMIC_KEY_NAMES,
  KvxActionParameterName,
  type KvxModelName,
  type KvxServiceName,
} from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { Catalog } from './catalog.ts'
import type { CatalogModelLocation } from './catalog-reading.ts'
import type { ModelCatalog } from './models/model-catalog.ts'
import type { ModelKey } from './models/model-key-chain.ts'
import type { ServiceCatalog } from './models/service-catalog.ts'
import { isTransactionActionModelRef } from './models/transaction-models.ts'
import { CatalogTypeParser } from './schema/catalog-type.ts'

type CatalogModelEntry = { readonly service: ServiceCatalog; readonly model: ModelCatalog }

type ModelLookup = CatalogModelLocation & { readonly catalog: Catalog }

/** Refuses a service or model that the catalog lacks. */
export function resolveCatalogModelEntry({
  catalog,
  service: serviceName,
  modelName,
}: ModelLookup): Result<CatalogModelEntry, NotFoundError> {
  const service = catalog.getService(serviceName)
  if (service === undefined) return Result.failure(CoreError.notFound('Service', serviceName))
  const model = service.models.get(modelName)
  if (model === undefined) return Result.failure(CoreError.notFound('Model', formatModel(serviceName, modelName)))
  return Result.success({ service, model })
}

/** As `resolveCatalogModelEntry`, for callers that show the refusal. */
export const resolveCatalogModel = (lookup: ModelLookup): Result<CatalogModelEntry, ApplicationError> =>
  Result.mapError(resolveCatalogModelEntry(lookup), toApplicationError)

/** The key of the model, or of its parents, that an action or loader takes by that name. */
export const resolveCatalogKey = (model: ModelCatalog, name: KvxActionParameterName): ModelKey | undefined =>
  model.keyChain.effectiveEntries.find(
    ({ key }) => KvxActionParameterName.fromKvxPropertyName(key.externalName) === name,
  )?.key

/** Whether the key's value is known only while the game runs, so that no binding gives it. */
export const isDynamicCatalogKeyName = (name: string): boolean => DYNAMIC_KEY_NAMES.has(name)

export type ModelArrayRef =
  | { readonly kind: 'notDepthOneModelArray' | 'transactionActionArray' }
  | { readonly kind: 'resolved'; readonly elementService: KvxServiceName; readonly elementModelName: KvxModelName }

/** The model whose entries a field lists. Lists of transaction actions are filled in other ways. */
export function nonActionModelArrayRef(model: ModelCatalog, fieldName: string): ModelArrayRef {
  const found = model.getModelRef(fieldName)
  if (found?.arrayDepth !== 1) return { kind: 'notDepthOneModelArray' }
  const { targetService: elementService, targetModel: elementModelName } = found.ref
  if (isTransactionActionModelRef(elementService, elementModelName)) return { kind: 'transactionActionArray' }
  return { kind: 'resolved', elementService, elementModelName }
}

/** Whether the model is an action's name with the JSON text of its request. */
export function isActionFieldsModel(model: ModelCatalog | undefined): boolean {
  if (model === undefined || !isTransactionActionModelRef(model.serviceName, model.name)) return false
  return ['action', 'request'].every((name) => {
    const property = model.getProperty(name)
    return property !== undefined && CatalogTypeParser.scalarPrimitive(property.parsedType) === 'string'
  })
}

/** A model's name alone stands in several services. */
export const formatModel = (service: KvxServiceName, modelName: KvxModelName): string => `${service}/${modelName}`
