import { expect, test } from 'vitest'
import { filterOptions, firstHits } from './option-filter.ts'

const options = [
  { value: 'a', label: 'InventoryModel', description: 'アイテムの所持枠', keywords: 'gold, items' },
  { value: 'b', label: 'ItemModel', description: 'ＡＢＣ' },
]

test.each([
  ['nothing searched', ' ', ['a', 'b']],
  ['other case', 'ITEM', ['b']],
  ['words in any order, over label and description', '所持枠 inventory', ['a']],
  ['full-width letters', 'abc', ['b']],
  ['a word that only a keyword has', 'gold', ['a']],
  ['a word that others show', 'item', ['b']],
  ['no match', 'quest', []],
])('%s', (_, search, expected) => {
  expect(filterOptions(options, search).map(({ value }) => value)).toEqual(expected)
})

test.each([
  ['count', ['Item.count', 'Item.maxCount']],
  ['Item.maxcount', ['Item.maxCount']],
  ['coun', ['Item.maxCount', 'Item.count']],
  ['', ['Item.maxCount', 'Item.count']],
])('what is called "%s" stands first', (search, expected) => {
  const properties = ['Item.maxCount', 'Item.count'].map((label) => ({ value: label, label }))
  expect(firstHits(properties, search).map(({ label }) => label)).toEqual(expected)
})
