import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { BindLoaderClassName } from './bind-surface.ts'

/** How the game client loads the records of a model. */
type LoaderEntry =
  | {
      readonly kind: 'loader'
      /** The class that loads one record, where there is one. */
      readonly standaloneClassName?: BindLoaderClassName
      /** The records come with the record that holds them. */
      readonly collapsesToParent?: true
    }
  | { readonly kind: 'noLoader' }

export function getLoaderEntry(model: ModelCatalog, catalog: Catalog): LoaderEntry {
  const own = catalog.bind.getLoaderSurfaceForModel(model)
  if (own !== undefined) return { kind: 'loader', standaloneClassName: own.standalone?.className }
  if (collapsingModelNames(catalog, model.serviceName).has(model.name)) {
    return { kind: 'loader', collapsesToParent: true }
  }
  const isElement = !model.isTransactionValueModel && catalog.bind.getElementArrayLoaderSurface(model) !== undefined
  return isElement ? { kind: 'loader' } : { kind: 'noLoader' }
}

const collapsing = new WeakMap<Catalog, Map<KvxServiceName, ReadonlySet<KvxModelName>>>()

/** As `computeCollapsingModelNames`, computed once. */
const collapsingModelNames = (catalog: Catalog, service: KvxServiceName): ReadonlySet<KvxModelName> =>
  cachedComputeTwoLevel(collapsing, catalog, service, () => computeCollapsingModelNames(catalog, service))

/** The models without a loader of their own of which a loaded record holds one. */
export function computeCollapsingModelNames(catalog: Catalog, serviceName: KvxServiceName): ReadonlySet<KvxModelName> {
  const names = new Set<KvxModelName>()
  const models = catalog.getService(serviceName)?.models
  if (models === undefined) return names
  for (const holder of models) {
    if (catalog.bind.getLoaderSurfaceForModel(holder)?.standalone === undefined) continue
    for (const { targetService, targetModel } of holder.getModelRefs('singular')) {
      const target = targetService === serviceName ? models.get(targetModel) : undefined
      if (target === undefined || catalog.bind.getLoaderSurfaceForModel(target) !== undefined) continue
      if (models.isInDataResourceTree(target)) names.add(targetModel)
    }
  }
  return names
}
