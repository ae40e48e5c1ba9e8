import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'

const { bind } = realCatalog

test('an element model of several arrays has no single loader', () => {
  expect(bind.getElementArrayLoaderSurface(catalogModel('lottery/BoxItem'))?.key).toBe('BoxItems.items')
  const lottery = realCatalog.getService(catalogModel('lottery/BoxItem').serviceName)?.bind
  const element = catalogModel('transaction/AcquireAction').name
  expect(lottery?.getElementArrayLoaders(element).length).toBeGreaterThan(1)
  expect(lottery?.getElementArrayLoader(element)).toBeUndefined()
})

test('the loader of an embedded array is found by the path from its owner', () => {
  const path = ['items', 'acquireActions'].map(KvxPropertyName.trusted)
  const loader = bind.getLoaderSurfaceForEmbeddedPath(catalogModel('lottery/BoxItems'), path)
  expect(loader?.standalone?.elementKey).toEqual({ kind: 'index', name: 'acquireActionIndex' })
})

test.each([
  // model, key, taken, with a default, left out
  ['friend/FollowUser', 'withProfile', true, true, false],
  ['friend/FollowUser', 'targetUserId', true, false, false],
  ['friend/FollowUser', 'userId', false, false, true],
  ['quest/Progress', 'transactionId', false, false, true],
  ['quest/Namespace', 'namespaceName', false, false, false],
])('the constructor that loads %s and the key %s', (modelName, key, taken, defaulted, omitted) => {
  const model = catalogModel(modelName)
  const name = KvxPropertyName.trusted(key)
  expect(bind.isLoaderCtorKeyParameter(model, name)).toBe(taken)
  expect(bind.isLoaderCtorDefaultedKey(model, name)).toBe(defaulted)
  expect(bind.isLoaderCtorOmittedKey(model, name)).toBe(omitted)
})

test('a resource may fix what all loaders of its model default', () => {
  expect(bind.getLoaderCtorLiteralSlots(catalogModel('friend/FollowUser')).slots).toEqual(
    new Map([['withProfile', false]]),
  )
  expect([...bind.getLoaderCtorLiteralSlots(catalogModel('guild/Guild')).partial.keys()]).toEqual(['orderBy'])
})
