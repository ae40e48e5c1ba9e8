/*
 * Checks that decimal text and numbers compare by exact value, where rounding a 64-bit bound to a
 * number would hide the difference.
 */
import { expect, test } from 'vitest'
import { compareMasterDataNumericBoundaries } from './numeric-boundary.ts'

test.each([
  ['9223372036854775807', 9007199254740991, 1],
  ['9223372036854775807', 1e19, -1],
  ['9223372036854775807', '9223372036854775806', 1],
  ['2', 1.5, 1],
  ['-3', -3, 0],
  [1, 2147483646, -1],
])('%s compares with %s in numeric order', (a, b, order) => {
  expect(compareMasterDataNumericBoundaries(a, b)).toBe(order)
})
