/*
 * Checks where and why a value is refused for its catalog type, and which list items lie outside a
 * numeric range. The helper parses a type text, picks the element type and asks for the first
 * issue, so each table row needs no more than a type or a list of choices and a value.
 */
import { expect, test } from 'vitest'
import { catalogType } from '#fixtures/catalog-models.ts'
import { type CatalogEnumValues, CatalogValue } from './catalog-value.ts'
import { collectNumericRangeViolations, issueAt } from './catalog-value-issues.ts'

const label = { ja: '', en: '' }
const values: CatalogEnumValues = new Map([
  ['a', label],
  ['b', label],
])

/**
 * Given choices replace the parsed element type, so '[]string' is then judged word by word against
 * them; without choices the parsed terminal decides.
 */
function issueOf(typeString: string, value: unknown, enumValues?: CatalogEnumValues) {
  const type = catalogType(typeString)
  return issueAt({ value, type, elementType: CatalogValue.elementTypeOf({ parsedType: type, values: enumValues }) })
}

// In ['c', 3] the unknown choice at 0 is held back and the number at 1 is reported, since a wrong
// form outranks it. In ['c', 'd'] both are unknown choices, and the earlier one is reported.
test.each([
  [['c', 3], { kind: 'expectedString', path: [1], catalogType: 'string', actualType: 'number' }],
  [['c', 'd'], { kind: 'notEnumValue', path: [0], allowedValues: ['a', 'b'], value: '"c"' }],
  [['b', 'a'], undefined],
])('%j is judged against a list of choices', (value, expected) => {
  expect(issueOf('[]string', value, values)).toEqual(expected)
})

test.each([
  ['[]int32', 1, { kind: 'expectedArray', path: [], catalogType: '[]int32', actualType: 'number' }],
  [
    '[]int32',
    [1, 2.5],
    { kind: 'primitiveInvalid', path: [1], primitiveType: 'int32', issue: { kind: 'int32ExpectedInteger' } },
  ],
  ['[][]bool', [[], [true, 0]], { kind: 'primitiveInvalid', path: [1, 1] }],
  ['key::ItemModel', 1, { kind: 'expectedString', catalogType: 'key::ItemModel', actualType: 'number' }],
  ['quest::Reward', [], { kind: 'expectedObject', catalogType: 'quest::Reward', actualType: 'array' }],
  ['quest::Reward', null, { kind: 'expectedObject', actualType: 'null' }],
])('%s refuses %j', (typeString, value, expected) => {
  expect(issueOf(typeString, value)).toMatchObject(expected)
})

test.each([
  ['key::ItemModel', 'potion'],
  ['quest::Reward', { itemName: 'potion' }],
  ['[][]int32', [[1], []]],
])('%s takes %j', (typeString, value) => {
  expect(issueOf(typeString, value)).toBeUndefined()
})

test('null is accepted where the caller says so', () => {
  const type = catalogType('[]int32')
  const input = { type, elementType: type.terminal, value: [1, null] }
  // The callback sees the type at the level of the null: depth 0 for the item, depth 1 for the
  // list around it. Accepting null lists therefore does not excuse the null item at 1.
  expect(issueAt({ ...input, acceptsNull: ({ depth }) => depth === 0 })).toBeUndefined()
  expect(issueAt({ ...input, acceptsNull: ({ depth }) => depth === 1 })).toMatchObject({ path: [1] })
})

// The text at index 2 is skipped but still counts, so 300 is reported at 3. The last limit is a
// text because a number cannot hold it exactly.
test.each([
  [
    [0, 5, 'x', 300],
    { minimum: 1, maximum: 255 },
    [
      { kind: 'belowMinimum', index: 0, value: 0, minimum: 1 },
      { kind: 'aboveMaximum', index: 3, value: 300, maximum: 255 },
    ],
  ],
  [300, { maximum: 255 }, []],
  [[9007199254740991, 1e19], { maximum: '9223372036854775807' }, [{ kind: 'aboveMaximum', index: 1 }]],
])('%j within %j', (value, range, expected) => {
  expect(collectNumericRangeViolations(value, range)).toMatchObject(expected)
})
