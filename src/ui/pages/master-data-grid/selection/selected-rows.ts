import type { RowKey } from '#core/rows/identity/row-key.ts'

type SelectableRow = { readonly rowKey: RowKey }
type TableCell = { readonly row: number; readonly col: number }

/** Whole rows count before those in which cells are selected. */
export function selectedRowsOf<Row extends SelectableRow>(
  rows: readonly Row[],
  keys: ReadonlySet<RowKey>,
  range: { readonly startRow: number; readonly endRow: number } | null,
): readonly Row[] {
  if (keys.size > 0) return rows.filter(({ rowKey }) => keys.has(rowKey))
  return range === null ? [] : rows.slice(range.startRow, range.endRow + 1)
}

type ShownTable<Row> = {
  /** Also those that a filter hides. */
  readonly allRows: readonly Row[]
  readonly rows: readonly Row[]
  readonly columns: readonly { readonly key: string }[]
  /** The column that is selected now. */
  readonly column: number
}

type StepToPlace<Row> =
  | { readonly kind: 'reveal'; readonly row: Row }
  | { readonly kind: 'show'; readonly cell: TableCell }
  /** The row has gone meanwhile. */
  | { readonly kind: 'none' }

/** The next step to a cell that an edit or a link leads to. A row that a filter hides has to come back first. */
export function stepToPlace<Row>(
  { isRow, propertyId }: { readonly isRow: (row: Row) => boolean; readonly propertyId?: string | undefined },
  { allRows, rows, columns, column }: ShownTable<Row>,
): StepToPlace<Row> {
  const target = allRows.find(isRow)
  if (target === undefined) return { kind: 'none' }
  const row = rows.indexOf(target)
  if (row === -1) return { kind: 'reveal', row: target }
  const col = columns.findIndex(({ key }) => key === propertyId)
  return { kind: 'show', cell: { row, col: col === -1 ? column : col } }
}
