/*
 * Drives a `GridSelectionController` with fake key and pointer events and reads what it selects
 * from a shared variable. `onSelect` writes each new selection to that variable and the controller
 * reads it back at the next event, so several presses in one test build on each other.
 * `followedSelection` is tested directly, with row and column lists that differ from those the
 * selection was made on.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { brandText } from '#core/values/names/branded-text.ts'
import type { CellCoord, GridHit } from '#ui/kit/grid/grid-column.ts'
import { CellSelection } from './cell-navigation.ts'
import {
  EMPTY_GRID_SELECTION,
  followedSelection,
  type GridSelection,
  GridSelectionController,
  selectionOf,
} from './selection-controller.ts'

/**
 * `key` and `rowKey` hold the same text, so a changed name in these lists looks like one row gone
 * and another come.
 */
const rowsOf = (...keys: readonly string[]) => keys.map((key) => ({ key, rowKey: brandText<RowKey>(key) }))
const columnsOf = (...keys: readonly string[]) => keys.map((key) => ({ key }))
const ROWS = rowsOf(...Array.from({ length: 20 }, (_, index) => `r${index}`))
const COLUMNS = columnsOf('id', 'name', 'price')
const STARTED = AuthoredValueRowKey.trusted('row_new')

/**
 * Shared by the helpers and put back before each test, because the controller keeps no selection
 * of its own.
 */
let selection: GridSelection
let scrolledTo: CellCoord | undefined
let hasEmptyLine = false
const onCommand = vi.fn()

/**
 * Without a box, neither Home nor a drag has anything to scroll. A page of 8 rows is what takes
 * PageDown from row 5 to row 13.
 */
const grid = {
  box: () => null,
  field: () => null,
  focus() {},
  showTip() {},
  leaveEditor() {},
  scrollToCell(cell: CellCoord) {
    scrolledTo = cell
  },
  cellAt: () => ({ row: 0, col: 0 }),
  pageSize: () => 8,
}

/**
 * The inputs are built anew at each call, so changes to `selection` and `hasEmptyLine` count even
 * after the controller was made.
 */
const controllerOn = (onMac = false) =>
  new GridSelectionController(() => ({
    grid,
    rows: ROWS,
    columns: COLUMNS,
    selection,
    startRow: hasEmptyLine ? () => STARTED : undefined,
    onMac,
    onCommand,
    onSelect(next) {
      selection = next
    },
  }))

const MODIFIERS = { Ctrl: 'ctrlKey', Meta: 'metaKey', Alt: 'altKey', Shift: 'shiftKey' } as const

/** "Ctrl+Shift+ArrowDown"; gives back whether the key was taken. */
function press(controller: GridSelectionController, keys: string): boolean {
  // The last part is the key and those before it are modifiers. "Shift+ " splits into Shift and a
  // space, which is how the space bar is written here.
  const names = keys.split('+')
  const key = names.at(-1) ?? ''
  const flags = Object.fromEntries(
    Object.entries(MODIFIERS).map(([name, flag]): [string, boolean] => [flag, names.slice(0, -1).includes(name)]),
  )
  const event = { key, keyCode: key.length === 1 ? key.charCodeAt(0) : 0, ...flags }
  let isTaken = false
  const taken = () => {
    isTaken = true
  }
  // The same plain object serves as the native event, since commands are recognised from
  // `nativeEvent` and moves from the React event. Only `preventDefault` marks the key as taken.
  controller.onKey({
    ...event,
    nativeEvent: event,
    preventDefault: taken,
    stopPropagation() {},
  } as unknown as KeyboardEvent<HTMLElement>)
  return isTaken
}

/**
 * Button 2 is the default, so a press opens the menu unless a test passes button 0. The presses
 * with button 0 below land on the empty line or hold a modifier, so none of them starts a drag.
 */
const pressOn = (controller: GridSelectionController, hit: GridHit, more: Partial<PointerEvent> = {}) =>
  controller.onPress(hit, {
    button: 2,
    shiftKey: false,
    ctrlKey: false,
    metaKey: false,
    ...more,
  } as PointerEvent<HTMLElement>)

