/*
 * Checks, against the real catalog, which JSON key of a parent model a nested element fills. A
 * direct child names no key, so it has to follow from the two models alone, and the child is
 * dropped where it does not. A child inside a list names its key, which is then matched against
 * the parent's properties.
 */
import { expect, test } from 'vitest'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { ChildElementSlots } from './child-element-slots.ts'
import { MasterDataElementTree } from './master-data-element-tree.ts'

function locationOf(path: string): CatalogModelLocation {
  const [service = '', modelName = ''] = path.split('/')
  return { service: KvxServiceName.trusted(service), modelName: KvxModelName.trusted(modelName) }
}

test.each([
  ['quest/QuestGroupModel', 'quest/QuestModel', 'quests'],
  ['quest/Namespace', 'quest/QuestGroupModel', 'groups'],
  ['quest/QuestModel', 'transaction/VerifyAction', 'verifyActions'],
  // It may reward the first completion or a failure.
  ['quest/QuestModel', 'transaction/AcquireAction', undefined],
  ['quest/QuestGroupModel', 'quest/Contents', undefined],
])('a direct child below %s of the model %s fills the key %s', (parent, child, jsonKey) => {
  const placement = { parent: locationOf(parent), child: locationOf(child) }
  // An undefined key in the table stands for a child that is expected to be dropped.
  const isDropped = jsonKey === undefined
  expect(ChildElementSlots.under(realCatalog, placement)).toEqual(
    isDropped ? { kind: 'dropped' } : { kind: 'slots', jsonKeys: [jsonKey] },
  )
  // directChildDrop has to agree with under: it gives a reason exactly when the child is dropped.
  expect(ChildElementSlots.directChildDrop(realCatalog, placement) !== undefined).toBe(isDropped)
})

// The same pair of models is dropped above as a direct child; naming the list settles which key is
// meant.
test('an element of a list fills the key that it names', () => {
  const slots = ChildElementSlots.under(realCatalog, {
    parent: locationOf('quest/QuestModel'),
    child: locationOf('transaction/AcquireAction'),
    arrayProperty: KvxPropertyName.trusted('failedAcquireActions'),
  })
  expect(slots).toEqual({ kind: 'slots', jsonKeys: ['failedAcquireActions'] })
})

// The child is a QuestModel throughout, so the outcome depends on the parent and the key. For
// example, contents is missing on QuestGroupModel but exists on QuestModel, where it expects
// Contents instead.
test.each([
  ['quest/QuestGroupModel', 'quests', { kind: 'matched' }],
  ['quest/QuestGroupModel', 'contents', { kind: 'propertyMissing' }],
  ['quest/QuestModel', 'premiseQuestNames', { kind: 'noChildModel' }],
  ['quest/QuestModel', 'contents', { kind: 'modelMismatch', expectedModels: [locationOf('quest/Contents')] }],
  ['quest/Progress', 'quests', { kind: 'parentNotElement' }],
])('a quest below %s in the list %s', (parent, arrayProperty, expected) => {
  const match = MasterDataElementTree.matchArrayElementSlot(MasterDataElementTree.forCatalog(realCatalog), {
    parent: locationOf(parent),
    arrayProperty: KvxPropertyName.trusted(arrayProperty),
    child: locationOf('quest/QuestModel'),
  })
  expect(match).toEqual(expected)
})
