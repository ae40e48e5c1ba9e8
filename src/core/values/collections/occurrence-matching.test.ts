/*
 * Checks that earlier holders move on to other candidates when this lets more entries be matched,
 * and that a surplus entry gets undefined.
 */
import { expect, test } from 'vitest'
import { matchOccurrences } from './occurrence-matching.ts'

test.each([
  ['the first gives way to one that fits nowhere else', [[0, 1], [0]], [1, 0]],
  ['a chain of holders moves on', [[0, 1], [1, 2], [0]], [1, 2, 0]],
  [
    'three cannot share two',
    [
      [0, 1],
      [0, 1],
      [0, 1],
    ],
    [1, 0, undefined],
  ],
])('%s', (_, candidates, matched) => {
  expect(matchOccurrences(candidates)).toEqual(matched)
})
