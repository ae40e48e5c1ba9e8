/*
 * Judges rows of `ItemModel` by the required fields they lack and by whether `bundleSize` applies,
 * with `kind` given by the row or left to the build.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { CatalogRowEvaluation } from './row-evaluation.ts'

/** An item has a `bundleSize`, and needs it, when its `kind` is "bundle". */
const item = smallCatalog.getModel(KvxServiceName.trusted('shop'), KvxModelName.trusted('ItemModel'))

// In the last row `kind` is unknown, so the condition on `bundleSize` stays open: the field is not
// reported as missing, while the null `name` is.
test.each([
  ['a single item', { name: 'sword', kind: 'single' }, [], [], 'hidden'],
  ['a bundle without its size', { name: 'set', kind: 'bundle' }, [], ['bundleSize'], 'shown'],
  ['a bundle whose size the build gives', { name: 'set', kind: 'bundle' }, ['bundleSize'], [], 'shown'],
  ['an item whose kind the build gives', { name: null }, ['kind'], ['name'], 'open'],
])('%s', (_, row, unknownFields, missing, visibility) => {
  const evaluation = item && CatalogRowEvaluation.of(item, row, new Set(unknownFields))
  expect(evaluation?.missingRequiredFields()).toEqual(missing)
  expect(evaluation?.fieldVisibility('bundleSize')).toBe(visibility)
})
