import { expect, test } from 'vitest'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { KvxActionParameterName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { capturedKeyValue, changeResourceRefBindings, checkResourceRefKeyNames } from './resource-key-bindings.ts'

const keyOf = (name: string): RuntimeValueBinding => ({
  kind: 'resourceKey',
  parameterName: BindingParameterPath.trusted(name),
})
const fixed = (name: string, value: string | null): RuntimeValueBinding => ({
  kind: 'static',
  parameterName: BindingParameterPath.trusted(name),
  value,
})
const change = {
  resourceKeyParameters: [KvxActionParameterName.trusted('itemName')],
  actionName: 'KvxShop:Buy',
  resolveResourceKeyDefaults: () =>
    new Map([
      ['shopName', 'main'],
      ['memo', null],
    ]),
}

test.each([
  ['another resource', 'md_Sword', [fixed('count', '1'), keyOf('itemName'), fixed('shopName', 'main')]],
  ['none', undefined, [fixed('itemName', 'old'), fixed('count', '1'), fixed('shopName', 'main')]],
])('a request whose resource refers to %s', (_, resourceRef, expected) => {
  const bindings = ValueBindingCollection.of([fixed('itemName', 'old'), keyOf('shopName'), fixed('count', '1')])
  expect(changeResourceRefBindings(bindings, { ...change, resourceRef }).toArray()).toEqual(expected)
})

test('an optional parameter that loses its key is left out, not filled with an empty text', () => {
  const bindings = ValueBindingCollection.of([keyOf('memo'), keyOf('unknown')])
  expect(changeResourceRefBindings(bindings, change).toArray()).toEqual([fixed('memo', null), fixed('unknown', '')])
})

test.each([
  ['has the keys already', 'md_Sword', [keyOf('itemName'), fixed('count', '1')]],
  ['reads no keys', undefined, [fixed('count', '1')]],
])('a request that %s stays the same object', (_, resourceRef, bindings) => {
  const collection = ValueBindingCollection.of(bindings)
  expect(changeResourceRefBindings(collection, { ...change, resourceRef })).toBe(collection)
})

test.each([
  ['has all keys', 'ItemModel', ['itemName', 'namespaceName'], { kind: 'ok' }],
  ['lacks a key', 'ItemModel', ['itemName', 'offerName'], { kind: 'invalidKey', name: 'offerName' }],
  ['is of a model that the catalog lacks', 'GoneModel', [], { kind: 'missingModel' }],
])('a referenced resource that %s', (_, model, names, expected) => {
  const location = { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted(model) }
  const checked = checkResourceRefKeyNames(smallCatalog, location, names.map(BindingParameterPath.trusted))
  expect(checked).toMatchObject(expected)
})

test('a negative zero tells no entry from another', () => {
  expect([0, -0, null].map((value) => capturedKeyValue(value).kind)).toEqual(['scalar', 'unavailable', 'unavailable'])
})