/**
 * Sets the selection without the controller, so a remembered Tab column is not cleared and no
 * `startedRow` is set.
 */
const select = (row: number, col: number, focus: CellCoord = { row, col }) => {
  selection = selectionOf({ anchor: { row, col }, focus }, ROWS, COLUMNS)
}

beforeEach(() => {
  selection = EMPTY_GRID_SELECTION
  scrolledTo = undefined
  hasEmptyLine = false
  onCommand.mockClear()
})

describe('keys', () => {
  // Each case gives the keys, the starting cell, and the expected anchor and focus. Moves stop at
  // the edges of the 20 rows: Shift+PageDown from row 15 would reach 23 and ends at 19. Tab wraps
  // at the end of a row, from column 2 of row 5 to column 0 of row 6, but stays put in the very
  // last cell.
  test.each([
    ['ArrowDown', [5, 1], [6, 1], [6, 1]],
    ['ArrowUp', [0, 1], [0, 1], [0, 1]],
    ['Shift+ArrowRight', [5, 1], [5, 1], [5, 2]],
    ['Ctrl+ArrowDown', [5, 1], [19, 1], [19, 1]],
    ['Ctrl+Shift+ArrowUp', [5, 1], [5, 1], [0, 1]],
    ['Home', [5, 2], [5, 0], [5, 0]],
    ['Ctrl+End', [5, 1], [19, 2], [19, 2]],
    ['PageDown', [5, 1], [13, 1], [13, 1]],
    ['Shift+PageDown', [15, 1], [15, 1], [19, 1]],
    ['Tab', [5, 2], [6, 0], [6, 0]],
    ['Shift+Tab', [5, 0], [4, 2], [4, 2]],
    ['Tab', [19, 2], [19, 2], [19, 2]],
    ['Shift+Enter', [5, 1], [4, 1], [4, 1]],
    ['Ctrl+A', [5, 1], [0, 0], [19, 2]],
  ])('%s from %j', (keys, from, anchor, focus) => {
    select(from[0] ?? 0, from[1] ?? 0)
    expect(press(controllerOn(), keys)).toBe(true)
    const { cells } = selection
    expect([cells.anchor.row, cells.anchor.col]).toEqual(anchor)
    expect([cells.focus.row, cells.focus.col]).toEqual(focus)
  })

  // Escape belongs here because a single cell with no selected rows leaves nothing to collapse.
  // Meta+ArrowDown does because this controller is not on macOS.
  test.each(['Ctrl+PageUp', 'Alt+ArrowLeft', 'Escape', 'Meta+ArrowDown', 'F3', 'x'])('%s is left to others', (keys) => {
    select(5, 1)
    expect(press(controllerOn(), keys)).toBe(false)
    expect(selection.cells).toEqual(CellSelection.single({ row: 5, col: 1 }))
  })

  test('macOS leads to the edge with Cmd', () => {
    select(5, 1)
    expect(press(controllerOn(true), 'Meta+ArrowUp')).toBe(true)
    expect(selection.cells.anchor).toEqual({ row: 0, col: 1 })
  })

  test('a range is extended from its far end, which is brought into sight, and left from where it began', () => {
    const controller = controllerOn()
    select(5, 1, { row: 9, col: 2 })
    press(controller, 'Shift+ArrowDown')
    expect(selection.cells).toEqual({ anchor: { row: 5, col: 1 }, focus: { row: 10, col: 2 } })
    expect(scrolledTo).toEqual({ row: 10, col: 2 })
    expect(press(controller, 'Escape')).toBe(true)
    expect(selection.cells).toEqual(CellSelection.single({ row: 5, col: 1 }))
  })

  test('Shift+Space selects the rows of the cells', () => {
    select(5, 1, { row: 7, col: 2 })
    expect(press(controllerOn(), 'Shift+ ')).toBe(true)
    expect([...selection.rows.keys]).toEqual(['r5', 'r6', 'r7'])
    expect(selection.cells.anchor).toEqual({ row: 5, col: 1 })
  })

  test('Enter goes below the cell where the Tabs began', () => {
    const controller = controllerOn()
    select(5, 1)
    // The Tabs go from column 1 of row 5 to column 2, then wrap to column 0 of row 6. Enter goes
    // to row 7 and back to column 1, where they began.
    for (const keys of ['Tab', 'Tab', 'Enter']) press(controller, keys)
    expect(selection.cells.anchor).toEqual({ row: 7, col: 1 })
    // An arrow key ends the run of Tabs, so Enter now stays in column 2.
    press(controller, 'ArrowRight')
    press(controller, 'Enter')
    expect(selection.cells.anchor).toEqual({ row: 8, col: 2 })
    // Somebody was led to another cell, such as that of a new row.
    for (const keys of ['Tab', 'Tab']) press(controller, keys)
    // `goTo` forgets the run as well. Otherwise Enter would go to column 2, where the last Tabs
    // began, instead of column 0.
    controller.goTo({ row: 2, col: 0 })
    press(controller, 'Enter')
    expect(selection.cells.anchor).toEqual({ row: 3, col: 0 })
  })

  test.each([
    ['Ctrl+Z', 'undo'],
    ['Ctrl+Shift+Z', 'redo'],
    ['Ctrl+Y', 'redo'],
    ['Delete', 'delete'],
    ['Backspace', 'delete'],
    ['Ctrl+Shift+Enter', 'addRow'],
  ])('%s asks for %s', (keys, command) => {
    press(controllerOn(), keys)
    // Comparing all calls also proves that the command was asked for just once.
    expect(onCommand.mock.calls).toEqual([[command]])
  })
})

