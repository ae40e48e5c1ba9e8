import type { CellCoord, CellRange, GridHit } from './grid-column.ts'

export const ROW_HEIGHT = 28
export const HEADER_HEIGHT = 32
const ROW_NUMBER_WIDTH = 60
const DEFAULT_COLUMN_WIDTH = 160
const MIN_COLUMN_WIDTH = 40
const MAX_COLUMN_WIDTH = 1200

/** Rows are drawn this far ahead, so that none is missing when the browser scrolls before the page does. */
const ROWS_AHEAD = 8
/** Rows come and go in steps, so that most scroll events draw nothing. */
const ROW_STEP = 4

/** Where columns stand, from the left edge of the content. */
export type GridLayout = {
  readonly lefts: readonly number[]
  readonly widths: readonly number[]
  readonly pinnedCount: number
  /** With the row numbers. */
  readonly pinnedWidth: number
  readonly width: number
}

/** What is in sight: the size of the scroll box and how far it is scrolled. */
export type GridView = {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** Rows and scrolled columns that are drawn; the ends do not belong to them. */
export type DrawnWindow = {
  readonly firstRow: number
  readonly endRow: number
  readonly firstColumn: number
  readonly endColumn: number
}

export type ColumnWidth = { readonly width?: number; readonly isPinned?: boolean }

export function layOutColumns(columns: readonly ColumnWidth[], arePinned: boolean): GridLayout {
  const widths = columns.map(widthOf)
  const lefts: number[] = []
  let width = ROW_NUMBER_WIDTH
  for (const columnWidth of widths) {
    lefts.push(width)
    width += columnWidth
  }
  const pinnedCount = arePinned ? pinnedColumns(columns).length : 0
  return { lefts, widths, width, pinnedCount, pinnedWidth: lefts[pinnedCount] ?? width }
}

/** Columns are pinned only while they leave half of the width to the others. */
export const canPinColumns = (columns: readonly ColumnWidth[], viewWidth: number): boolean =>
  pinnedColumns(columns).reduce((width, column) => width + widthOf(column), ROW_NUMBER_WIDTH) <= viewWidth / 2

function pinnedColumns(columns: readonly ColumnWidth[]): readonly ColumnWidth[] {
  const firstScrolled = columns.findIndex(({ isPinned = false }) => !isPinned)
  return firstScrolled === -1 ? columns : columns.slice(0, firstScrolled)
}

const widthOf = ({ width = DEFAULT_COLUMN_WIDTH }: ColumnWidth): number => clampWidth(width)

export const clampWidth = (width: number): number => clamp(Math.round(width), MIN_COLUMN_WIDTH, MAX_COLUMN_WIDTH)

export function drawnWindow(layout: GridLayout, view: GridView, rowCount: number): DrawnWindow {
  const topRow = Math.floor(view.top / ROW_HEIGHT)
  const bottomRow = Math.ceil((view.top + view.height - HEADER_HEIGHT) / ROW_HEIGHT)
  const { lefts, widths, pinnedCount, pinnedWidth } = layout
  let firstColumn = pinnedCount
  while (firstColumn < lefts.length && rightOf(layout, firstColumn) <= view.left + pinnedWidth) firstColumn += 1
  let endColumn = firstColumn
  while (endColumn < widths.length && (lefts[endColumn] ?? 0) < view.left + view.width) endColumn += 1
  return {
    firstRow: clamp(stepDown(topRow - ROWS_AHEAD), 0, rowCount),
    endRow: clamp(stepDown(bottomRow + ROWS_AHEAD) + ROW_STEP, 0, rowCount),
    firstColumn: Math.max(pinnedCount, firstColumn - 1),
    endColumn: Math.min(widths.length, endColumn + 1),
  }
}

export const isSameWindow = (a: DrawnWindow, b: DrawnWindow): boolean =>
  a.firstRow === b.firstRow && a.endRow === b.endRow && a.firstColumn === b.firstColumn && a.endColumn === b.endColumn

/** What lies under a point of the scroll box; nothing behind the last row or column, or on the titles of columns. */
export function hitAt(
  layout: GridLayout,
  view: GridView,
  rowCount: number,
  point: { readonly x: number; readonly y: number },
): GridHit | undefined {
  const isNumber = point.x < ROW_NUMBER_WIDTH
  if (point.y < HEADER_HEIGHT) return isNumber ? { kind: 'corner' } : undefined
  const row = rowAt(view, point.y)
  if (row >= rowCount) return undefined
  if (isNumber) return { kind: 'rowNumber', row }
  const x = contentX(layout, view, point.x)
  return x >= layout.width ? undefined : { kind: 'cell', cell: { row, col: columnAt(layout, x) } }
}

/** The cell under a point, or the one that is nearest to it. A cell begins at its left and upper border. */
export function nearestCell(
  layout: GridLayout,
  view: GridView,
  rowCount: number,
  { x, y }: { readonly x: number; readonly y: number },
): CellCoord {
  const col = columnAt(layout, contentX(layout, view, clamp(x, 0, view.width)))
  return { row: clamp(rowAt(view, clamp(y, HEADER_HEIGHT, view.height)), 0, Math.max(0, rowCount - 1)), col }
}

const rowAt = (view: GridView, y: number): number => Math.floor((y - HEADER_HEIGHT + view.top) / ROW_HEIGHT)

const contentX = ({ pinnedWidth }: GridLayout, view: GridView, x: number): number =>
  x < pinnedWidth ? x : x + view.left

function columnAt({ lefts }: GridLayout, x: number): number {
  const next = lefts.findIndex((left) => left > x)
  return Math.max(0, (next === -1 ? lefts.length : next) - 1)
}

/** How far to scroll so that the cell stands in sight; the first scrolled column brings the left edge with it. */
export function scrollToShow(
  layout: GridLayout,
  view: GridView,
  { row, col }: CellCoord,
): Pick<GridView, 'left' | 'top'> {
  const rowTop = row * ROW_HEIGHT
  const roomForRows = view.height - HEADER_HEIGHT
  const top = clamp(view.top, rowTop + ROW_HEIGHT - roomForRows, rowTop)
  if (col < layout.pinnedCount) return { left: view.left, top }
  const before = (layout.lefts[col] ?? 0) - layout.pinnedWidth
  const left = clamp(view.left, rightOf(layout, col) - view.width, before)
  return { left: Math.max(0, left), top: Math.max(0, top) }
}

/** How many rows stand in sight as a whole, at least one. */
export const pageSize = (view: GridView): number => Math.max(1, Math.floor((view.height - HEADER_HEIGHT) / ROW_HEIGHT))

export type FramePiece = {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** A range over pinned and scrolled columns has its frame in two pieces, which move apart when the grid is scrolled. */
export function framePieces(
  layout: GridLayout,
  { startRow, endRow, startColumn, endColumn }: CellRange,
): { readonly pinned?: FramePiece; readonly scrolled?: FramePiece } {
  const { pinnedCount } = layout
  const pieceOf = (first: number, last: number): FramePiece => {
    const left = layout.lefts[first] ?? 0
    return {
      left,
      top: HEADER_HEIGHT + startRow * ROW_HEIGHT,
      width: rightOf(layout, last) - left,
      height: (endRow - startRow + 1) * ROW_HEIGHT,
    }
  }
  return {
    ...(startColumn < pinnedCount && { pinned: pieceOf(startColumn, Math.min(endColumn, pinnedCount - 1)) }),
    ...(endColumn >= pinnedCount && { scrolled: pieceOf(Math.max(startColumn, pinnedCount), endColumn) }),
  }
}

const rightOf = ({ lefts, widths }: GridLayout, column: number): number => (lefts[column] ?? 0) + (widths[column] ?? 0)

const stepDown = (row: number): number => Math.floor(row / ROW_STEP) * ROW_STEP

/** Where the bounds cross, the upper one wins: of a cell that is wider than the grid the beginning is shown. */
const clamp = (value: number, lowest: number, highest: number): number => Math.min(highest, Math.max(value, lowest))
