/*
 * Checks the edits of a table against a small project that is opened anew before each test. Each
 * test edits through `table.edits()` and then compares three things: the rows as stored, the
 * messages told and the place that the edit led to. `said` hands over the messages since its last
 * call, so each check sees only what came after the one before. `take` follows the step that was
 * offered last, such as Undo, and so tests that the offer does what it says.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { openEditedTable } from '#fixtures/edited-table.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { emptyLineOf } from './empty-line.ts'

const items = new EditedRows('game.Item', 'game')
const words = errorWordingIn({ translations: translateEnglish })

// Four rows are stored in `game`: three items and a recipe that refers to `item-1` twice. `event`
// builds on it, changes the price of `item-1` and hides `item-2`, so deleting either item leaves a
// change without effect.
beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  const properties = { name: 'string', price: 'int32' } as const
  openTabs({
    duel: {
      game: {
        types: { Item: { properties }, Recipe: { properties: { result: 'ref Item', other: 'ref Item' } } },
        rows: {
          Item: { 'item-1': { name: 'Bow', price: 5 }, 'item-2': { name: 'Axe', price: 3 }, sword: {} },
          Recipe: { first: { result: 'item-1', other: 'item-1' } },
        },
      },
      event: { on: ['game'], changes: { 'game.Item': { 'item-1': { price: 9 }, 'item-2': 'hidden' } } },
    },
  })
})

/**
 * Reads the project anew at each call, so a result from before an edit is never compared.
 */
const stored = (packageId = 'game') => storedRows(activeTab()?._project ?? expect.unreachable(), packageId)
const price = PropertyId.trusted('prop_price')
const FIRST = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }

/** What a field says of a text that it cannot write. */
const refusal = (told: LateText | undefined) => told?.(translateEnglish, words)

/** Pasted with the keyboard in this row, counted from the first one, and in the first column. */
function paste(table: ReturnType<typeof openEditedTable>, startRow: number, cells: readonly string[][], copied = 0) {
  // No row counts as hidden here, so a `startRow` equal to the number of rows is below the last
  // one. The copied rows are taken from the top of the table: `copied` of 1 means its first row,
  // wherever the paste goes.
  const rows = table.rows().map(({ row }) => row)
  table.edits().paste(
    { cells, startRow, startCol: 0, rows, displayedCount: rows.length, columns: table.columns() },
    rows.slice(0, copied).map(({ values }) => values),
  )
}

describe('cells', () => {
  test('a text is written, and one that cannot be is given back with the reason', () => {
    const table = openEditedTable(items)
    const commit = (row: string, column: string, text: string) =>
      refusal(table.edits().commit(table.row(row), table.column(column), text))
    expect(commit('sword', 'price', '7')).toBeUndefined()
    // An empty text is a value for a string and is stored as such, as the check below shows.
    expect(commit('item-2', 'name', '')).toBeUndefined()
    expect(commit('sword', 'price', 'x')).toBe('Enter a whole number, such as 1200.')
    expect(commit('sword', 'ID', 'item-2')).toMatch(/^Another row already has the ID "item-2"/)
    // The id of a row is what references hold, so both references of the recipe have to follow to
    // `bow`.
    expect(commit('item-1', 'ID', 'bow')).toBeUndefined()
    expect(table.renamed()).toEqual([['item-1', 'bow']])
    expect(stored()).toMatchObject({
      sword: { price: 7 },
      bow: {},
      'item-2': { name: '' },
      first: { result: 'bow', other: 'bow' },
    })
    // Refused texts went back to the field as return values, so no message repeats them.
    expect(table.said()).toEqual([])
  })

  test('the empty line becomes a row with the first value, and not before', () => {
    const table = openEditedTable(items)
    const line = emptyLineOf(items.type, table.rows()[0]?.row.origin === 'local' ? items.own('new').rowKey : undefined)
    // Neither a blank text nor null is a first value, so the four stored rows stay as they are.
    // The 4 written afterwards starts the row, which gets the next free id, `item-3`.
    table.edits().commit(line, table.column('name'), ' ')
    table.edits().write(line, price, null)
    expect(Object.keys(stored())).toHaveLength(4)
    table.edits().write(line, price, 4)
    expect(stored()).toMatchObject({ 'item-3': { price: 4 } })
  })

  test('emptied cells are told only where one keeps its value', () => {
    const table = openEditedTable(items)
    // Clears one cell of the first row: column 0 is the id, 1 the name and 2 the price.
    const clear = (endColumn: number) =>
      table.edits().clear(table.rows(), table.columns(), { range: { ...FIRST, startColumn: endColumn, endColumn } })
    clear(2)
    expect([stored()['item-1'], table.said()]).toEqual([{ name: 'Bow' }, []])
    // The price is already gone, and a cell with nothing to clear is no refusal.
    clear(2)
    expect(table.said()).toEqual([])
    clear(0)
    expect(table.said()).toEqual(['1 cell could not be cleared. Each row needs an ID.'])
  })
})

