/*
 * Pins how a parameter name picks a property by exact name, by shared words or by being alone.
 */
import { expect, test } from 'vitest'
import { selectUnambiguousPropertyByName } from './property-name-match.ts'

// `count` scores 1/2 against `itemCount` and 1/3 against `shopItemCount`, so the first wins;
// against `itemCount priceCount` both score 1/2 and the tie gives nothing.
test.each([
  ['count', 'count itemCount', 'count'],
  ['count', 'count count itemCount', undefined],
  ['itemID', 'itemName itemId', 'itemId'],
  ['count', 'price itemCount shopItemCount', 'itemCount'],
  ['count', 'itemCount priceCount', undefined],
  ['playerCount', 'itemCount price', undefined],
  ['count', 'price', 'price'],
])('%s means one of "%s": %s', (name, properties, expected) => {
  const named = properties.split(' ').map((text) => ({ name: text }))
  expect(selectUnambiguousPropertyByName(named, name)?.name).toBe(expected)
})

test('the only property is no answer when its name has to match', () => {
  expect(selectUnambiguousPropertyByName([{ name: 'price' }], 'count', { requiresNameMatch: true })).toBeUndefined()
})
