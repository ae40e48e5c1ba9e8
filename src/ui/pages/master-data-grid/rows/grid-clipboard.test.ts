import type { ClipboardEvent } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { resolveGridClipboardSelection } from '#core/editing/grid/clipboard/clipboard-selection.ts'
import { openEditedTable } from '#fixtures/edited-table.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { gridClipboard } from './grid-clipboard.ts'

const items = new EditedRows('game.Item', 'game')
const recipes = new EditedRows('game.Recipe', 'game')
const stored = () => storedRows(activeTab()?._project ?? expect.unreachable(), 'game')

beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  const properties = { name: 'string', price: 'int32' } as const
  openTabs({
    duel: {
      game: {
        types: { Item: { properties }, Recipe: { properties } },
        rows: { Item: { a1: { name: 'Bow', price: 5 }, a2: { name: 'Axe', price: 3 } }, Recipe: { r1: {} } },
      },
    },
  })
})

/** The clipboard of a table in which whole rows, or the first cells of some, are selected. */
function clipboardOf(rows: EditedRows, selected: { readonly rows?: readonly string[]; readonly cellsOf?: number }) {
  const table = openEditedTable(rows)
  const shown = table.rows()
  const keys = new Set(selected.rows?.map((id) => table.row(id).rowKey))
  const startRow = selected.cellsOf
  const range = startRow === undefined ? null : { startRow, endRow: startRow, startColumn: 0, endColumn: 1 }
  const columns = table.columns()
  const clipboard = gridClipboard({
    type: rows.type,
    rows: shown,
    hiddenRows: () => [],
    columns,
    selected: () =>
      resolveGridClipboardSelection(
        shown.map(({ row }) => row),
        columns.length,
        range,
        keys,
      ),
    language: 'en',
    edits: table.edits(),
  })
  return { ...clipboard, said: table.said, take: table.take }
}

/** What the keys of the clipboard do. Gives the text that is in it then. */
function press(type: 'copy' | 'cut' | 'paste', clipboard: ReturnType<typeof clipboardOf>, text = ''): string {
  const data = new Map([['text/plain', text]])
  const clipboardData = {
    getData: (format: string) => data.get(format) ?? '',
    setData: (format: string, value: string) => void data.set(format, value),
  }
  clipboard.onClipboard({ type, clipboardData, preventDefault: () => {} } as ClipboardEvent<HTMLElement>)
  return data.get('text/plain') ?? ''
}

test('whole rows can be inserted once more as long as they are what was copied last, and only among their like', () => {
  const text = press('copy', clipboardOf(items, { rows: ['a1', 'a2'] }))
  expect(text).toBe('a1\tBow\t5\na2\tAxe\t3')
  expect(clipboardOf(items, {}).copiedRows()).toHaveLength(2)
  expect(clipboardOf(recipes, {}).copiedRows()).toEqual([])
  // Windows ends lines in its own way while a text is in the clipboard.
  const same = clipboardOf(items, { cellsOf: 0 })
  press('paste', same, text.replace('\n', '\r\n'))
  expect(same.said()).toEqual([expect.stringMatching(/ \[Insert copied rows\]$/)])
  const other = clipboardOf(items, { cellsOf: 0 })
  press('paste', other, 'a1\tBow\t6')
  expect(other.said()).toEqual([])
  press('copy', clipboardOf(items, { cellsOf: 0 }))
  expect(clipboardOf(items, {}).copiedRows()).toEqual([])
})

test('a cut takes the copied values away, and nothing below the last row', () => {
  expect(press('cut', clipboardOf(items, { cellsOf: 2 }), 'before')).toBe('before')
  expect(press('copy', clipboardOf(items, { rows: ['a2'] }))).toBe('a2\tAxe\t3')
  expect(stored()).toMatchObject({ a1: { name: 'Bow' }, a2: { name: 'Axe' } })
  expect(press('cut', clipboardOf(items, { cellsOf: 0 }))).toBe('a1\tBow')
  expect(stored()).toMatchObject({ a1: { price: 5 }, a2: { name: 'Axe' } })
  expect(stored().a1).not.toHaveProperty('name')
  clipboardOf(items, { cellsOf: 2 }).clear()
  clipboardOf(items, { cellsOf: 1 }).clear()
  expect(stored().a2).toEqual({ price: 3 })
})

test('a table is pasted at the selected cell, else at the first one, and an empty text does nothing', () => {
  press('paste', clipboardOf(items, { cellsOf: 1 }), 'a2\tHatchet')
  press('paste', clipboardOf(items, {}), 'a1\tLong bow')
  press('paste', clipboardOf(items, { rows: ['a1', 'a2'] }), '')
  expect(stored()).toMatchObject({ a1: { name: 'Long bow', price: 5 }, a2: { name: 'Hatchet', price: 3 } })
})

test('a table from a window in another language changes the texts of that language', () => {
  const localizedDisplay = { en: { label: 'Title' }, ja: { label: '名前' } }
  const types = { Gift: { properties: { title: { type: 'localizedString', localizedDisplay } } } }
  openTabs({ fair: { game: { types, rows: { Gift: { bow: { title: { en: 'Bow', ja: '弓' } } } } } } })
  press('paste', clipboardOf(new EditedRows('game.Gift', 'game'), {}), 'ID\t名前\nbow\t長弓')
  expect(stored()).toEqual({ bow: { title: { en: 'Bow', ja: '長弓' } } })
})

test('the menu goes through the clipboard of the system', async () => {
  let held: readonly { readonly types: readonly string[]; readonly getType: (type: string) => Promise<Blob> }[] = []
  class Item {
    readonly types: readonly string[]
    readonly getType: (type: string) => Promise<Blob>
    constructor(blobs: Readonly<Record<string, Blob>>) {
      this.types = Object.keys(blobs)
      this.getType = async (type) => blobs[type] ?? expect.unreachable(type)
    }
  }
  const write = async (written: typeof held): Promise<void> => {
    held = written
  }
  vi.stubGlobal('ClipboardItem', Item)
  vi.stubGlobal('navigator', {
    clipboard: { read: async () => held, write },
  })
  await clipboardOf(items, { cellsOf: 2 }).copy()
  expect(held).toEqual([])
  await clipboardOf(items, { cellsOf: 0 }).cut()
  expect(stored().a1).toEqual({ price: 5 })
  held = [new Item({ 'text/plain': new Blob(['a2\tHatchet']) })]
  await clipboardOf(items, { cellsOf: 1 }).paste()
  expect(stored().a2).toEqual({ name: 'Hatchet', price: 3 })
  vi.unstubAllGlobals()
})
