import type { CellCoord, CellRange } from '#ui/kit/grid/grid-column.ts'

/** A range of cells. It began at the anchor, which has the keyboard, and reaches to the focus. */
export type CellSelection = { readonly anchor: CellCoord; readonly focus: CellCoord }

/** Counts of rows and columns, and the rows that stand in sight at once. */
export type GridSize = {
  readonly rowCount: number
  readonly colCount: number
  readonly pageSize: number
  /** Below the last row. Single steps lead into it, and nothing else does. */
  readonly hasEmptyLine: boolean
}

export type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export const CellSelection = {
  single: (cell: CellCoord): CellSelection => ({ anchor: cell, focus: cell }),

  extendTo: ({ anchor }: CellSelection, focus: CellCoord): CellSelection => ({ anchor, focus }),

  isSingle: ({ anchor, focus }: CellSelection): boolean => isSameCell(anchor, focus),

  equals: (a: CellSelection, b: CellSelection): boolean =>
    isSameCell(a.anchor, b.anchor) && isSameCell(a.focus, b.focus),

  range: ({ anchor, focus }: CellSelection): CellRange => ({
    startRow: Math.min(anchor.row, focus.row),
    endRow: Math.max(anchor.row, focus.row),
    startColumn: Math.min(anchor.col, focus.col),
    endColumn: Math.max(anchor.col, focus.col),
  }),

  includes(selection: CellSelection, { row, col }: CellCoord): boolean {
    const { startRow, endRow, startColumn, endColumn } = CellSelection.range(selection)
    return row >= startRow && row <= endRow && col >= startColumn && col <= endColumn
  },
}

const isSameCell = (a: CellCoord, b: CellCoord): boolean => a.row === b.row && a.col === b.col

const ARROWS: Readonly<Record<string, CellCoord>> = {
  ArrowUp: { row: -1, col: 0 },
  ArrowDown: { row: 1, col: 0 },
  ArrowLeft: { row: 0, col: -1 },
  ArrowRight: { row: 0, col: 1 },
}

type Navigation = {
  readonly cell: CellCoord
  /** The anchor stays, and the selection reaches to the cell. */
  readonly extends: boolean
}

/** Where a key leads from the selection; nothing for keys that mean something else. */
export function navigationOf(
  press: KeyPress,
  selection: CellSelection,
  size: GridSize,
  onMac: boolean,
): Navigation | undefined {
  const { key, altKey, shiftKey } = press
  const isFar = onMac ? press.metaKey : press.ctrlKey
  if (altKey || (onMac ? press.ctrlKey : press.metaKey)) return undefined
  // A new way starts at the cell with the keyboard; what is extended goes on from its far end.
  const from = shiftKey ? selection.focus : selection.anchor
  const last = { row: Math.max(0, size.rowCount - 1), col: Math.max(0, size.colCount - 1) }
  const isStepDown = key === 'ArrowDown' && !isFar && !shiftKey
  const lowest = isStepDown || from.row > last.row ? lastLine(size) : last.row
  const to = (row: number, col: number): Navigation => ({
    cell: { row: between(row, lowest), col: between(col, last.col) },
    extends: shiftKey,
  })
  const arrow = ARROWS[key]
  if (arrow !== undefined) {
    const distance = isFar ? Number.MAX_SAFE_INTEGER : 1
    return to(from.row + arrow.row * distance, from.col + arrow.col * distance)
  }
  if (key === 'Home') return to(isFar ? 0 : from.row, 0)
  if (key === 'End') return to(isFar ? last.row : from.row, last.col)
  if (isFar) return undefined
  if (key === 'PageUp') return to(from.row - size.pageSize, from.col)
  if (key === 'PageDown') return to(from.row + size.pageSize, from.col)
  return undefined
}

/** The lowest one that a step reaches. */
export const lastLine = ({ rowCount, hasEmptyLine }: GridSize): number => Math.max(0, rowCount - (hasEmptyLine ? 0 : 1))

/** The next or previous cell, from the end of a row into the next one; the same cell at the end of the table. */
export function cellByTab({ row, col }: CellCoord, step: 1 | -1, size: GridSize): CellCoord {
  const { colCount } = size
  const position = row * colCount + col + step
  if (position < 0 || position >= (lastLine(size) + 1) * colCount) return { row, col }
  return { row: Math.floor(position / colCount), col: position % colCount }
}

const between = (value: number, last: number): number => Math.max(0, Math.min(value, last))