describe('the empty line below the last row', () => {
  beforeEach(() => {
    hasEmptyLine = true
  })

  // With 20 rows the empty line is row 20. Single steps down from row 19 enter it, while jumps to
  // the edge, pages and extending with Shift stop at 19. On the line itself, Shift+ArrowUp changes
  // nothing.
  test.each([
    ['ArrowDown', [19, 1], [20, 1]],
    ['Tab', [19, 2], [20, 0]],
    ['Enter', [19, 1], [20, 1]],
    ['Ctrl+ArrowDown', [5, 1], [19, 1]],
    ['Ctrl+End', [5, 1], [19, 2]],
    ['PageDown', [15, 1], [19, 1]],
    ['Shift+ArrowDown', [19, 1], [19, 1]],
    ['Ctrl+End', [20, 1], [19, 2]],
    ['PageDown', [20, 1], [20, 1]],
    ['End', [20, 1], [20, 2]],
    ['Tab', [20, 2], [20, 2]],
    ['Shift+ArrowUp', [20, 1], [20, 1]],
    ['ArrowUp', [20, 1], [19, 1]],
  ])('%s from %j leads to %j', (keys, [row = 0, col = 0], to) => {
    select(row, col)
    // `selectionOf` sets no `startedRow`, so the state of being on the line has to be added by
    // hand.
    if (row === ROWS.length) selection = { ...selection, startedRow: STARTED }
    press(controllerOn(), keys)
    const { anchor, focus } = selection.cells
    expect([anchor.row, anchor.col]).toEqual(to)
    expect(focus).toEqual(anchor)
    expect(selection.startedRow).toBe(to[0] === ROWS.length ? STARTED : undefined)
  })

  test('belongs to no range and to no selected rows, and has no menu', () => {
    const controller = controllerOn()
    press(controller, 'Ctrl+A')
    expect(selection.cells.focus.row).toBe(19)
    // Starting from a cell in row 18 shows that Shift does not stretch a range down to the line.
    select(18, 0)
    pressOn(controller, { kind: 'cell', cell: { row: 20, col: 1 } }, { button: 0, shiftKey: true })
    expect(selection.cells).toEqual(CellSelection.single({ row: 20, col: 1 }))
    pressOn(controller, { kind: 'rowNumber', row: 20 }, { button: 0 })
    expect([...selection.rows.keys]).toEqual([])
  })

  test('is left below what others add, and followed when a row comes from it', () => {
    const onLine = {
      ...selectionOf(CellSelection.single({ row: 1, col: 0 }), rowsOf('a'), COLUMNS),
      startedRow: STARTED,
    }
    // With one row the line was at index 1. A second row pushes it to index 2, and the keyboard
    // goes along with the same `startedRow`.
    const below = followedSelection(onLine, rowsOf('a', 'b'), COLUMNS, true)
    expect(below).toMatchObject({ cells: { anchor: { row: 2 } }, startedRow: STARTED })
    // The key of the new row equals `startedRow`, so the selection settles on that row and is an
    // ordinary one from then on.
    const made = followedSelection(below, rowsOf('a', 'b', STARTED), COLUMNS, true)
    expect(made.cells.anchor.row).toBe(2)
    expect(made.startedRow).toBeUndefined()
    // Without an empty line, index 2 is clamped into the two rows and gives 1.
    expect(followedSelection(below, rowsOf('a', 'b'), COLUMNS, false).cells.anchor.row).toBe(1)
  })
})

