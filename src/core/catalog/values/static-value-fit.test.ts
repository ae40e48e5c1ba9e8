/*
 * Checks which values can be written as literals of a catalog type, and how a parameter without a
 * literal form can be fixed instead. The types are parsed from short texts such as `[]int32`, and
 * the last table judges lists that are composed entry by entry.
 */
import { expect, test } from 'vitest'
import { catalogType } from '#fixtures/catalog-models.ts'
import {
  expectedActionParameterType,
  ListEntriesLiteral,
  type ListEntry,
  literalFreeOverrideKind,
  StaticLiteral,
} from './static-value-fit.ts'

// Null is refused only for a single primitive other than `string`. An empty list of models is
// still refused, because the model test comes before the list is looked into.
test.each([
  ['int32', 3, undefined],
  ['int32', null, { kind: 'nullForValueType', path: [] }],
  ['string', null, undefined],
  ['key::ItemModel', 'potion', undefined],
  ['key::ItemModel', 3, { kind: 'refNotString', path: [], actualType: 'number' }],
  ['[]int32', 3, { kind: 'notArray', path: [], actualType: 'number' }],
  ['[]int32', [1, 'x'], { kind: 'primitive', path: [1], primitiveType: 'int32' }],
  ['quest::Reward', null, undefined],
  ['quest::Reward', {}, { kind: 'noStaticLiteralForm', path: [] }],
  ['[]quest::Reward', [], { kind: 'noStaticLiteralForm', path: [] }],
] as const)('as a literal of type %s, %j', (typeString, value, expected) => {
  const issue = StaticLiteral.findIssue(value, catalogType(typeString))
  // The expected objects name only some members, such as leaving out the nested `issue`, so a
  // partial match is used; undefined needs a check of its own.
  if (expected === undefined) expect(issue).toBeUndefined()
  else expect(issue).toMatchObject(expected)
})

// An action type wins over `listEntries`. A single `quest::Reward` is no list and `[]string` has
// literals, so neither gets an override.
test.each([
  ['transaction::AcquireAction', 'actionLiteral', { kind: 'acquireAction' }],
  ['[]transaction::VerifyAction', 'actionLiteral', { kind: 'list', elementType: { kind: 'verifyAction' } }],
  ['[]transaction::Config', 'listEntries', undefined],
  ['quest::Reward', undefined, undefined],
  ['[]string', undefined, undefined],
])('%s is fixed by %s', (typeString, overrideKind, parameterType) => {
  expect(literalFreeOverrideKind(catalogType(typeString))).toBe(overrideKind)
  expect(expectedActionParameterType(catalogType(typeString))).toEqual(parameterType)
})

const value = (fixed: string | number): ListEntry => ({ kind: 'value', source: { kind: 'static', value: fixed } })
/**
 * The `key` comes from the row and has no fixed value to judge, so the outcome depends on `value`
 * alone.
 */
const fields = (fixed: string | string[]): ListEntry => ({
  kind: 'fields',
  fields: [
    { name: 'key', source: { kind: 'domainProperty' } },
    { name: 'value', source: { kind: 'static', value: fixed } },
  ],
})

// An issue names the type of one element, here `string` for `[]string`. Fields given for a text
// element fail as a primitive, since they compose an object.
test.each([
  ['string', [], { kind: 'listEntriesNotList', catalogType: 'string' }],
  ['[]string', [value('a')], undefined],
  ['[]string', [value('a'), value(3)], { kind: 'entryValueInvalid', catalogType: 'string' }],
  ['[]string', [fields('a')], { kind: 'entryValueInvalid', issue: { kind: 'primitive' } }],
  ['[]transaction::Config', [fields('a')], undefined],
  ['[]transaction::Config', [fields(['a'])], { kind: 'listEntryNotScalar', value: ['a'] }],
  ['[]transaction::Config', [value('a')], { kind: 'entryValueInvalid', issue: { kind: 'noStaticLiteralForm' } }],
] as const)('entries of a %s: %j', (typeString, entries, expected) => {
  const issue = ListEntriesLiteral.findIssue(entries, catalogType(typeString))
  if (expected === undefined) expect(issue).toBeUndefined()
  else expect(issue).toMatchObject(expected)
})
