/*
 * Checks the refusals of a reordering, and that an unchanged order creates no new map.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { reorderByKeys } from './ordered-map.ts'

const map = new Map([
  ['a', 1],
  ['b', 2],
  ['c', 3],
])

// In the second and third row keys are missing too, but the repeated or unknown key is met first
// and decides.
test.each([
  [['b', 'a'], { kind: 'incomplete', missing: ['c'] }],
  [['a', 'a', 'b'], { kind: 'duplicateKey', key: 'a' }],
  [['a', 'x'], { kind: 'unknownKey', key: 'x' }],
])('%j is no order of a, b, c', (keys, error) => {
  expect(reorderByKeys(map, keys)).toEqual(Result.failure(error))
})

test('a map in its own order is given back itself', () => {
  expect(Result.unwrap(reorderByKeys(map, ['a', 'b', 'c']))).toBe(map)
  expect([...Result.unwrap(reorderByKeys(map, ['c', 'b', 'a']))]).toEqual([...map].reverse())
})
