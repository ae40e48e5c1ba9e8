import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { type ActionCategory as Category, PropertyType } from '#core/values/types/property-type.ts'

export const TransactionActionCategory = {
  /** The category of the actions that a transaction action model holds; nothing for any other model. */
  forTransactionModel(service: KvxServiceName, model: KvxModelName): Category | undefined {
    const kind = actionTypeKindOfTransactionModel(service, model)
    return kind && PropertyType.actionCategory({ kind })
  },
}
