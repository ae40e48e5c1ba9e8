import type { Catalog } from '#core/catalog/catalog.ts'
import { isDynamicCatalogKeyName, resolveCatalogKey } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { PLAYER } from '#core/catalog/models/model-collection.ts'
import type {
  KvxActionName,
  KvxActionParameterName,
  KvxModelName,
  KvxServiceName,
  UnverifiedKvxActionName,
} from '#core/values/names/catalog-names.ts'

/** Whether resources of a model can give the keys of an action's request. */
type ModelBackingMatch =
  | { readonly kind: 'match' | 'mismatch' }
  /** The catalog lacks a model by which the two might belong together. */
  | { readonly kind: 'missing'; readonly modelName: KvxModelName }

type ActionModel = {
  readonly catalog: Catalog
  readonly service: KvxServiceName
  readonly actionModel: KvxModelName
}

/** The target backs the action's model, what that is defined by, and all that lies below it. */
export function getModelBackingMatch({
  catalog,
  service,
  actionModel,
  targetModel,
}: ActionModel & { readonly targetModel: KvxModelName }): ModelBackingMatch {
  const { backing, missing } = backingModels(catalog, service, actionModel)
  const fits =
    backing.some(({ name }) => name === targetModel) || catalog.isRootModel({ service, modelName: targetModel })
  if (fits) return { kind: 'match' }
  const [first] = missing
  if (first === undefined) return { kind: 'mismatch' }
  return { kind: 'missing', modelName: missing.includes(targetModel) ? targetModel : first }
}

/** The action's model and its master model, each with its ancestors, and the names that stand for no model. */
export function backingModels(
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

/**
 * The master data whose entries are told apart by a key of the model or of its parents, such as the inventories for the
 * "inventoryName" of an item.
 */
export const modelNamedByKey = (
  catalog: Catalog,
  { service, modelName }: CatalogModelLocation,
  keyName: string,
): KvxModelName | undefined =>
  backingModels(catalog, service, modelName).backing.find(
    ({ name, keys }) =>
      keys.at(-1)?.externalName === keyName && catalog.getService(service)?.isAvailableAsMasterData(name),
  )?.name

/** Whether an action can take its keys from a resource; unknown where the catalog knows too little to tell. */
type ActionResourceFit = 'match' | 'mismatch' | 'unknown'

/** The models are those of resources of the action's own service. */
export const classifyActionResourceCandidates = (
  action: ActionModel,
  candidates: Iterable<KvxModelName>,
): ReadonlyMap<KvxModelName, ActionResourceFit> =>
  new Map(Array.from(candidates, (targetModel) => [targetModel, actionResourceFit({ ...action, targetModel })]))

export function actionResourceFit(pair: ActionModel & { readonly targetModel: KvxModelName }): ActionResourceFit {
  const match = getModelBackingMatch(pair)
  if (match.kind !== 'missing') return match.kind
  return [pair.targetModel, pair.actionModel].includes(match.modelName) ? 'unknown' : 'mismatch'
}

/**
 * The fields of the request that a resource fills with its keys and those of its parents. None for a resource of another
 * service; nothing when the catalog lacks the action or the resource's model.
 */
export function resolveResourceKeyParameterNames({
  catalog,
  actionName,
  ...location
}: CatalogModelLocation & {
  readonly catalog: Catalog
  readonly actionName: KvxActionName | UnverifiedKvxActionName
}): readonly KvxActionParameterName[] | undefined {
  const entry = catalog.getTransactionActionEntry(actionName)
  const model = catalog.getModelFor(location)
  if (entry === undefined || model === undefined) return undefined
  if (entry.service.serviceName !== location.service) return []
  return Array.from(entry.action.parameters.keys()).filter(
    (name) => resolveCatalogKey(model, name) !== undefined && !isDynamicCatalogKeyName(name),
  )
}
