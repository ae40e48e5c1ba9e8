import type { KvxModelName, KvxServiceName } from '#core/values/catalog-names.ts'
import { type ActionCategory as Category, PropertyType } from '#core/values/property-type.ts'
import { actionTypeKindOfTransactionModel } from './transaction-models.ts'

export const ActionCategory = {
  /** The category of the actions that a transaction action model holds; nothing for any other model. */
  forTransactionModel(service: KvxServiceName, model: KvxModelName): Category | undefined {
    const kind = actionTypeKindOfTransactionModel(service, model)
    return kind && PropertyType.actionCategory({ kind })
  },
}
