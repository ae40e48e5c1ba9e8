/*
 * Checks which keys of a field's resource name the parents of a model can fill, and how the path
 * of such a key is told from other parameter paths. The first test reads the computed map of a
 * one-model catalog; the second builds and parses paths from plain texts.
 */
import { expect, test } from 'vitest'
import { KvxModelName } from '#core/values/names/catalog-names.ts'
import { modelsOf, storedKey, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { autoResolvableZuqKeysFor, ZuqKeyPath } from './auto-resolvable-zuq-keys.ts'

const resourceName = (type: string, zuqFormat: string) => storedProperty(type, { zuqFormat })

test('only keys of the own service that a parent has are supplied by the parents', () => {
  // Each field meets or misses one condition: replacedItemId qualifies, eventId names a resource
  // of another service, and itemIds is a list. Even for replacedItemId, itemName stays out,
  // because it is the model's own key and not one of its parents'.
  const models = modelsOf('shop', {
    ItemModel: storedModel(
      {
        replacedItemId: resourceName('zuq::shop::ItemModel', 'zuq:kvx:{region}:shop:{namespaceName}:item:{itemName}'),
        eventId: resourceName('zuq::schedule::Event', 'zuq:kvx:{region}:schedule:{namespaceName}:event:{eventName}'),
        itemIds: resourceName('[]zuq::shop::ItemModel', 'zuq:kvx:{region}:shop:{namespaceName}:item:{itemName}'),
        namespaceName: 'string',
      },
      { parentKeys: [storedKey('namespaceName', 'string', 'name')], keys: [storedKey('itemName', 'string', 'name')] },
    ),
  })
  const model = models.get(KvxModelName.trusted('ItemModel'))
  expect(model && [...autoResolvableZuqKeysFor(model)]).toEqual([
    ['replacedItemId.{namespaceName}', { keyName: 'namespaceName', propertyName: 'replacedItemId' }],
  ])
})

test('a key path is told from a field of an inner model', () => {
  const path = ZuqKeyPath.fromParts('eventId', 'eventName')
  expect(path && ZuqKeyPath.parts(path)).toEqual({ topLevelName: 'eventId', keyName: 'eventName' })
  expect(path && ZuqKeyPath.toBindingParameterPath(path)).toBe('eventId.{eventName}')
  for (const other of ['eventId', 'event.name', 'prices[0].{currency}', 'event.id.{eventName}']) {
    expect(ZuqKeyPath.parse(other), other).toBeUndefined()
  }
  // The pattern takes letters and digits, so the underscore leaves no valid path.
  expect(ZuqKeyPath.fromParts('eventId', 'event_name')).toBeUndefined()
})
