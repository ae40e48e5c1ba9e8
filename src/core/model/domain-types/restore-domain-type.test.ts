import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { FULL_STORED_TYPES, STORED_TYPES, storedAction, storedProperty } from '#fixtures/stored-types.ts'
import { DomainType } from './domain-type.ts'
import { restoreDomainType } from './restore-domain-type.ts'

test.each([
  ['a bare local type', STORED_TYPES.local],
  ['a bare overlay', STORED_TYPES.overlay],
  ['a local type with everything', FULL_STORED_TYPES.local],
  ['an overlay with everything', FULL_STORED_TYPES.overlay],
])('%s is written as it was read', (_, stored) => {
  const type = Result.unwrap(restoreDomainType(structuredClone(stored)))
  expect(JSON.parse(JSON.stringify(DomainType.toSnapshotDto(type)))).toEqual(stored)
})

test('a local type without a composite key has none', () => {
  const { compositeKey, ...stored } = STORED_TYPES.local
  expect(Result.unwrap(restoreDomainType(stored))).toMatchObject({ kind: 'local', compositeKey: undefined })
})

const broken = { ...STORED_TYPES.local, id: 'a b', name: 'item', singleEntry: 'true' }

test.each([
  ['a list', [], [], 'domain type'],
  ['a field of the other kind', { ...STORED_TYPES.overlay, compositeKey: null }, ['compositeKey'], 'no such field'],
  ['text for a flag', { ...STORED_TYPES.local, singleEntry: 'true' }, ['singleEntry'], 'true or false'],
  ['an unknown direction', { ...STORED_TYPES.local, sort: { key: null } }, ['sort', 'direction'], 'asc or desc'],
  [
    'an unknown mode of the key',
    { ...STORED_TYPES.overlay, compositeKeyMode: { kind: 'clear' } },
    ['compositeKeyMode', 'kind'],
    'inherit, suppress or override',
  ],
  [
    'an alias that is no text',
    { ...STORED_TYPES.overlay, renamedInheritedProperties: { prop_price: null } },
    ['renamedInheritedProperties', 'prop_price'],
    'text',
  ],
])('restoring refuses %s', (_, stored, path, expected) => {
  expect(restoreDomainType(stored)).toMatchObject({ error: { path, problem: { kind: 'invalidField', expected } } })
})

test('only the first failure is reported', () => {
  expect(restoreDomainType(broken)).toMatchObject({ error: { path: ['id'] } })
  expect(restoreDomainType({ ...broken, id: 'dt_Item' })).toMatchObject({ error: { path: ['name'] } })
})

const override = { parameterName: 'count', source: { kind: 'static', value: 1 } }

test.each([
  [
    'two properties of one id',
    { declared: [storedProperty('a'), storedProperty('a')] },
    ['declared'],
    { errors: [{ code: 'duplicatePropertyId', propertyId: 'prop_a' }] },
  ],
  [
    'a property with the id of rows',
    { declared: [storedProperty('a', { id: 'id' })] },
    ['declared'],
    { errors: [{ code: 'duplicatePropertyId', propertyId: 'id' }] },
  ],
  [
    'two overrides of one parameter',
    { delegatedActions: [storedAction('Buy', { parameterOverrides: [override, override] })] },
    ['delegatedActions', 0, 'parameterOverrides'],
    { kind: 'duplicate', value: 'count' },
  ],
  [
    'two methods for one action',
    { delegatedActions: [storedAction('Buy'), storedAction('Purchase', { targetActionKey: 'KvxShop:Item:Buy' })] },
    ['delegatedActions'],
    { kind: 'duplicate', entity: 'DelegatedAction' },
  ],
])('restoring refuses %s', (_, fields, path, cause) => {
  expect(restoreDomainType({ ...STORED_TYPES.local, ...fields })).toMatchObject({ error: { path, cause } })
})
