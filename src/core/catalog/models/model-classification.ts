import { getLoaderEntry } from '#core/catalog/bind/loader-entry.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ModelCatalog } from './model-catalog.ts'

/** Whether a model has records of its own, is a value of a transaction, or a value inside other records. */
type ModelClassification = 'rootModel' | 'actionModel' | 'nestedValue'

/** Not to be confused with the one root model of a service, which `Catalog.isRootModel` tells. */
export function classifyModel(model: ModelCatalog, catalog: Catalog): ModelClassification {
  if (model.isTransactionValueModel) return 'actionModel'
  switch (model.dataKind) {
    case 'masterData':
    case 'userData':
      return 'rootModel'
    case 'other': {
      const entry = getLoaderEntry(model, catalog)
      const isLoadedAlone = entry.kind === 'loader' && entry.standaloneClassName !== undefined
      return isLoadedAlone ? 'rootModel' : 'nestedValue'
    }
    default:
      return assertNever(model.dataKind)
  }
}
