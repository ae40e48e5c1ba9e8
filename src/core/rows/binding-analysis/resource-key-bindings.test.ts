/*
 * Covers two rules for keys of a referenced resource: which parameter names its model accepts as
 * keys, and which fixed values can identify an entry.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { capturedKeyValue, checkResourceRefKeyNames } from './resource-key-bindings.ts'

// The first name that is no key is reported, so `itemName` passes and `offerName` comes back. For
// a missing model the result also carries the location, which the partial match doesn't ask for.
test.each([
  ['has all keys', 'ItemModel', ['itemName', 'namespaceName'], { kind: 'ok' }],
  ['lacks a key', 'ItemModel', ['itemName', 'offerName'], { kind: 'invalidKey', name: 'offerName' }],
  ['is of a model that the catalog lacks', 'GoneModel', [], { kind: 'missingModel' }],
])('a referenced resource that %s', (_, model, names, expected) => {
  const location = { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted(model) }
  const checked = checkResourceRefKeyNames(smallCatalog, location, names.map(BindingParameterPath.trusted))
  expect(checked).toMatchObject(expected)
})

// Plain 0 stays a scalar even though `0 === -0`, because the code compares with `Object.is`. Null
// drops out earlier, by its type.
test('a negative zero tells no entry from another', () => {
  expect([0, -0, null].map((value) => capturedKeyValue(value).kind)).toEqual(['scalar', 'unavailable', 'unavailable'])
})
