import { beforeEach, expect, test } from 'vitest'
import { translateEnglish } from '#core/messages/english.ts'
import { openEditedTable } from '#fixtures/edited-table.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { buildRowMenuItems } from './row-menu.ts'

/** The game sees rows of its own and of others: changed, hidden, as they are, and one on which two packages disagree. */
beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  const variant = (price: number) => ({ on: ['base'], rows: { 'base.Item': { lamp: { price } } } })
  openTabs({
    duel: {
      base: {
        types: { Item: { properties: { name: 'string', price: 'int32' } } },
        rows: { Item: { axe: { price: 3 }, bow: { price: 5 }, cup: { price: 7 } } },
      },
      spring: variant(1),
      autumn: variant(2),
      game: {
        on: ['spring', 'autumn'],
        rows: { 'base.Item': { own: { price: 9 }, other: {} } },
        changes: { 'base.Item': { axe: { price: 4 }, bow: 'hidden' } },
      },
    },
  })
})

const EDITED = new EditedRows('base.Item', 'game')

type Opened = {
  readonly row: string
  readonly selected?: readonly string[]
  readonly column?: string
  readonly context?: { readonly isEditable: boolean; readonly isSingleEntryFull: boolean }
}

function menuOf({ row, selected = [row], column = 'price', context }: Opened) {
  const table = openEditedTable(EDITED)
  const items = buildRowMenuItems({
    t: translateEnglish,
    context: context ?? table.context(),
    edits: table.edits(),
    row: table.row(row),
    selected: selected.map(table.row),
    property: table.column(column),
    copy: () => {},
    addRow: () => {},
    copiedRows: () => [],
  })
  return items.filter(({ isAllowed }) => isAllowed)
}

const ADDING = ['Add row', 'Duplicate row']

test.each<readonly [string, Opened, readonly string[]]>([
  ['an own row', { row: 'own' }, ['Copy', ...ADDING, 'Delete row']],
  ['rows of others', { row: 'cup' }, ['Copy', ...ADDING, 'Hide here']],
  [
    'own rows among others',
    { row: 'cup', selected: ['cup', 'own'] },
    ['Copy', 'Add row', 'Duplicate 2 rows', 'Delete 2 rows'],
  ],
  [
    'a changed cell',
    { row: 'axe' },
    ['Copy', ...ADDING, 'Use the original value', 'Use all original values', 'Hide here'],
  ],
  [
    'another cell of that row',
    { row: 'axe', column: 'name' },
    ['Copy', ...ADDING, 'Use all original values', 'Hide here'],
  ],
  ['a hidden row', { row: 'bow' }, ['Copy', ...ADDING, 'Show again']],
  ['a row on which packages disagree', { row: 'lamp' }, ['Copy', 'Keep this version']],
  ['a row that nobody can edit', { row: 'own', context: { isEditable: false, isSingleEntryFull: false } }, ['Copy']],
  [
    'the only row that there may be',
    { row: 'own', context: { isEditable: true, isSingleEntryFull: true } },
    ['Copy', 'Delete row'],
  ],
])('the menu of %s offers what can be done with it', (_, opened, texts) => {
  expect(menuOf(opened).map(({ text }) => text)).toEqual(texts)
})

test('the original values of one cell or of a whole row come back, and a hidden row is shown again', () => {
  const run = (opened: Opened, text: string) =>
    menuOf(opened)
      .find((item) => item.text === text)
      ?.run()
  const changes = () =>
    Object.entries(storedRows(activeTab()?._project ?? expect.unreachable(), 'game')).filter(([id]) =>
      id.startsWith('change of'),
    )
  run({ row: 'bow' }, 'Show again')
  expect(changes()).toEqual([['change of axe', { price: 4 }]])
  run({ row: 'axe' }, 'Use the original value')
  expect(changes()).toEqual([])
})
