/*
 * Checks the values that fields start with, the values they take once switched on, and how an
 * unanswered required field is reported. The slots are built by hand, so no catalog is involved.
 */
import { expect, test } from 'vitest'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { emptyRequiredValue, enabledDefaultOf, initialValueOf } from './schema-slot-values.ts'
import { type CatalogSchemaSlot, CatalogSchemaType } from './schema-type.ts'

/**
 * Slots are required unless `more` says otherwise, since it is spread last and overrides what
 * comes before it.
 */
function slot(name: string, type: CatalogSchemaType, more: Partial<CatalogSchemaSlot> = {}): CatalogSchemaSlot {
  const requirement = Requirement.always()
  return { name: KvxPropertyName.trusted(name), type, requirement, isCurrentUser: false, ...more }
}

const text = CatalogSchemaType.primitive('string')
const count = CatalogSchemaType.primitive('int32')
const optional = { requirement: Requirement.never() }

/**
 * Covers the three cases of a member: required, optional without a default, and optional with one.
 */
const setting: CatalogSchemaType = {
  kind: 'innerModel',
  service: KvxServiceName.trusted('quest'),
  modelName: KvxModelName.trusted('Setting'),
  isChildResource: false,
  properties: [
    slot('name', text),
    slot('hint', text, optional),
    slot('limit', count, { ...optional, defaultValue: 7 }),
  ],
}

// Switching on skips the null of an optional field. For `setting` it gives `name` its empty text
// and `limit` its default 7, while `hint` starts as null and is therefore left out.
test.each([
  ['a required number', slot('n', count), 0, 0],
  ['an optional number', slot('n', count, optional), null, 0],
  ['an optional number with a default', slot('n', count, { ...optional, defaultValue: 7 }), 7, 7],
  ['a choice, which nobody makes for the user', slot('n', { kind: 'enum', values: [] }), '', ''],
  ['an inner model', slot('n', setting, optional), null, { name: '', limit: 7 }],
  ['an action, which has no empty form', slot('n', CatalogSchemaType.action('verifyAction')), undefined, undefined],
])('the first value of %s, and its value once switched on', (_, field, initial, enabled) => {
  expect(initialValueOf(field)).toEqual(initial)
  expect(enabledDefaultOf(field)).toEqual(enabled)
})

// Zero counts as an answer, unlike the empty text. An optional field is never reported, whatever
// its value.
test.each([
  ['nothing', undefined, 'missing'],
  ['null', null, 'missing'],
  ['an empty text', '', 'empty'],
  ['zero', 0, undefined],
])('%s in a required field', (_, value, expected) => {
  expect(emptyRequiredValue(slot('n', text), value)).toBe(expected)
  expect(emptyRequiredValue(slot('n', text, optional), value)).toBeUndefined()
})
