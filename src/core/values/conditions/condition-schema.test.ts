/*
 * Checks which issues the guarded schema reports for malformed trees, with exact paths and
 * messages. The last test covers an input that only the union behind the guard can refuse.
 */
import { expect, test } from 'vitest'
import { guardedConditionSchema } from './condition-schema.ts'
import { MAX_REQUIREMENT_CONDITION_DEPTH } from './requirement-condition.ts'

const set = { kind: 'isSet', propertyName: 'a' }
const circular: Record<string, unknown> = { kind: 'and' }
// The circle closes at index 1, behind a valid leaf, and the expected path points there.
circular.children = [set, circular]
/**
 * The leaf lands at exactly `depth`, so passing the limit itself makes the leaf the first node too
 * deep.
 */
const nested = (depth: number): unknown => (depth === 0 ? set : { kind: 'not', child: nested(depth - 1) })

test.each([
  ['a circle', circular, [[['children', 1], 'Cyclic requirement condition']]],
  [
    'a deep tree',
    nested(MAX_REQUIREMENT_CONDITION_DEPTH),
    [[Array(MAX_REQUIREMENT_CONDITION_DEPTH).fill('child'), 'Requirement condition depth exceeded']],
  ],
  [
    'empty parts, all at once and before any other issue',
    {
      kind: 'or',
      children: [
        { kind: 'and', children: [] },
        { kind: 'isSet', propertyName: '', more: 1 },
      ],
    },
    [
      [['children', 0, 'children'], 'Expected a nonempty condition array'],
      [['children', 1, 'propertyName'], 'Expected a nonempty property name'],
    ],
  ],
])('%s is refused in its own words', (_, condition, issues) => {
  // `more: 1` is an error as well; its absence from the list shows that the union's issues are
  // left out.
  const result = guardedConditionSchema.safeParse(condition)
  expect(result.error?.issues.map(({ path, message }) => [path, message])).toEqual(issues)
})

test('a member too many is refused', () => {
  expect(guardedConditionSchema.safeParse({ kind: 'eq', propertyName: 'a', value: 1, more: 1 }).success).toBe(false)
})
