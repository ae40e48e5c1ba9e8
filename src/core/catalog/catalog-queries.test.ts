import { expect, test } from 'vitest'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { catalogModel } from '#fixtures/real-catalog.ts'
import { isActionFieldsModel, nonActionModelArrayRef, resolveCatalogKey } from './catalog-queries.ts'

test.each([
  ['contents', { kind: 'resolved', elementService: 'quest', elementModelName: 'Contents' }],
  ['verifyActions', { kind: 'transactionActionArray' }],
  ['premiseQuestNames', { kind: 'notDepthOneModelArray' }],
  ['unknown', { kind: 'notDepthOneModelArray' }],
])('the models that %s of a quest lists', (field, expected) => {
  expect(nonActionModelArrayRef(catalogModel('quest/QuestModel'), field)).toEqual(expected)
})

test('only the action models of the transaction service are an action name and a request', () => {
  expect(isActionFieldsModel(catalogModel('transaction/AcquireAction'))).toBe(true)
  expect(isActionFieldsModel(catalogModel('quest/ConsumeAction'))).toBe(false)
  expect(isActionFieldsModel(undefined)).toBe(false)
})

test('a key is found by the parameter that takes it', () => {
  const key = resolveCatalogKey(catalogModel('friend/FollowUser'), KvxActionParameterName.trusted('namespaceName'))
  expect(key?.fieldName).toBe('name')
})
