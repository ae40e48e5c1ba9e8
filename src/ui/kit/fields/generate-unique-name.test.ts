import { expect, test } from 'vitest'
import { generateUniqueName } from './generate-unique-name.ts'

const identity = (name: string) => name
const capitalised = (name: string) => name.charAt(0).toUpperCase() + name.slice(1)

test.each([
  ['free base', [], 'Item', identity, 'Item'],
  ['base and first number taken', ['Item', 'Item2'], 'Item', identity, 'Item3'],
  ['gap in the numbers', ['Item', 'Item3'], 'Item', identity, 'Item2'],
  ['base taken only after it is normalised', ['Item'], 'item', capitalised, 'Item2'],
])('%s', (_, taken, base, normalise, expected) => {
  expect(generateUniqueName(taken, base, normalise)).toBe(expected)
})
