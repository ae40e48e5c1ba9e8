import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { PLAYER } from '#core/catalog/models/model-collection.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'

/** Whether resources of a model can give the keys of an action's request. */
export type ModelBackingMatch =
  | { readonly kind: 'match' | 'mismatch' }
  /** The catalog lacks a model by which the two might belong together. */
  | { readonly kind: 'missing'; readonly modelName: KvxModelName }

export const isBackingModelMatch = ({ kind }: ModelBackingMatch): boolean => kind === 'match'

/** The target backs the action's model, what that is defined by, and all that lies below it. */
export function getModelBackingMatch({
  catalog,
  service,
  actionModel,
  targetModel,
}: {
  readonly catalog: Catalog
  readonly service: KvxServiceName
  readonly actionModel: KvxModelName
  readonly targetModel: KvxModelName
}): ModelBackingMatch {
  const { backing, missing } = backingModels(catalog, service, actionModel)
  const fits =
    backing.some(({ name }) => name === targetModel) || catalog.isRootModel({ service, modelName: targetModel })
  if (fits) return { kind: 'match' }
  const [first] = missing
  if (first === undefined) return { kind: 'mismatch' }
  return { kind: 'missing', modelName: missing.includes(targetModel) ? targetModel : first }
}

/** The action's model and its master model, each with its ancestors, and the names that stand for no model. */
function backingModels(
  catalog: Catalog,
  service: KvxServiceName,
  actionModel: KvxModelName,
): { readonly backing: readonly ModelCatalog[]; readonly missing: readonly KvxModelName[] } {
  const model = catalog.getModel(service, actionModel)
  if (model === undefined) return { backing: [], missing: [actionModel] }
  const { masterModelName } = model
  const master = masterModelName && catalog.getModel(service, masterModelName)
  const starts = master === undefined ? [model] : [model, master]
  const ancestries = starts.map((start) => catalog.getModelAncestry(start))
  const missingMaster = master === undefined ? masterModelName : undefined
  const missingParents = ancestries.map(({ missingParent }) => (missingParent === PLAYER ? undefined : missingParent))
  return {
    backing: [...starts, ...ancestries.flatMap(({ ancestors }) => ancestors)],
    missing: [missingMaster, ...missingParents].filter((name) => name !== undefined),
  }
}
