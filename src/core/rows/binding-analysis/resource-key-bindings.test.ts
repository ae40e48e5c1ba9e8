import { expect, test } from 'vitest'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { changeResourceRefBindings } from './resource-key-bindings.ts'

const keyOf = (name: string): RuntimeValueBinding => ({
  kind: 'resourceKey',
  parameterName: BindingParameterPath.trusted(name),
})
const fixed = (name: string, value: string): RuntimeValueBinding => ({
  kind: 'static',
  parameterName: BindingParameterPath.trusted(name),
  value,
})
const change = {
  resourceKeyParameters: [KvxActionParameterName.trusted('itemName')],
  actionName: 'KvxShop:Buy',
  resolveResourceKeyDefaults: () => new Map([['shopName', 'main']]),
}

test.each([
  ['another resource', 'md_Sword', [fixed('count', '1'), keyOf('itemName'), fixed('shopName', 'main')]],
  ['none', undefined, [fixed('itemName', 'old'), fixed('count', '1'), fixed('shopName', 'main')]],
])('a request whose resource refers to %s', (_, resourceRef, expected) => {
  const bindings = ValueBindingCollection.of([fixed('itemName', 'old'), keyOf('shopName'), fixed('count', '1')])
  expect(changeResourceRefBindings(bindings, { ...change, resourceRef }).toArray()).toEqual(expected)
})

test.each([
  ['has the keys already', 'md_Sword', [keyOf('itemName'), fixed('count', '1')]],
  ['reads no keys', undefined, [fixed('count', '1')]],
])('a request that %s stays the same object', (_, resourceRef, bindings) => {
  const collection = ValueBindingCollection.of(bindings)
  expect(changeResourceRefBindings(collection, { ...change, resourceRef })).toBe(collection)
})
