import { Collection } from '#core/values/collections/collection.ts'
import { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { Result } from '#core/values/result.ts'
import type { ModelCatalog } from './model-catalog.ts'

/** The models of one service, in the order of its file. */
export class ModelCollection extends Collection<KvxModelName, ModelCatalog> {
  private readonly dataResourceTree: ReadonlySet<ModelCatalog>

  private constructor(byKey: ReadonlyMap<KvxModelName, ModelCatalog>, rootModelName: KvxModelName | undefined) {
    super(byKey)
    const root = rootModelName === undefined ? undefined : byKey.get(rootModelName)
    this.dataResourceTree = root === undefined ? new Set() : dataResourcesBelow(root, byKey)
  }

  /** Fails with the name that two models share. */
  static from(
    models: Iterable<ModelCatalog>,
    rootModelName: KvxModelName | undefined,
  ): Result<ModelCollection, KvxModelName> {
    return Collection.buildUnique({
      items: models,
      keyOf: (model: ModelCatalog) => model.name,
      duplicateError: ({ name }) => name,
      build: (byKey) => new ModelCollection(byKey, rootModelName),
    })
  }

  /** Whether the model is a resource that the service's root holds, directly or through others. */
  isInDataResourceTree(model: ModelCatalog): boolean {
    return this.dataResourceTree.has(model)
  }
}

/** Parent of the models that each player has; it names no model. */
export const PLAYER = KvxModelName.trusted('User')

/**
 * Master and user data models that hang on the root or a player by their parent, or that a model of the tree holds in
 * a property: models that others hold name no parent.
 */
function dataResourcesBelow(
  root: ModelCatalog,
  models: ReadonlyMap<KvxModelName, ModelCatalog>,
): ReadonlySet<ModelCatalog> {
  const children = Map.groupBy(models.values(), (model) => model.parent)
  const tree = new Set([root])
  const addData = (candidates: Iterable<ModelCatalog | undefined> = []) => {
    for (const model of candidates) if (model !== undefined && model.dataKind !== 'other') tree.add(model)
  }
  addData(children.get(PLAYER))
  // A set's iteration also visits what is added on the way.
  for (const model of tree) {
    addData(children.get(model.name))
    const held = [...model.getModelRefs('singular'), ...model.getModelRefs('array')]
    addData(held.filter((ref) => ref.targetService === model.serviceName).map((ref) => models.get(ref.targetModel)))
  }
  return tree
}
