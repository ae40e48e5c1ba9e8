/*
 * Checks whether resources of one model can supply the keys of an action that runs on another, and
 * which request fields such a resource fills. The matching tests use a small quest service built
 * from the files below, while the last test uses the shared small catalog. The first table covers
 * the detailed match, and the test after it covers the coarser fit that is derived from it.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { storedModel } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { smallCatalog, smallCatalogFiles } from '#fixtures/small-catalog.ts'
import {
  classifyActionResourceCandidates,
  getModelBackingMatch,
  resolveResourceKeyParameterNames,
} from './action-resources.ts'

/**
 * Medal names a master model that is declared nowhere, and Gift is not declared at all; these give
 * the two "missing" cases. Progress is backed by itself, QuestModel, QuestGroupModel and
 * Namespace.
 */
const files = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    QuestGroupModel: storedModel({}, { parent: 'Namespace' }),
    QuestModel: storedModel({}, { parent: 'QuestGroupModel' }),
    Contents: storedModel({}, { parent: 'QuestModel' }),
    Progress: storedModel({}, { parent: 'User', masterData: 'QuestModel' }),
    Medal: storedModel({}, { parent: 'User', masterData: 'MedalModel' }),
  },
  'quest/actions.json': {},
})
const catalog = catalogOfFiles((path) => files[path])

// Medal still matches Namespace because the root model is accepted before missing models are
// considered.
test.each([
  ['its own model', 'Progress', 'Progress', { kind: 'match' }],
  ['the master model', 'Progress', 'QuestModel', { kind: 'match' }],
  ['an ancestor of the master model', 'Progress', 'QuestGroupModel', { kind: 'match' }],
  ['the root model', 'Medal', 'Namespace', { kind: 'match' }],
  ['a model below the master model', 'Progress', 'Contents', { kind: 'mismatch' }],
  ['any model, while its master model is unknown', 'Medal', 'QuestModel', { kind: 'missing', modelName: 'MedalModel' }],
  ['any model, while its own is unknown', 'Gift', 'QuestModel', { kind: 'missing', modelName: 'Gift' }],
])('an action of a player is matched with %s', (_, actionModel, targetModel, expected) => {
  const match = getModelBackingMatch({
    catalog,
    service: KvxServiceName.trusted('quest'),
    actionModel: KvxModelName.trusted(actionModel),
    targetModel: KvxModelName.trusted(targetModel),
  })
  expect(match).toEqual(expected)
})

test('resources are offered to an action unless they cannot give its keys', () => {
  const names = ['QuestModel', 'Contents', 'Gone'].map(KvxModelName.trusted)
  const action = { catalog, service: KvxServiceName.trusted('quest'), actionModel: KvxModelName.trusted('Progress') }
  // Nothing that Progress builds on is missing, so even the undeclared Gone is a mismatch and not
  // unknown.
  expect(Object.fromEntries(classifyActionResourceCandidates(action, names))).toEqual({
    QuestModel: 'match',
    Contents: 'mismatch',
    Gone: 'mismatch',
  })
  const unknownAction = { ...action, actionModel: KvxModelName.trusted('Gift') }
  // The missing name is now Gift, the action's own model, so no candidate can be ruled out.
  expect([...classifyActionResourceCandidates(unknownAction, names).values()]).toEqual([
    'unknown',
    'unknown',
    'unknown',
  ])
})

test.each([
  ['its own and its parents keys', 'shop', 'ItemModel', ['namespaceName', 'itemName']],
  ['the key of a namespace', 'shop', 'Namespace', ['namespaceName']],
  ['no player', 'shop', 'Purchase', ['namespaceName', 'itemName']],
  ['nothing in another service', 'quest', 'Namespace', []],
  ['nobody knows what without a model', 'shop', 'Gone', undefined],
])('a resource fills in a request %s', (_, service, modelName, expected) => {
  // An empty list means that the resource belongs to another service; undefined means that its
  // model was not found.
  const names = resolveResourceKeyParameterNames({
    catalog: smallCatalog,
    actionName: UnverifiedKvxActionName('KvxShop:AcquirePurchaseByUserId'),
    service: KvxServiceName.trusted(service),
    modelName: KvxModelName.trusted(modelName),
  })
  expect(names).toEqual(expected)
})