describe('rows', () => {
  test('deleted ones are named with the way back, which leads to them', () => {
    const table = openEditedTable(items)
    table.edits().remove([table.row('item-2'), table.row('sword')])
    expect(table.said()).toEqual([expect.stringContaining('no effect any more'), 'Deleted: item-2, sword [Undo]'])
    // Undo puts both rows back in their old order and leads to the first of them.
    table.take()
    expect([table.place(), table.said(), Object.keys(stored())]).toEqual([
      'item-2',
      [],
      ['item-1', 'item-2', 'sword', 'first'],
    ])
    // Held from before the deletion, so the second attempt names a row that the table no longer
    // has and is refused as a whole.
    const gone = table.row('sword')
    table.edits().remove([gone])
    table.said()
    table.edits().remove([gone])
    expect(table.said()).toEqual(['The rows have changed since you selected them. Select them again.'])
  })

  test('one that others need is told with these, once', () => {
    const table = openEditedTable(items)
    table.edits().remove([table.row('item-1')])
    // The warning about the lost reference already offers Undo, so the usual message with
    // "Deleted" is left out. The recipe is named once, though two of its properties refer to the
    // item.
    expect(table.said()).toEqual([
      'Item item-1 was deleted. Recipe first still refers to it. [Undo]',
      expect.stringContaining('no effect any more'),
    ])
  })

  test('an edit of another table in between is named, with the way back', () => {
    const table = openEditedTable(items)
    const recipes = openEditedTable(new EditedRows('game.Recipe', 'game'))
    table.edits().write(table.row('sword'), price, 4)
    recipes.edits().commit(recipes.row('first'), recipes.column('ID'), 'second')
    // The Item table takes back its own last edit, the price of `sword`, although the renaming in
    // the other table is newer. The warning offers Redo for whoever meant that one.
    table.edits().restore('undo')
    expect(table.said()).toEqual([expect.stringMatching(/Item.* \[Redo\]$/)])
    table.take()
    expect([stored().sword, table.said()]).toEqual([{ price: 4 }, []])
    expect(table.place()).toBe('sword.price')
  })

  test('a new one is entered where something has to be filled in', () => {
    const table = openEditedTable(items)
    const add = (above: string) => {
      table.edits().addRow(table.row(above), table.columns())
      return table.place()
    }
    // Below `item-1` the new id can be counted on, so the name is the first cell to fill. `sword`
    // has no number to count from, so there the id itself is selected.
    expect([add('item-1'), add('sword')]).toEqual(['item-3.name', 'item-4.id'])
    const [row] = table.rows()
    // Without copied rows nothing is inserted: four rows and the two added ones make six.
    table.edits().insertCopies(row?.row ?? expect.unreachable(), [])
    expect(Object.keys(stored())).toHaveLength(6)
  })
})

