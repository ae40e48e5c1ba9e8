/*
 * Turns key and pointer events into new selections and hands them to `onSelect`, keeping no
 * selection of its own: each event reads the current one through `#inputs`. A change of cells goes
 * through `#select`, which drops selected rows, forgets where a run of Tabs began and settles
 * whether the keyboard is in the empty line. When rows or columns change, `followedSelection`
 * finds the same place again by the keys that `selectionOf` stored. A drag listens on the window
 * until the button is released, another drag starts or `endPointer` is called.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import { type CellCoord, type GridHit, rowOfHit } from '#ui/kit/grid/grid-column.ts'
import { CellSelection, cellByTab, type GridSize, lastLine, navigationOf } from './cell-navigation.ts'
import { type GridKeyCommand, gridCommandOf } from './clipboard-keys.ts'
import { createEdgeAutoScroller, edgeScrollVector } from './edge-auto-scroller.ts'
import {
  isToggling,
  NO_ROW_SELECTION,
  presentRows,
  rowsAfterPress,
  rowsBetween,
  type SelectedRows,
} from './row-selection.ts'

type SelectableRow = {
  readonly rowKey: RowKey
  /** Stays when the row gets another id. */
  readonly key: string
}
type SelectableColumn = { readonly key: string }

/** Cells and whole rows exclude each other: while rows are selected, the cells only say where the keyboard is. */
export type GridSelection = {
  readonly cells: CellSelection
  readonly rows: SelectedRows
  /** On what the cells began, to find them again after rows or columns have moved. */
  readonly anchorRow?: RowKey | undefined
  readonly anchorColumn?: string | undefined
  /** The keyboard is in the empty line below the last row, from which a row with this key can come. */
  readonly startedRow?: AuthoredValueRowKey | undefined
}

/**
 * It names no anchor row or column. The first `followedSelection` over a filled table keeps cell
 * 0, 0 and adds their keys.
 */
export const EMPTY_GRID_SELECTION: GridSelection = {
  cells: CellSelection.single({ row: 0, col: 0 }),
  rows: NO_ROW_SELECTION,
}

/** The same cells and rows, wherever they have gone; the cells in their place when these are gone. */
export function followedSelection(
  selection: GridSelection,
  rows: readonly SelectableRow[],
  columns: readonly SelectableColumn[],
  hasEmptyLine = false,
): GridSelection {
  const { anchor, focus } = selection.cells
  const { startedRow } = selection
  // A row that came from the empty line is looked for by `key`, which stays when its id changes;
  // other rows are looked for by `rowKey`.
  const isStarted = ({ key, rowKey }: SelectableRow): boolean =>
    startedRow === undefined ? rowKey === selection.anchorRow : key === startedRow
  // No row has come from the line yet, so the keyboard stays on it, at index `rows.length`.
  if (startedRow !== undefined && hasEmptyLine && !rows.some(isStarted)) {
    // Others may have added rows above it.
    const cell = { row: rows.length, col: placeOf(columns, anchor.col, ({ key }) => key === selection.anchorColumn) }
    const isThere = anchor.row === cell.row && anchor.col === cell.col
    return isThere ? selection : { ...selectionOf(CellSelection.single(cell), rows, columns), startedRow }
  }
  const row = placeOf(rows, anchor.row, isStarted)
  const col = placeOf(columns, anchor.col, ({ key }) => key === selection.anchorColumn)
  // The focus moves as far as the anchor did, so a range keeps its size unless an edge cuts it.
  // With the anchor going from 1 to 2, a focus at 2 goes to 3.
  const moved = {
    row: within(focus.row + row - anchor.row, rows.length),
    col: within(focus.col + col - anchor.col, columns.length),
  }
  const followed = selectionOf({ anchor: { row, col }, focus: moved }, rows, columns)
  const selected = presentRows(selection.rows, rows)
  // The unchanged object has to come back when nothing moved: `useGridSelection` reports any other
  // object through `onSelect`, and a fresh but equal one each time could keep that going. A
  // selection with a `startedRow` is not the same here, since its line has become a row or is
  // gone.
  const isSame =
    selected === selection.rows &&
    startedRow === undefined &&
    followed.anchorRow === selection.anchorRow &&
    followed.anchorColumn === selection.anchorColumn &&
    CellSelection.equals(followed.cells, selection.cells)
  return isSame ? selection : { ...followed, rows: selected }
}

