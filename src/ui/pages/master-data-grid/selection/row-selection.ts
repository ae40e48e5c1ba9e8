import type { RenamedRow } from '#core/editing/grid/grid-payload.ts'
import { RowKey } from '#core/rows/identity/row-key.ts'

/** Rows that are selected as a whole, and the row from which Shift extends. */
export type SelectedRows = { readonly keys: ReadonlySet<RowKey>; readonly anchor: number | null }

export const NO_ROW_SELECTION: SelectedRows = { keys: new Set(), anchor: null }

type Press = { readonly shiftKey: boolean; readonly ctrlKey: boolean; readonly metaKey: boolean }
type SelectableRow = { readonly rowKey: RowKey }

export const isToggling = ({ ctrlKey, metaKey }: Press): boolean => ctrlKey || metaKey

/** What a press on a row number selects: that row, all from the anchor on, or one more or less. */
export function rowsAfterPress(
  selection: SelectedRows,
  rows: readonly SelectableRow[],
  row: number,
  press: Press,
): SelectedRows {
  if (press.shiftKey && selection.anchor !== null) return rowsBetween(rows, selection.anchor, row)
  const key = rows[row]?.rowKey
  if (key === undefined) return selection
  if (!isToggling(press)) return { keys: new Set([key]), anchor: row }
  const keys = new Set(selection.keys)
  if (!keys.delete(key)) keys.add(key)
  return { keys, anchor: row }
}

/** The anchor may be the lower end. */
export const rowsBetween = (rows: readonly SelectableRow[], anchor: number, row: number): SelectedRows => ({
  keys: new Set(rows.slice(Math.min(anchor, row), Math.max(anchor, row) + 1).map(({ rowKey }) => rowKey)),
  anchor,
})

/** The same rows under their new ids. */
export function followRenamedRows(selection: SelectedRows, renamed: readonly RenamedRow[]): SelectedRows {
  const newKeys = new Map(renamed.map(({ from, to }) => [RowKey.encode(from), RowKey.encode(to)]))
  if (!Array.from(selection.keys).some((key) => newKeys.has(key))) return selection
  return { ...selection, keys: new Set(Array.from(selection.keys, (key) => newKeys.get(key) ?? key)) }
}

/** Without the rows that are gone. */
export function presentRows(selection: SelectedRows, rows: readonly SelectableRow[]): SelectedRows {
  if (selection.keys.size === 0) return selection
  const present = new Set(rows.map(({ rowKey }) => rowKey))
  const keys = new Set(Array.from(selection.keys).filter((key) => present.has(key)))
  return keys.size === selection.keys.size ? selection : { ...selection, keys }
}
