import type { BindSurfaceCatalog } from '#core/catalog/bind/bind-surface.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type {
  KvxActionName,
  KvxActionParameterName,
  KvxModelName,
  KvxServiceName,
} from '#core/values/names/catalog-names.ts'
import { recordClass } from '#core/values/record-class.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { MasterDataFormat } from './master-data-format.ts'
import type { ModelCatalog } from './model-catalog.ts'
import type { ModelCollection } from './model-collection.ts'

/** A field of an action's request. */
export type ActionParameter = CatalogTypedField & {
  readonly requirement: Requirement
  readonly description: CatalogText
}

/** A call that a player's client makes with its own access token. */
export type OperationAction = {
  readonly action: KvxActionName
  /** The model on whose records the action runs. */
  readonly model: KvxModelName
  readonly description: CatalogText
  readonly parameters: ReadonlyMap<KvxActionParameterName, ActionParameter>
}

/** An action that the backend runs on a player's behalf inside a transaction. */
export type TransactionAction = OperationAction & { readonly category: ActionCategory }

type ServiceRecord = {
  readonly serviceName: KvxServiceName
  readonly displayName: string
  /** The model of the service's namespaces; it may name no model. */
  readonly rootModelName?: KvxModelName
  readonly selectorVisibility: boolean
  readonly models: ModelCollection
  readonly transactions: readonly TransactionAction[]
  /** Absent when the service takes no master data. */
  readonly masterData?: MasterDataFormat
  readonly operations: readonly OperationAction[]
  readonly bind: BindSurfaceCatalog
}

/** One backend service. */
export class ServiceCatalog extends recordClass<ServiceRecord>() {
  getSelectableRootModel(): ModelCatalog | undefined {
    if (!this.selectorVisibility || this.rootModelName === undefined) return undefined
    return this.models.get(this.rootModelName)
  }

  isRootModel(modelName: KvxModelName): boolean {
    return modelName === this.rootModelName
  }

  /** Whether the model is offered for master data resources. */
  isAvailableAsMasterData(modelName: KvxModelName): boolean {
    const model = this.selectorVisibility ? this.models.get(modelName) : undefined
    return model !== undefined && (this.isRootModel(modelName) || model.dataKind === 'masterData')
  }
}