/**
 * The old index is tried first, which spares the search when nothing moved. An item that is not
 * found gives the old index, clamped to the list.
 */
function placeOf<Item>(items: readonly Item[], index: number, isWanted: (item: Item) => boolean): number {
  const item = items[index]
  if (item !== undefined && isWanted(item)) return index
  const found = items.findIndex(isWanted)
  return found === -1 ? within(index, items.length) : found
}

/**
 * An empty list gives 0, not -1.
 */
const within = (index: number, count: number): number => Math.max(0, Math.min(index, count - 1))

/** What the controller reads anew at each event. */
export type SelectionInputs = {
  readonly grid: GridHandle | null
  readonly rows: readonly SelectableRow[]
  readonly columns: readonly SelectableColumn[]
  readonly selection: GridSelection
  /** Chooses the key of a row that comes from the empty line; absent where there is no such line. */
  readonly startRow?: (() => AuthoredValueRowKey) | undefined
  readonly onMac: boolean
  readonly onSelect: (selection: GridSelection) => void
  readonly onCommand: (command: GridKeyCommand) => void
}

/** A shaking hand still taps. */
const TAP_MOVE_THRESHOLD_PX = 4

/**
 * Rows carry their own starting row, while cells extend from the anchor of the current selection.
 */
type Gesture = { readonly kind: 'cells' } | { readonly kind: 'rows'; readonly anchorRow: number }

/** Turns keys and the pointer into selections. One stands beside each grid as long as that is open. */
export class GridSelectionController {
  readonly #inputs: () => SelectionInputs
  /** The column in which a row of Tabs began. */
  #tabColumn: number | undefined
  /**
   * Stops the latest drag; it stays set after that drag has ended.
   */
  #endDrag: (() => void) | undefined

  constructor(inputs: () => SelectionInputs) {
    this.#inputs = inputs
  }

