/*
 * Checks which editing shape a type and a stored value give, and how types and enum choices are
 * written as text. The cases share a few types: a record with one text property, a list of that
 * record, and an acquire action. Tables hold the cases, so a new one is usually a new row.
 */
import { expect, test } from 'vitest'
import { type CatalogEnumChoice, type CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { formatEnumSummary, formatSchemaTypeLabel } from './schema-type-label.ts'
import { classifySchemaValue } from './schema-value.ts'

/**
 * Being a member of the record below, it makes { name: '' } the empty value that is offered when a
 * list is stored in place of the record.
 */
const name: CatalogSchemaSlot = {
  name: KvxPropertyName.trusted('name'),
  type: CatalogSchemaType.primitive('string'),
  requirement: Requirement.always(),
  isCurrentUser: false,
}
const model = { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted('Price') }
/**
 * Has the same members as the element type that classifySchemaValue builds for `prices`, with
 * isChildResource false as well. The case of a list of records compares the two, so they must stay
 * alike.
 */
const price: CatalogSchemaType = { kind: 'innerModel', ...model, properties: [name], isChildResource: false }
const prices: CatalogSchemaType = {
  kind: 'modelArray',
  elementService: model.service,
  elementModel: model.modelName,
  elementProperties: [name],
}
const acquire = CatalogSchemaType.action('acquireAction')
const buy = { action: 'KvxShop:Buy', request: { count: 1 } }
/**
 * Expected both where no action is stored and as the empty value that replaces a number.
 */
const unset = { action: '', request: {} }

test.each<[string, CatalogSchemaType, StaticValue | undefined, object]>([
  ['an action', acquire, buy, { kind: 'action', category: 'acquire', value: buy, isSet: true }],
  ['the name of an action', acquire, 'KvxShop:Buy', { kind: 'action', value: { action: 'KvxShop:Buy', request: {} } }],
  ['no action', acquire, null, { kind: 'action', value: unset, isSet: false }],
  ['a number in place of an action', acquire, 5, { kind: 'mismatch', emptyValue: unset }],
  ['no record', price, undefined, { kind: 'innerModel', value: {}, isSet: false }],
  ['a list in place of a record', price, [], { kind: 'mismatch', emptyValue: { name: '' } }],
  ['a list of records', prices, [{}], { kind: 'array', elementType: price, value: [{}], isSet: true }],
  ['a text in place of a list', prices, 'x', { kind: 'mismatch', emptyValue: [] }],
  [
    'no list of actions',
    { kind: 'array', elementType: acquire },
    null,
    { kind: 'actionList', value: [], isSet: false },
  ],
  ['a record in place of a text', name.type, {}, { kind: 'scalar' }],
])('%s is edited as what its type says', (_, type, value, expected) => {
  // toMatchObject compares only the members that a row lists. A row without `category` or `isSet`
  // therefore leaves these unchecked.
  expect(classifySchemaValue(type, value)).toMatchObject(expected)
})

/**
 * The labels are left empty because the summary reads nothing but `value`.
 */
const choices = (...values: readonly string[]): readonly CatalogEnumChoice[] =>
  values.map((value) => ({ value, label: { ja: '', en: '' } }))

test.each([
  ['all values that fit', choices('a', 'say "b"'), 'enum("a", "say \\"b\\"")'],
  ['how many are left out', choices('1', '2', '3', '4', '5', '6', '7'), 'enum("1", "2", "3", "4", "5", +2)'],
  ['only a number when the first is too long', choices('x'.repeat(80), 'y'), 'enum(+2)'],
  ['nothing of no values', [], 'enum'],
])('a choice tells %s', (_, values, expected) => {
  // The value with quotes shows that they are escaped inside the summary, and seven short values
  // show the cut after five.
  expect(formatEnumSummary(values)).toBe(expected)
})

test('types are told in the words of the catalog', () => {
  // A modelArray and an array of records are two ways to write the same list, so both must read
  // `Price[]`.
  expect([prices, { kind: 'array', elementType: price } as const, acquire].map(formatSchemaTypeLabel)).toEqual([
    'Price[]',
    'Price[]',
    'acquireAction',
  ])
})
