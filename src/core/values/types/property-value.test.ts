/*
 * Tables of cases for the three entry points of PropertyValue: whether a stored cell is empty,
 * which issues it has, and why a fixed value does not fit. The types at the top are shared by the
 * tables and never changed. Each row gives a title, a type, a value and the expected outcome, so a
 * new rule usually needs one more row.
 */
import { describe, expect, test } from 'vitest'
import { PropertyType } from './property-type.ts'
import { PropertyValue } from './property-value.ts'

const text = PropertyType.primitive('string')
const int32 = PropertyType.primitive('int32')
const letters = PropertyType.enum(['a', 'b'])
/**
 * Written as a literal, so that one helper serves a list of numbers and a list of enum values.
 */
const listOf = (elementType: typeof int32 | typeof letters): PropertyType => ({ kind: 'list', elementType })
const acquire = PropertyType.action('acquireAction')

// Emptiness depends on the type as well as the value: ' ' is empty as text, while '' in an int32
// cell counts as set and so goes on to be reported as an issue.
test.each<[string, PropertyType, unknown, boolean]>([
  ['blank text', text, ' ', true],
  ['blank text in a number cell', int32, '', false],
  ['zero', int32, 0, false],
  ['an empty list', listOf(int32), [], true],
  ['an inline record without members', { kind: 'inline' }, {}, false],
  ['an action without a name', acquire, { action: '', request: {} }, true],
  ['a localized text without locales', { kind: 'localizedString' }, {}, true],
])('whether a cell counts as empty: %s', (_, type, value, isUnset) => {
  expect(PropertyValue.isUnsetStoredCell(type, value)).toBe(isUnset)
})

describe('issues of a stored cell', () => {
  // The expected issues are compared with toMatchObject: members left out of a row are not
  // checked, but the number of issues and their order are. An empty array therefore means no issue
  // at all.
  test.each<[string, PropertyType, unknown, readonly object[]]>([
    ['an empty cell has none', int32, null, []],
    ['text in a number cell', int32, '', [{ issue: { kind: 'primitive', primitiveType: 'int32' } }]],
    [
      'another case of an enum value',
      letters,
      'A',
      [{ issue: { kind: 'notEnumValue', allowedValues: ['a', 'b'], value: '"A"' } }],
    ],
    [
      'each offending element of a list',
      listOf(letters),
      ['a', 'c', 3],
      [
        { issue: { kind: 'notEnumValue', value: '"c"' }, index: 1 },
        { issue: { kind: 'notEnumValue', value: '3' }, index: 2 },
      ],
    ],
    ['an empty element', listOf(int32), [null], [{ issue: { issue: { kind: 'typeMismatch' } }, index: 0 }]],
    ['a single value in a list cell', listOf(int32), 1, [{ issue: { kind: 'notArray', actualType: 'number' } }]],
    ['an action with its request', acquire, { action: 'KvxMoney2:Deposit', request: {} }, []],
    ['an action by its name', acquire, 'KvxMoney2:Deposit', []],
    [
      'an action without its request',
      acquire,
      { action: 'KvxMoney2:Deposit' },
      [{ issue: { kind: 'notActionLiteral' } }],
    ],
    ['other text in an action cell', acquire, 'deposit', [{ issue: { kind: 'notActionLiteral', value: '"deposit"' } }]],
    ['a blank localized text', { kind: 'localizedString' }, { ja: '' }, [{ issue: { issue: { kind: 'emptyText' } } }]],
    ['references are judged elsewhere', { kind: 'ref' }, 12, []],
  ])('%s', (_, type, value, issues) => {
    expect(PropertyValue.findStoredValueIssues(type, value)).toMatchObject(issues)
  })

  test('inline elements do not come here', () => {
    // The list is empty on purpose: the type alone must cause the throw, before the value is
    // tested for emptiness.
    const elements: PropertyType = { kind: 'list', elementType: { kind: 'inlineElement', schema: null } }
    expect(() => PropertyValue.findStoredValueIssues(elements, [])).toThrow('Invariant violation')
  })
})

// In the last row 'x' and null are both unfit for int32, and the expected actualType 'string'
// shows that the search ends at 'x'.
test.each<[string, PropertyType, unknown, object | undefined]>([
  ['no value', text, undefined, { kind: 'missingValue' }],
  ['null for a number', int32, null, { kind: 'nullForValueType' }],
  ['null for a text', text, null, undefined],
  ['a number as row id', { kind: 'ref' }, 1, { kind: 'refNotString', actualType: 'number' }],
  ['the first unfit element', listOf(int32), [1, 'x', null], { kind: 'primitive', issue: { actualType: 'string' } }],
])('the issue of a fixed value: %s', (_, type, value, issue) => {
  const found = PropertyValue.findStaticValueIssue(value, type)
  // toMatchObject needs an object on both sides, so the rows that expect no issue are compared
  // separately.
  if (issue === undefined) expect(found).toBeUndefined()
  else expect(found).toMatchObject(issue)
})
