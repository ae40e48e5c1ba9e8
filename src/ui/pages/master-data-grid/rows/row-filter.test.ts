import { expect, test } from 'vitest'
import { ownRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { DrawnRowKey, type GridColumn } from '#core/editing/grid/grid-payload.ts'
import { resolveGridEditingContext } from '#core/editing/grid/planning/editing-context.ts'
import { gridColumnsOf } from '#core/editing/grid/planning/grid-columns.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { cellReaderIn } from '#ui/pages/master-data-grid/cells/cell-contents.tsx'
import type { MasterRow } from './display-order.ts'
import {
  type FilterOption,
  filterOptionsOf,
  NO_FILTER,
  type RowFilter,
  RowSearch,
  rowFilterOf,
  withChoice,
} from './row-filter.ts'

const items = new EditedRows('game.Item', 'game')
const project = buildProject({
  game: {
    types: { Item: { properties: { name: 'string', price: 'int32', rarity: 'enum common rare' } } },
    rows: {
      Item: {
        sword: { name: 'ほのおの剣', price: 1200, rarity: 'rare' },
        bow: { name: 'Ｂｏｗ', price: 30, rarity: 'odd' },
        axe: { name: 'Axe' },
      },
    },
  },
})
const { pkg } = requirePackage(project, items.packageId)
const rows = Array.from(pkg.authoredInstances.getByType(items.type), (instance): MasterRow => {
  const row = ownRow(instance)
  return { key: DrawnRowKey.of(row.sourceTarget), rowKey: row.rowKey, id: row.id, row, findings: [] }
})
const context = resolveGridEditingContext({
  project,
  editPkg: pkg,
  definitionSource: { kind: 'editPackage' },
  urlDomainTypeId: items.type.domainTypeId,
})
const columns = context.kind === 'resolved' ? gridColumnsOf(context) : expect.unreachable(context.reason)
const search = new RowSearch(
  columns,
  cellReaderIn('en', translateEnglish, () => ''),
)

const shownBy = (filter: Partial<RowFilter>) => {
  const { hidden } = rowFilterOf({ ...NO_FILTER, ...filter }, rows, search)
  return rows.flatMap(({ key, id }) => (hidden.has(key) ? [] : [id]))
}

test.each([
  ['', ['sword', 'bow', 'axe']],
  ['bow', ['bow']],
  ['ＡＸＥ', ['axe']],
  ['の剣', ['sword']],
  ['1200', ['sword']],
  ['1,200', ['sword']],
  // A text has to stand in one cell.
  ['axe axe', []],
])('searched for %j, rows stay that show it in a cell', (text, ids) => {
  expect(shownBy({ text })).toEqual(ids)
})

const rarity = columns.find(({ name }) => name === 'rarity') as GridColumn
const options = filterOptionsOf(rows, rarity, 'No value')

test('a column offers its declared values, then others that stand in it, then none', () => {
  expect(options.map(({ label }) => label)).toEqual(['common', 'rare', 'odd', 'No value'])
})

test('values are chosen one by one, and without the last one all rows are shown', () => {
  let values = NO_FILTER.values
  const choose = (label: string, isChosen: boolean) => {
    const { token } = options.find((option) => option.label === label) as FilterOption
    values = withChoice(values, rarity.key, token, isChosen)
    return shownBy({ values })
  }
  expect(choose('rare', true)).toEqual(['sword'])
  expect(choose('No value', true)).toEqual(['sword', 'axe'])
  expect(choose('rare', false)).toEqual(['axe'])
  expect(choose('No value', false)).toEqual(['sword', 'bow', 'axe'])
  expect(values.size).toBe(0)
})
