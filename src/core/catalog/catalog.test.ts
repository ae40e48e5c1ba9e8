/*
 * Checks the assembled catalog from two sides. Some tests read the catalog that ships and pin its
 * counts, parameter resolution, ancestry and the fields open to bindings, so their expectations
 * move with the catalog's data. Two others put small catalogs together from altered copies of
 * quest, to reach a parent cycle and the failures that stop assembly.
 */
import { expect, test } from 'vitest'
import { brandText } from '#core/values/names/branded-text.ts'
import { KvxActionName, KvxActionParameterName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { modelsOf, storedModel } from '#fixtures/catalog-models.ts'
import { catalogModel, catalogService, realCatalog } from '#fixtures/real-catalog.ts'
import {
  type BindEzTypeName,
  type BindLoaderClassName,
  BindLoaderKey,
  BindSurfaceCatalog,
} from './bind/bind-surface.ts'
import { Catalog } from './catalog.ts'
import { ServiceCatalog } from './models/service-catalog.ts'

/**
 * Spreading runs the catalog's own iterator, so the first two tests see the services as the
 * catalog holds them after assembly.
 */
const services = [...realCatalog]

test('the catalog that ships holds every service with its actions and loaders', () => {
  const count = (itemsOf: (service: ServiceCatalog) => readonly unknown[]) => services.flatMap(itemsOf).length
  // The numbers are exact: adding or removing a service, action or loader in the catalog's data
  // fails here until the matching count is changed.
  expect({
    services: services.length,
    operations: count(({ operations }) => operations),
    transactions: count(({ transactions }) => transactions),
    bindActions: count(({ bind }) => bind.getActions()),
    loaders: count(({ bind }) => bind.getLoaders()),
  }).toEqual({ services: 42, operations: 23, transactions: 133, bindActions: 137, loaders: 203 })
})

test('the request of every action resolves', () => {
  for (const { serviceName, operations, transactions } of services) {
    for (const action of [...operations, ...transactions]) {
      // The action's name goes along as the assertion message, since a failure inside the loop
      // would otherwise not say which action did not resolve.
      expect(realCatalog.resolveActionParameters(action, serviceName).kind, action.action).toBe('success')
    }
  }
})

test.each([
  ['inventory/ItemModel', ['InventoryModel', 'Namespace'], undefined],
  ['inventory/ReferenceOf', ['ItemSet', 'Inventory'], 'User'],
])('the models above %s', (model, ancestors, missingParent) => {
  // The chain of ItemModel ends at Namespace, which names no parent, so missingParent stays
  // undefined. That of ReferenceOf goes on to User, which is not among the inventory models.
  const ancestry = realCatalog.getModelAncestry(catalogModel(model))
  expect(ancestry.ancestors.map(({ name }) => name)).toEqual(ancestors)
  expect(ancestry.missingParent).toBe(missingParent)
})

test("models that are each other's parents end the chain", () => {
  const models = modelsOf('quest', { Egg: storedModel({}, { parent: 'Hen' }), Hen: storedModel({}, { parent: 'Egg' }) })
  const catalog = Result.unwrap(Catalog.from([new ServiceCatalog({ ...catalogService('quest'), models })]))
  // From Egg the walk reaches Hen, whose parent is Egg again, the model asked about. It stops
  // there with Hen alone and no missingParent.
  const [egg, hen] = models
  expect(egg && catalog.getModelAncestry(egg)).toEqual({ ancestors: [hen] })
})

test('only transaction actions have a category', () => {
  const category = (name: string) => realCatalog.getActionCategory(KvxActionName.trusted(name))
  expect(category('KvxInventory:ConsumeItemSetByUserId')).toBe('consume')
  expect(category('KvxQuest:End')).toBeUndefined()
  expect(category('KvxQuest:Unknown')).toBeUndefined()
})

test.each([
  ['quest/QuestModel', []],
  ['lottery/Prize', []],
  ['adReward/Namespace', ['appLovinMaxes']],
])('the lists of models that bindings of a %s fill', (path, expected) => {
  const model = catalogModel(path)
  const slots = Result.unwrap(realCatalog.resolveResourceModelProperties(model, 'masterData'))
  const names = slots.map(({ name }) => name)
  // A field without a model reference counts as depth 0 and drops out, which leaves the fields
  // that hold lists of models.
  expect(names.filter((name) => (model.getModelRef(name)?.arrayDepth ?? 0) > 0)).toEqual(expected)
})

test('a list of models in master data is no unknown field', () => {
  const explain = (stepName: string, parentPath = '') =>
    realCatalog.explainResourceModelPathIssue({
      model: catalogModel('quest/QuestGroupModel'),
      mode: 'masterData',
      failure: { kind: 'propertyNotFound', stepName, parentPath },
    })
  // The three calls cover the branches: a root field that exists but is excluded, a name the model
  // lacks, and an existing name looked up below another field, where the root rule does not apply.
  expect(explain('quests')).toEqual({ kind: 'fieldNotBindable', stepName: 'quests', reason: 'childResources' })
  expect(explain('quest')).toMatchObject({ kind: 'propertyNotFound' })
  expect(explain('quests', 'name')).toMatchObject({ kind: 'propertyNotFound' })
})

test('services that do not fit together make no catalog', () => {
  const questService = catalogService('quest')
  const { models, operations } = questService
  const loader = (className: string, orderBy: string) => ({
    className: brandText<BindLoaderClassName>(className),
    ctor: [],
    defaults: new Map([[KvxActionParameterName.trusted('orderBy'), orderBy]]),
    ezType: brandText<BindEzTypeName>('Sdk.EzProgress'),
    limit: false,
  })
  // Both loaders stand under the one key Progress but give orderBy different defaults, which makes
  // the conflict.
  const arrays = [loader('A', 'name'), loader('B', 'date')]
  // Quest's models are reused because conflicts are looked for by model name, and quest's first
  // operation because its prefix does not fit stamina.
  const other = new ServiceCatalog({
    serviceName: KvxServiceName.trusted('stamina'),
    displayName: 'Stamina',
    selectorVisibility: true,
    models,
    transactions: [],
    operations: operations.slice(0, 1),
    bind: new BindSurfaceCatalog([{ key: BindLoaderKey.trusted('Progress'), arrays }], []),
  })
  // Quest is passed twice but reported once. Duplicates come first, then the findings of the
  // services in their order.
  expect(Catalog.from([questService, questService, other])).toEqual(
    Result.failure([
      { kind: 'duplicateService', name: 'quest' },
      { kind: 'actionServiceMismatch', name: 'KvxQuest:Start', service: 'stamina', actionKind: 'operation' },
      {
        kind: 'conflictingLoaderDefault',
        service: 'stamina',
        model: 'Progress',
        parameterName: 'orderBy',
        loaderClasses: ['A', 'B'],
      },
    ]),
  )
})
