/*
 * Checks the cut beside a surrogate pair and the single closing piece of an empty text.
 */
import { expect, test } from 'vitest'
import { piecesOf } from './text-pieces.ts'

test('a long text is cut between characters, and its last piece says so', () => {
  // The first half of the emoji falls on index 249,999, the last place of a full piece, so the cut
  // moves back by one.
  const long = 'x'.repeat(249_999)
  expect(piecesOf(`${long}😀`)).toEqual([`+${long}`, '.😀'])
  expect(piecesOf('')).toEqual(['.'])
})