describe('the pointer', () => {
  test('the menu is for what is selected, or else for the cell below it', () => {
    const controller = controllerOn()
    select(2, 0, { row: 4, col: 2 })
    const before = selection
    pressOn(controller, { kind: 'cell', cell: { row: 3, col: 1 } })
    // `toBe` asks for the very same object: a menu press inside the range must not call
    // `onSelect`.
    expect(selection).toBe(before)
    pressOn(controller, { kind: 'cell', cell: { row: 9, col: 1 } })
    expect(selection.cells).toEqual(CellSelection.single({ row: 9, col: 1 }))
  })

  test('row numbers select rows, Shift all between, Ctrl one more or less', () => {
    const controller = controllerOn()
    const keys = () => [...selection.rows.keys]
    pressOn(controller, { kind: 'rowNumber', row: 4 })
    expect(keys()).toEqual(['r4'])
    // Shift keeps row 4 as the anchor although the press is on row 2, so the keyboard cell stays
    // in row 4.
    pressOn(controller, { kind: 'rowNumber', row: 2 }, { button: 0, shiftKey: true })
    expect(keys()).toEqual(['r2', 'r3', 'r4'])
    expect(selection.cells.anchor).toEqual({ row: 4, col: 0 })
    pressOn(controller, { kind: 'rowNumber', row: 3 }, { button: 0, ctrlKey: true })
    expect(keys()).toEqual(['r2', 'r4'])
    // Moving by key selects a cell, which drops the selected rows.
    press(controller, 'ArrowDown')
    expect(keys()).toEqual([])
  })
})

test('a selection stays on its row and column wherever these go, and in their place when they are gone', () => {
  const at = (row: number, col: number, focus?: CellCoord) =>
    selectionOf({ anchor: { row, col }, focus: focus ?? { row, col } }, rowsOf('a', 'b', 'c'), COLUMNS)
  // One row is added on top, so the anchor goes from 1 to 2 and the focus moves by the same
  // distance, from 2 to 3.
  const range = followedSelection(at(1, 0, { row: 2, col: 1 }), rowsOf('new', 'a', 'b', 'c'), COLUMNS)
  expect(range.cells).toEqual({ anchor: { row: 2, col: 0 }, focus: { row: 3, col: 1 } })
  // Row c is gone, so its index 2 is clamped to the last row, 1.
  expect(followedSelection(at(2, 0), rowsOf('a', 'b'), COLUMNS).cells.anchor).toEqual({ row: 1, col: 0 })
  expect(followedSelection(at(0, 1), rowsOf('a'), columnsOf('name', 'id')).cells.anchor).toEqual({ row: 0, col: 0 })
  // With b gone, the selection stays at index 1 and takes b2 as its row. That is why the next step
  // finds it at index 2, below the row added on top.
  const renamed = followedSelection(at(1, 0), rowsOf('a', 'b2', 'c'), COLUMNS)
  expect(followedSelection(renamed, rowsOf('new', 'a', 'b2', 'c'), COLUMNS).cells.anchor).toEqual({ row: 2, col: 0 })
  const unmoved = at(1, 1)
  // The same object must come back when nothing moved, since callers compare by identity.
  expect(followedSelection(unmoved, rowsOf('a', 'b', 'c'), COLUMNS)).toBe(unmoved)
})
