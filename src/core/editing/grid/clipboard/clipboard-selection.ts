import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { Language } from '#core/messages/language.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { cellValueOf, gridCellText } from './cell-text.ts'
import { serializeToHtmlTable, type TableCell } from './html-table.ts'
import { serializeToTSV } from './tsv.ts'

/** Positions in displayed rows and columns, with both ends. */
type CellRange = {
  readonly startRow: number
  readonly endRow: number
  readonly startColumn: number
  readonly endColumn: number
}

/** Cells that are copied, cleared or pasted over. */
export type GridClipboardSelection = {
  readonly range: CellRange
  /** Of the rows in the range, only these count. */
  readonly selectedRowKeys?: ReadonlySet<RowKey>
  /** Their positions. */
  readonly targetRowIndices?: readonly number[]
}

/** Selected rows stand for all their cells; else the range counts. Null when there is nothing. */
export function resolveGridClipboardSelection(
  rows: readonly Pick<ViewerRow, 'rowKey'>[],
  columnCount: number,
  range: CellRange | null,
  selectedRowKeys: ReadonlySet<RowKey>,
): GridClipboardSelection | null {
  if (selectedRowKeys.size === 0) return range && { range }
  const targetRowIndices = rows.flatMap(({ rowKey }, index) => (selectedRowKeys.has(rowKey) ? [index] : []))
  const [startRow] = targetRowIndices
  const endRow = targetRowIndices.at(-1)
  if (startRow === undefined || endRow === undefined || columnCount === 0) return null
  return { range: { startRow, endRow, startColumn: 0, endColumn: columnCount - 1 }, selectedRowKeys, targetRowIndices }
}

export const selectedRows = <Row extends Pick<ViewerRow, 'rowKey'>>(
  rows: readonly Row[],
  { range, selectedRowKeys }: GridClipboardSelection,
): readonly Row[] =>
  rows.slice(range.startRow, range.endRow + 1).filter(({ rowKey }) => selectedRowKeys?.has(rowKey) ?? true)

/** Of longer numbers, spreadsheets show and give back fewer digits. */
const MOST_NUMBER_LENGTH = 11

/** The cells as text and once more as an HTML table, in which ids stay texts. */
export function serializeGridClipboardSelection(
  rows: readonly ViewerRow[],
  columns: readonly GridColumn[],
  selection: GridClipboardSelection,
  language: Language,
): { readonly text: string; readonly html: string } {
  const { startColumn, endColumn } = selection.range
  const shown = columns.slice(startColumn, endColumn + 1)
  const lines = selectedRows(rows, selection).map((row) =>
    shown.map((column): TableCell => {
      const { propertyType } = column
      const text = gridCellText({ propertyType, present: cellValueOf(row, column), language })
      return { text, isText: !PropertyType.isNumericPrimitive(propertyType) || text.length > MOST_NUMBER_LENGTH }
    }),
  )
  return { text: serializeToTSV(lines.map((line) => line.map(({ text }) => text))), html: serializeToHtmlTable(lines) }
}

/** A block that fits several times into the selected cells is pasted over all of them. */
export function repeatedOver(
  cells: readonly (readonly string[])[],
  { range, targetRowIndices }: GridClipboardSelection,
): readonly (readonly string[])[] {
  const width = Math.max(0, ...cells.map(({ length }) => length))
  const selectedHeight = targetRowIndices?.length ?? range.endRow - range.startRow + 1
  const selectedWidth = range.endColumn - range.startColumn + 1
  const [down, right] = [selectedHeight / cells.length, selectedWidth / width]
  if (!Number.isInteger(down) || !Number.isInteger(right)) return cells
  const lines = cells.map((line) => Array.from({ length: right }, () => line).flat())
  return Array.from({ length: down }, () => lines).flat()
}
