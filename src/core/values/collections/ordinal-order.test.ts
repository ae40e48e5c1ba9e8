/*
 * Checks the order by code unit: capitals before small letters, 'é' behind 'z'.
 */
import { expect, test } from 'vitest'
import { compareIdentifierOrdinal } from './ordinal-order.ts'

test('identifiers sort by code unit, a beginning before what continues it', () => {
  expect(['a', 'ab', 'Z', 'é', 'z', 'a'].sort(compareIdentifierOrdinal)).toEqual(['Z', 'a', 'a', 'ab', 'z', 'é'])
})