describe('a pasted table', () => {
  test('keeps what cannot be read, and tells which cells', () => {
    const table = openEditedTable(items)
    // One line is written in part: the name goes in, while the price cannot be read and stays 5.
    paste(table, 0, [['item-1', 'Long bow', 'dear']])
    expect(table.said()).toEqual(['1 cell could not be pasted. Enter a whole number, such as 1200.'])
    expect([table.keptCells(), stored()['item-1']]).toEqual([[price], { name: 'Long bow', price: 5 }])
    // Each paste forgets the cells kept by the one before, and one that fits entirely in its place
    // says nothing.
    paste(table, 0, [['item-1', 'Bow', '5']])
    expect([table.keptCells(), table.said()]).toEqual([[], []])
  })

  // The last argument of `paste` passes the first row as copied. Even so, the refusal is the only
  // message, without an offer of copies beside it, and a `dirtyVersion` of 0 shows that nothing
  // was stored.
  test.each([
    ['a text that is no number', [['item-1', 'Bow', 'dear']], [price], /Enter a whole number/],
    ['the id of another row', [['item-2']], [RESERVED_ID], /Another row already has the ID "item-2"/],
  ])('that changes nothing because of %s says so once, also of a copied row', (_, cells, keptCells, reason) => {
    const table = openEditedTable(items)
    paste(table, 0, cells, 1)
    expect(table.said()).toEqual([expect.stringMatching(reason)])
    expect([table.keptCells(), activeTab()?.dirtyVersion]).toEqual([keptCells, 0])
  })

  test('names the rows that it added, or wrote elsewhere', () => {
    const table = openEditedTable(items)
    // The keyboard is in the row of `item-1`, but the line carries the id `item-2` and is written
    // there, which has to be told.
    paste(table, 0, [['item-2', 'Hatchet', '3']])
    expect(table.said()).toEqual([expect.stringMatching(/item-2.* \[Undo\]$/)])
    // Index 3 is just below the three rows, so the line becomes a new row and the edit leads to
    // it.
    paste(table, 3, [['hat', 'Hat', '3']])
    expect([table.said(), table.place()]).toEqual([['1 new row: hat [Undo]'], 'hat'])
    table.take()
    expect(stored()).not.toHaveProperty('hat')
  })

  test('of copied rows offers their copies where they stand already, and adds them below the last row', () => {
    const table = openEditedTable(items)
    // The copied row lands on itself, so no value changes and the message offers to insert a copy
    // instead.
    paste(table, 0, [['item-1', 'Bow', '5']], 1)
    expect(table.said()).toEqual([expect.stringMatching(/ \[Insert copied rows\]$/)])
    table.take()
    expect(stored()).toMatchObject({ 'item-3': { name: 'Bow', price: 5 } })
    // The inserted copy makes four rows, so index 4 is below the last one. There the copy is added
    // at once, with the new id `item-4` in place of the pasted `item-1`.
    paste(table, 4, [['item-1', 'Bow', '5']], 1)
    expect(table.said()).toEqual(['1 new row: item-4 [Undo]'])
    expect(stored()).toMatchObject({ 'item-4': { name: 'Bow', price: 5 } })
  })

  test('of copied rows over others takes back what it wrote before it adds them', () => {
    const table = openEditedTable(items)
    // Index 2 is `sword`, so this paste does write something, with the id `item-9`. Taking the
    // offer has to undo that first, or `item-9` would stay beside the copy `item-3`.
    paste(table, 2, [['item-9', 'Bow', '5']], 1)
    table.take()
    expect(stored()).toMatchObject({ sword: {}, 'item-3': { name: 'Bow' } })
    expect(stored()).not.toHaveProperty('item-9')
  })
})

test('the text of a field that comes after its project was left is told as lost', () => {
  const table = openEditedTable(items)
  // Taken while the project is still open, as a field holds them that hands over its text late.
  const [edits, row, columns] = [table.edits(), table.row('sword'), table.columns()]
  openTabs({ other: {} })
  edits.addRow(row, columns)
  edits.remove([row])
  // Adding and removing tell one error each, while `write` gives its reason back to the field.
  expect(table.said()).toHaveLength(2)
  expect(refusal(edits.write(row, price, 4))).toMatch(/\w/)
})

test('what a package says of rows of others is taken back, made again and settled', () => {
  const table = openEditedTable(new EditedRows('game.Item', 'event'))
  const own = openEditedTable(items)
  // These three concern rows of other packages. For a row of the package itself they return before
  // any edit is run, so the version stays 0.
  for (const change of [own.edits().showAgain, own.edits().keepVersion, own.edits().useOriginal]) {
    change(own.row('item-1'))
  }
  expect(activeTab()?.dirtyVersion).toBe(0)
  // The price was all that `event` changed in `item-1`, so its whole change goes, and only the
  // hidden `item-2` is left.
  table.edits().useOriginal(table.row('item-1'), price)
  expect(stored('event')).toEqual({ 'change of item-2': { hidden: true } })
  table.edits().restore('undo')
  expect(table.place()).toBe('item-1.price')
  table.edits().useOriginal(table.row('item-1'))
  table.edits().showAgain(table.row('item-2'))
  expect(stored('event')).toEqual({})
  table.edits().write(table.row('sword'), price, 4)
  table.edits().restore('undo')
  expect(table.place()).toBe('sword.price')
  table.edits().restore('redo')
  // From `event`, a row of `game` can only be hidden, and the message says so instead of calling
  // it deleted.
  table.edits().remove([table.row('item-1')])
  expect(table.said()).toEqual(['Hidden, and no longer sent to the game: item-1 [Undo]'])
  const { overlayInstances } = activeTab()?._project?.getPackage(table.context().definition.packageId) ?? {}
  // Two changes are left by now, the price of `sword` that was made again and the hidden `item-1`;
  // deleting both leaves the package empty.
  table.edits().deleteChanges([...(overlayInstances ?? [])])
  expect(stored('event')).toEqual({})
})
