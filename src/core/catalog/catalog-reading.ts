import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ModelCatalog } from './models/model-catalog.ts'
import type { ModelCollection } from './models/model-collection.ts'

/** Where a model stands in the catalog: its name alone stands in several services. */
export type CatalogModelLocation = { readonly service: KvxServiceName; readonly modelName: KvxModelName }

/** A service as far as those need it who look models up. */
type ServiceReading = {
  readonly serviceName: KvxServiceName
  readonly models: ModelCollection
  isRootModel(modelName: KvxModelName): boolean
}

/** The catalog as far as those need it who look models up; what the catalog itself is built from reads it through this. */
export type CatalogReading = {
  getService(service: KvxServiceName): ServiceReading | undefined
  getModel(service: KvxServiceName, modelName: KvxModelName): ModelCatalog | undefined
}
