import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { DomainTypeReadView } from '#core/editing/domain-type/views/read-view.ts'
import { cellValueOf } from '#core/editing/grid/clipboard/cell-text.ts'
import type { DiagnosticIndex } from '#core/editing/grid/diagnostic-index.ts'
import { DrawnRowKey, type PlacedRow } from '#core/editing/grid/grid-payload.ts'
import { applyGridRowOrder } from '#core/editing/grid/planning/row-order.ts'
import type { OverlayBucket } from '#core/model/instances/instance-collections.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { compareIdentifierOrdinal, naturalOrderText } from '#core/values/collections/ordinal-order.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { RowMark } from './built-marks.ts'

/** A row as the grid draws it: the same object until its values or findings change. */
export type MasterRow = {
  readonly key: DrawnRowKey
  readonly rowKey: RowKey
  readonly id: DomainTypeInstanceId
  readonly row: ViewerRow
  readonly findings: readonly RowMark[]
  /** What the edited package changes in the row of another one. */
  readonly overrides?: InstanceValues | undefined
}

export type DisplayOrder = {
  readonly rows: readonly MasterRow[]
  /** In the order in which the package has them. */
  readonly source: readonly ViewerRow[]
  /** Where each of these is displayed. */
  readonly positions: readonly number[]
}

type DisplayedRows = {
  readonly rows: ReadonlyMap<RowKey, ViewerRow>
  readonly diagnostics: DiagnosticIndex<RowMark>
  /** What the edited package changes in the rows of others. */
  readonly changes: OverlayBucket
  readonly sort: DomainTypeReadView['sort']
  /** New rows that came with a place. */
  readonly pendingInsertions: readonly PlacedRow[]
  /** Absent when the grid opens. */
  readonly previousState?: DisplayOrder | undefined
}

/** Rows keep their places as long as the project is open; the sort of the type counts when the grid first opens. */
export function orderGridDisplayRows(displayed: DisplayedRows): DisplayOrder {
  const { previousState: before } = displayed
  const source = [...displayed.rows.values()]
  const positions =
    before === undefined
      ? sortedPlaces(source, displayed.sort)
      : hasSameRows(before.source, source) && displayed.pendingInsertions.length === 0
        ? before.positions
        : placesAfter(before, source, displayed.pendingInsertions)
  const rows: MasterRow[] = Array.from({ length: source.length })
  let isSame = before?.positions === positions
  for (const [index, row] of source.entries()) {
    const position = positions[index] ?? index
    const drawn = masterRowOf(row, displayed)
    rows[position] = drawn
    isSame &&= before?.rows[position] === drawn
  }
  return { rows: isSame && before ? before.rows : rows, source, positions }
}

const keyOf = ({ sourceTarget }: ViewerRow): DrawnRowKey => DrawnRowKey.of(sourceTarget)

const hasSameRows = (before: readonly ViewerRow[], after: readonly ViewerRow[]): boolean =>
  before.length === after.length &&
  after.every((row, index) => {
    const beside = before[index]
    return beside === row || (beside !== undefined && keyOf(beside) === keyOf(row))
  })

function placesAfter(
  before: DisplayOrder,
  rows: readonly ViewerRow[],
  pending: readonly PlacedRow[],
): readonly number[] {
  const drawnKeys = new Map(rows.map((row) => [row.rowKey, keyOf(row)]))
  const keysBefore = before.rows.map(({ key }) => key)
  const order = applyGridRowOrder(keysBefore, { pending, drawnKeys })
  const positions = new Map(order.map((key, position) => [key, position]))
  return rows.map((row, index) => positions.get(keyOf(row)) ?? index)
}

function sortedPlaces(rows: readonly ViewerRow[], sort: DomainTypeReadView['sort']): readonly number[] {
  const places: number[] = Array.from({ length: rows.length })
  for (const [position, index] of sortedRows(rows, sort).entries()) places[index] = position
  return places
}

const drawnRows = new WeakMap<ViewerRow, MasterRow>()

function masterRowOf(row: ViewerRow, { diagnostics, changes }: DisplayedRows): MasterRow {
  const { id, rowKey, sourceTarget } = row
  // What a package changes in the rows of others has no row key.
  const findings = diagnostics.row(id, sourceTarget.kind === 'authored' ? sourceTarget.rowKey : undefined)
  const before = drawnRows.get(row)
  if (before !== undefined && isSameList(before.findings, findings)) return before
  const overrides = row.origin === 'overlaid' ? changes.get(id)?.overrides : undefined
  const drawn: MasterRow = { key: keyOf(row), rowKey, id, row, findings, overrides }
  drawnRows.set(row, drawn)
  return drawn
}

const isSameList = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a === b || (a.length === b.length && a.every((item, index) => item === b[index]))

/** Their positions, by the value that the type names, then by id; numbers inside ids count as numbers, and rows without a value come last. */
function sortedRows(rows: readonly ViewerRow[], sort: DomainTypeReadView['sort']): readonly number[] {
  const direction = sort.direction === 'asc' ? 1 : -1
  const sortedBy = (row: ViewerRow, id: string): string | number | undefined => {
    if (sort.kind === 'id') return id
    const value = cellValueOf(row, { key: sort.propertyId }) ?? undefined
    return value === undefined || typeof value === 'number' ? value : naturalOrderText(textOf(value))
  }
  const entries = rows.map((row, index) => {
    const id = naturalOrderText(row.id)
    return { index, id, value: sortedBy(row, id) }
  })
  return entries
    .sort((a, b) => {
      if (a.value === undefined || b.value === undefined) {
        return Number(a.value === undefined) - Number(b.value === undefined) || compareIdentifierOrdinal(a.id, b.id)
      }
      const order =
        typeof a.value === 'number' && typeof b.value === 'number'
          ? a.value - b.value
          : compareIdentifierOrdinal(String(a.value), String(b.value))
      return order === 0 ? compareIdentifierOrdinal(a.id, b.id) : order * direction
    })
    .map(({ index }) => index)
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value))
