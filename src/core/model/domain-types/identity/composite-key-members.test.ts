/*
 * Pins down what may be part of a composite key and how a stored value enters an id. Value
 * classification, the causes that rule a property out, and the order of members in an id are
 * tested apart from each other. Properties are built through the restore step from stored
 * fixtures.
 */
import { expect, test } from 'vitest'
import { propertyOf } from '#core/model/domain-types/properties/restore-property.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_PROPERTY_TYPES, storedProperty } from '#fixtures/stored-types.ts'
import { sortedCompositeKeyOrder } from './composite-id-order.ts'
import { classifyCompositeKeyScalarValue, classifyLocalCompositeKeyMember } from './composite-key-members.ts'

// The text '7' and the number 7 give the same id text and differ only in `native`. 2 ** 53 is
// refused because it lies one above the largest safe integer, where neighbouring whole numbers can
// no longer be told apart.
test.each([
  [undefined, { kind: 'missing' }],
  [null, { kind: 'missing' }],
  ['', { kind: 'empty' }],
  ['7', { kind: 'scalar', text: '7', native: '7' }],
  [7, { kind: 'scalar', text: '7', native: 7 }],
  [true, { kind: 'scalar', text: 'true', native: true }],
  [7.5, { kind: 'unsupported' }],
  [2 ** 53, { kind: 'unsupported' }],
  [['a'], { kind: 'unsupported' }],
])('the value %j of a key member', (value, expected) => {
  expect(classifyCompositeKeyScalarValue(value)).toEqual(expected)
})

// Each row gives the fields of a property and the exact codes expected, in order. The last row
// breaks two rules at once and shows that the hint's cause comes before the type's and does not
// hide it.
test.each([
  ['an enum', { type: STORED_PROPERTY_TYPES.enum }, []],
  ['a reference', { type: STORED_PROPERTY_TYPES.ref }, []],
  ['what players own', { bindingHint: 'userData' }, ['compositeKeyMemberBindingHintUnsupported']],
  ['a fraction', { type: { kind: 'primitive', primitiveType: 'float64' } }, ['compositeKeyPrimitiveTypeUnsupported']],
  [
    'a list that players own',
    { type: { kind: 'list', elementType: { kind: 'enum', values: [] } }, bindingHint: 'userData' },
    ['compositeKeyMemberBindingHintUnsupported', 'compositeKeyTypeKindUnsupported'],
  ],
])('%s as a key member', (_, fields, codes) => {
  const { causes } = classifyLocalCompositeKeyMember(Result.unwrap(propertyOf(storedProperty('a', fields))))
  expect(causes.map(({ code }) => code)).toEqual(codes)
})

test('a member that refers to rows names their type', () => {
  const shop = Result.unwrap(propertyOf(storedProperty('shop', { type: STORED_PROPERTY_TYPES.ref })))
  // A reference is an allowed member, so `causes` is empty while `refTarget` carries the type to
  // follow.
  expect(classifyLocalCompositeKeyMember(shop)).toEqual({ causes: [], refTarget: { targetTypeId: 'dt_Shop' } })
  // A member that matches no property gives a single cause, with no further checks.
  expect(classifyLocalCompositeKeyMember(undefined)).toEqual({ causes: [{ code: 'compositeKeyUnknownMember' }] })
})

test('ids are made in the order of property ids, whatever the order of the key', () => {
  const members = ['prop_b', 'prop_a', 'prop_B'].map(PropertyId.trusted)
  // Ordinal order compares character codes, so the capital B (66) comes before the small a (97).
  // An order by locale would put prop_a first.
  expect(sortedCompositeKeyOrder(members)).toEqual(['prop_B', 'prop_a', 'prop_b'])
})
