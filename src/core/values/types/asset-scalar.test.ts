/*
 * Checks the edges of what an asset field can store: null fits even an unsupported kind, and
 * 2147483648 is one above the int32 maximum.
 */
import { expect, test } from 'vitest'
import { type AssetScalarKind, canStoreAssetScalar } from './asset-scalar.ts'

test.each<[AssetScalarKind, unknown, boolean]>([
  ['unsupported', null, true],
  ['unsupported', '', false],
  ['string', 1, false],
  ['int32', 2147483648, false],
  ['timestamp', '', true],
  ['timestamp', '2024-01-01T00:00:00Z', true],
  ['timestamp', 0, false],
])('an asset field of kind %s and the value %s', (kind, value, fits) => {
  expect(canStoreAssetScalar(kind, value)).toBe(fits)
})