  /** For the keys that no open editor needs. */
  readonly onKey = (event: KeyboardEvent<HTMLElement>): void => {
    if (!this.#acts(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  /**
   * Tells whether the key was taken; only then does `onKey` keep it from the browser and from
   * handlers further out. Escape, Tab, Shift+Space and Enter come before commands and navigation,
   * so those get only what is left.
   */
  #acts(event: KeyboardEvent<HTMLElement>): boolean {
    const { selection, onMac, onCommand } = this.#inputs()
    const { cells, rows } = selection
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    if (event.key === 'Escape') return this.#collapses()
    if (event.key === 'Tab' && !isCommand) {
      // Has to be read before `goTo`, which clears `#tabColumn` through `#select`, and is put back
      // afterwards. Each further Tab thus keeps the column of the first one.
      const start = this.#tabColumn ?? cells.anchor.col
      this.goTo(cellByTab(cells.anchor, event.shiftKey ? -1 : 1, this.#size()))
      this.#tabColumn = start
      return true
    }
    if (event.key === ' ' && event.shiftKey && !isCommand) {
      // On the empty line there is no row to select, but the key still counts as taken.
      if (selection.startedRow === undefined) this.#selectRowsOfCells()
      return true
    }
    if (event.key === 'Enter' && !isCommand) {
      const { row, col } = cells.anchor
      const next = row + (event.shiftKey ? -1 : 1)
      // Enter stops at the first row and at the last line. Going down returns to the column where
      // the Tabs began; going up with Shift stays in the present column.
      this.goTo({
        row: Math.max(0, Math.min(next, lastLine(this.#size()))),
        col: event.shiftKey ? col : (this.#tabColumn ?? col),
      })
      return true
    }
    const command = gridCommandOf(event.nativeEvent, onMac)
    if (command === 'selectAll') {
      this.selectAll()
      return true
    }
    if (command !== undefined) {
      onCommand(command)
      return true
    }
    const target = navigationOf(event, cells, this.#size(), onMac)
    if (target === undefined) return false
    // The empty line belongs to no range, so Shift with a move does nothing there, yet the key is
    // taken.
    if (target.extends && selection.startedRow !== undefined) return true
    // While whole rows are selected there is no range to extend, so the move selects a single cell
    // instead.
    if (target.extends && rows.keys.size === 0) this.#extendTo(target.cell)
    else this.goTo(target.cell)
    if (event.key === 'Home') this.#inputs().grid?.box()?.scrollTo({ left: 0, behavior: 'instant' })
    return true
  }

  readonly selectAll = (): void => {
    const { rowCount, colCount } = this.#size()
    // `within` turns the count into the last row: 20 rows give 19, and none give 0. The empty line
    // is left out.
    this.#select({ anchor: { row: 0, col: 0 }, focus: { row: within(rowCount, rowCount), col: colCount - 1 } })
  }

  /** Nothing to collapse leaves the key to whoever stands around the grid. */
  #collapses(): boolean {
    const { selection } = this.#inputs()
    if (selection.rows.keys.size === 0 && CellSelection.isSingle(selection.cells)) return false
    this.#select(CellSelection.single(selection.cells.anchor))
    return true
  }

  readonly onPress = (hit: GridHit, event: PointerEvent<HTMLElement>): void => {
    const { selection, rows, onSelect } = this.#inputs()
    if (hit.kind === 'corner') {
      // A press on the corner when all rows are selected clears them. Comparing counts is enough
      // as long as rows that are gone have been taken out, which `presentRows` does.
      const all = selection.rows.keys.size === rows.length ? NO_ROW_SELECTION : rowsBetween(rows, 0, rows.length - 1)
      onSelect({ ...selection, rows: all })
      return
    }
    const isMenu = event.button !== 0
    // An index from `rows.length` on means the empty line. It gets a single cell whatever button
    // or modifier is used, and no drag starts from it.
    if (rowOfHit(hit) >= rows.length) {
      this.#select(CellSelection.single({ row: rows.length, col: hit.kind === 'cell' ? hit.cell.col : 0 }))
      return
    }
    if (hit.kind === 'rowNumber') {
      const key = rows[hit.row]?.rowKey
      // A menu press on a selected row keeps all selected rows, so that the menu can act on them
      // together.
      if (isMenu && key !== undefined && selection.rows.keys.has(key)) return
      this.#selectRows(rowsAfterPress(selection.rows, rows, hit.row, event))
      // A drag sets the rows anew from the pressed one, which would undo what Shift or a toggling
      // key has just built up.
      if (!isMenu && !event.shiftKey && !isToggling(event)) this.#drag(event, { kind: 'rows', anchorRow: hit.row })
      return
    }
    const key = rows[hit.cell.row]?.rowKey
    // While rows are selected the cells only mark the keyboard's place, so they do not count as
    // selected here.
    const isSelected =
      selection.rows.keys.size > 0
        ? key !== undefined && selection.rows.keys.has(key)
        : CellSelection.includes(selection.cells, hit.cell)
    // The menu is for all that is selected.
    if (isMenu && isSelected) return
    if (event.shiftKey && !isMenu && selection.rows.keys.size === 0 && selection.startedRow === undefined) {
      this.#select(CellSelection.extendTo(selection.cells, hit.cell))
    } else this.#select(CellSelection.single(hit.cell))
    if (!isMenu) this.#drag(event, { kind: 'cells' })
  }

  /** Selects a cell and brings it into sight. */
  readonly goTo = (cell: CellCoord): void => {
    this.#select(CellSelection.single(cell))
    this.#inputs().grid?.scrollToCell(cell)
  }

  #extendTo(cell: CellCoord): void {
    this.#select(CellSelection.extendTo(this.#inputs().selection.cells, cell))
    this.#inputs().grid?.scrollToCell(cell)
  }

  #select(cells: CellSelection): void {
    const { rows, columns, selection, startRow, onSelect } = this.#inputs()
    this.#tabColumn = undefined
    // The key is chosen once, on entering the line, and kept while the keyboard moves along it.
    // Asking `startRow` again at each move could give the coming row another key.
    const startedRow = cells.anchor.row < rows.length ? undefined : (selection.startedRow ?? startRow?.())
    onSelect({ ...selectionOf(cells, rows, columns), ...(startedRow !== undefined && { startedRow }) })
  }

  /** The cell with the keyboard stays. */
  #selectRowsOfCells(): void {
    const { rows, selection, onSelect } = this.#inputs()
    const { startRow, endRow } = CellSelection.range(selection.cells)
    // The first row of the range becomes the anchor, from which a later Shift press on a row
    // number extends.
    onSelect({ ...selection, rows: rowsBetween(rows, startRow, endRow) })
  }

  #selectRows(selected: SelectedRows): void {
    const { rows, columns, onSelect } = this.#inputs()
    // The keyboard goes to the first column of the anchor row, so that a later move by key starts
    // there.
    const cell = { row: selected.anchor ?? 0, col: 0 }
    onSelect({ ...selectionOf(CellSelection.single(cell), rows, columns), rows: selected })
  }

  #size(): GridSize {
    const { grid, rows, columns, startRow } = this.#inputs()
    return {
      rowCount: rows.length,
      colCount: columns.length,
      pageSize: grid?.pageSize() ?? 1,
      hasEmptyLine: startRow !== undefined,
    }
  }

  /** Extends the selection to the pointer until the button is released, and scrolls at the edges of the grid. */
  #drag({ clientX, clientY }: PointerEvent, gesture: Gesture): void {
    // Without this, the listeners of an earlier drag would go on beside the new ones.
    this.#endDrag?.()
    // Kept outside the handler because `extend` is also given to the scroller, which needs the
    // last position while the pointer rests at an edge and the rows move below it.
    let pointer = { clientX, clientY }
    let isDragging = false
    const extend = () => {
      const { grid, rows, selection } = this.#inputs()
      if (grid === null) return
      const cell = grid.cellAt(pointer)
      // The rows are worked out from the starting row each time, so dragging back takes rows out
      // again. Over the empty line the slice ends at the last row.
      if (gesture.kind === 'rows') this.#selectRows(rowsBetween(rows, gesture.anchorRow, cell.row))
      else if (cell.row !== selection.cells.focus.row || cell.col !== selection.cells.focus.col) {
        this.#select(CellSelection.extendTo(selection.cells, cell))
      }
    }
    const scroller = createEdgeAutoScroller(() => this.#inputs().grid?.box() ?? null, extend)
    // One signal removes all the listeners of this drag at once.
    const listening = new AbortController()
    const options = { signal: listening.signal }
    const end = () => {
      scroller.stop()
      listening.abort()
    }
    const onMove = (event: globalThis.PointerEvent) => {
      pointer = { clientX: event.clientX, clientY: event.clientY }
      // Once passed, the threshold stays passed, so dragging back to the start still counts. A
      // move by 3 and 2 pixels is about 3.6 and still a tap; 3 and 3 is about 4.2 and a drag.
      isDragging ||= Math.hypot(event.clientX - clientX, event.clientY - clientY) > TAP_MOVE_THRESHOLD_PX
      const box = this.#inputs().grid?.box()
      if (!isDragging || !box) return
      extend()
      const { dx, dy } = edgeScrollVector(event, box.getBoundingClientRect())
      // Whole rows need no scrolling sideways.
      scroller.update({ dx: gesture.kind === 'rows' ? 0 : dx, dy })
    }
    // On the window, so that the drag goes on when the pointer leaves the grid.
    window.addEventListener('pointermove', onMove, options)
    for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, end, options)
    this.#endDrag = end
  }

  /** The grid closes. */
  readonly endPointer = (): void => this.#endDrag?.()
}

/**
 * Selects no whole rows and leaves out `startedRow`, which callers add themselves. For a cell on
 * the empty line `anchorRow` is undefined.
 */
export const selectionOf = (
  cells: CellSelection,
  rows: readonly SelectableRow[],
  columns: readonly SelectableColumn[],
): GridSelection => ({
  cells,
  rows: NO_ROW_SELECTION,
  anchorRow: rows[cells.anchor.row]?.rowKey,
  anchorColumn: columns[cells.anchor.col]?.key,
})
