/*
 * Checks that a resolved reference with no row gives `refNotMatched`, and one with two rows gives
 * `multipleRefMatches` and the count.
 */
import { expect, test } from 'vitest'
import { refMatchFailureCause } from './reference-match.ts'

test.each([
  ['no row', [], { reason: 'refNotMatched', refValue: 'axe' }],
  ['two rows', ['axe', 'axe'], { reason: 'multipleRefMatches', refValue: 'axe', matchCount: 2 }],
])('a reference that names %s', (_, matchedInstances, cause) => {
  expect(refMatchFailureCause({ kind: 'resolved', refValue: 'axe', matchedInstances })).toEqual(cause)
})
