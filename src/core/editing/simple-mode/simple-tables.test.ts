/*
 * Runs the grouping of tables and the choice of the host on built projects. `listed` turns each
 * group into its package id followed by one text per table, so a single `toEqual` checks the order
 * of groups and tables, the row counts and where each table opens.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures, withOwnProperty } from '#fixtures/shipped-features.ts'
import { simpleHostOf, visibleSimpleTableGroups } from './simple-tables.ts'

const listed = (project: Project) =>
  visibleSimpleTableGroups(project, realCatalog).map(({ packageId, tables }) => [
    packageId,
    ...tables.map(
      ({ entry, target, rowCount }) => `${entry.name} ${rowCount} in ${target.packageId}/${target.domainTypeId}`,
    ),
  ])

test('tables stand with their feature, wherever their rows are', async () => {
  expect(listed(await gameWithFeatures())).toEqual([
    ['items', 'Bag 0 in items/dt_Bag', 'Item 0 in items/dt_Item'],
    ['shop', 'Offer 0 in shop/dt_Offer'],
  ])
  const rows = { ...FIRST_ROWS, 'shop.Offer': {} }
  // Boss is listed even without rows because one of its properties has the hint `assetDelivery`.
  // Note has no such property and is expected to be left out.
  const own = {
    types: { Boss: { properties: { picture: { type: 'string', bindingHint: 'assetDelivery' } } }, Note: {} },
  }
  expect(listed(await gameWithFeatures({ rows, ...own }))).toEqual([
    ['items', 'Bag 1 in game/dt_Bag', 'Item 2 in game/dt_Item'],
    ['shop', 'Offer 0 in shop/dt_Offer'],
    ['game', 'Boss 0 in game/dt_Boss'],
  ])
})

test('the first own property leaves a table in its place', async () => {
  const [items, shop] = listed(withOwnProperty(await gameWithFeatures(), 'rarity'))
  expect(items?.map((line) => line.split(' ')[0])).toEqual(['items', 'Bag', 'Item'])
  expect(shop).toEqual(['shop', 'Offer 0 in shop/dt_Offer'])
})

test('the package that has features keeps the rows of all', () => {
  const shop = { from: 'bundled' } as const
  // Though a comes first, b wins because shop is not editable. In the next case b builds only on
  // the editable a, so the first own package is taken.
  expect(simpleHostOf(buildProject({ a: {}, b: { on: ['shop'] }, shop }))).toBe('b')
  expect(simpleHostOf(buildProject({ a: {}, b: { on: ['a'] } }))).toBe('a')
  expect(simpleHostOf(buildProject({ shop }))).toBeUndefined()
})
