import { expect, test } from 'vitest'
import { findDuplicateKeyGroups } from './duplicate-key-groups.ts'

const MODEL = { keys: [{ fieldName: 'shop' }, { fieldName: 'name' }] }

test('entries share a group when all values of their key are equal', () => {
  const entries = [
    { shop: 'a', name: 1 },
    { shop: 'a', name: 2 },
    { name: 1 },
    { shop: 'a', name: 2, price: 5 },
    { shop: 'a', name: 1 },
    { shop: 'a', name: '1' },
    { name: 1 },
  ]
  expect(findDuplicateKeyGroups(entries, (entry) => entry, MODEL)).toEqual([
    { keyValues: { shop: 'a', name: 2 }, entries: [entries[1], entries[3]] },
    { keyValues: { shop: 'a', name: 1 }, entries: [entries[0], entries[4]] },
  ])
  expect(findDuplicateKeyGroups(entries, (entry) => entry, undefined)).toEqual([])
})
