import { expect, test } from 'vitest'
import { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { computeCollapsingModelNames, getLoaderEntry } from './loader-entry.ts'

test.each([
  ['quest/QuestModel', { kind: 'loader', standaloneClassName: 'QuestModelLoader' }],
  ['stamina/MaxStaminaTable', { kind: 'loader', collapsesToParent: true }],
  ['lottery/BoxItem', { kind: 'loader' }],
  ['quest/Namespace', { kind: 'noLoader' }],
  ['transaction/AcquireAction', { kind: 'noLoader' }],
])('the game client loads %s as %o', (model, entry) => {
  expect(getLoaderEntry(catalogModel(model), realCatalog)).toEqual(entry)
})

test.each([
  ['stamina', ['MaxStaminaTable', 'RecoverIntervalTable', 'RecoverValueTable']],
  ['experience', ['Threshold']],
  ['showcase', ['SalesItem', 'SalesItemGroup']],
  ['script', []],
  ['unknown', []],
])('the models of %s that come with the record that holds them', (service, names) => {
  expect([...computeCollapsingModelNames(realCatalog, KvxServiceName.trusted(service))]).toEqual(names)
})
