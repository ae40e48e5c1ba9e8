import { expect, test } from 'vitest'
import { filterOptions } from './option-filter.ts'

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
