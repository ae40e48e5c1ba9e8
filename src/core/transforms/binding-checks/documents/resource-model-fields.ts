import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { rootStaticActionName } from './program-fields.ts'

/** What a master data resource can bind. */
type ResourceModelFields = {
  readonly model: ModelCatalog
  readonly properties: readonly CatalogSchemaSlot[]
  /** Those of the action that the resource calls, if it names one. */
  readonly actionParameters?: readonly CatalogSchemaSlot[]
}

/** The catalog lacks the model, or the action that fills it, or something that one of them needs. */
export type ModelFieldsFailure =
  | { readonly kind: 'modelSchemaUnresolved'; readonly model: KvxResourceLocation }
  | { readonly kind: 'actionSchemaUnresolved'; readonly actionName: UnverifiedKvxActionName }

export function resolveResourceModelFields(
  { location, actionProgram }: Pick<MasterDataResource, 'location' | 'actionProgram'>,
  catalog: Catalog,
): Result<ResourceModelFields, ModelFieldsFailure> {
  const model = catalog.getModelFor(location)
  const properties = model && Result.valueOrUndefined(catalog.resolveResourceModelProperties(model, 'masterData'))
  if (model === undefined || properties === undefined) {
    return Result.failure({ kind: 'modelSchemaUnresolved', model: location })
  }
  const actionName = rootStaticActionName(actionProgram)
  if (actionName === undefined) return Result.success({ model, properties })
  const entry = catalog.getTransactionActionEntry(actionName)
  const actionParameters =
    entry && Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName))
  return actionParameters === undefined
    ? Result.failure({ kind: 'actionSchemaUnresolved', actionName })
    : Result.success({ model, properties, actionParameters })
}
