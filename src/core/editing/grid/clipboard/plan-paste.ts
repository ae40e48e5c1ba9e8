import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import {
  DrawnRowKey,
  type GridCellRefusal,
  type GridColumn,
  type GridCommandDiagnostic,
  type GridCommandPayload,
  GridInstanceId,
  type GridRename,
  GridRowOperationTarget,
  type KeptCell,
  type SetValueChange,
} from '#core/editing/grid/grid-payload.ts'
import { cellLockOf } from '#core/editing/grid/planning/cell-lock.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import { typedInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import { type PlannedRow, planNewRows, type RowAbove, withOwnIds } from '#core/editing/grid/planning/new-rows.ts'
import type { Language } from '#core/messages/language.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { PropertyIdCondition } from '#core/values/conditions/property-id-condition.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeInstanceId, PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import { cellValueOf, gridCellValuesEqual, parseGridCellValue } from './cell-text.ts'
import { isBelowRows, type PastedTable, placePastedLines } from './paste-places.ts'
import { pastedReferenceReader } from './pasted-references.ts'

/** What a paste or a deletion of cells would change, and why it leaves others as they are. */
export type PlannedCells = {
  readonly changes: readonly SetValueChange[]
  readonly refusals: readonly GridCellRefusal[]
}

type PlannedPaste = Pick<PlannedCells, 'refusals'> & {
  /** Those that the table would have changed. */
  readonly keptCells: readonly KeptCell[]
  /** Absent when nothing changes. */
  readonly payload?: Extract<GridCommandPayload, { readonly type: 'PASTE_CELLS' }>
  /** Lines that went to rows elsewhere, by their names. */
  readonly movedCount: number
  /** Those of these rows that change. */
  readonly changedElsewhere: readonly DomainTypeInstanceId[]
}

/** Everything that a pasted table does, in one command. */
export function planGridPaste(context: ResolvedGridContext, table: PastedTable): PlannedPaste {
  const { places, movedTo } = placePastedLines(table)
  const targetRowIndices = places.map((place) => (place.kind === 'row' ? place.index : undefined))
  const { changes: read, refusals, keptCells } = planGridPasteChanges({ ...table, targetRowIndices })
  const meant = pastedReferenceReader(context, table.columns, table.language)
  const changes = read.map((change) => {
    const newValue = meant(change.propertyId, change.newValue)
    return newValue === change.newValue ? change : { ...change, newValue }
  })
  const added = newRowsOf(table, places, meant)
  const [first, ...others] = isBelowRows(table) ? withOwnIds(context, added.rows) : added.rows
  const newRows = first && planNewRows(context, [first, ...others])
  const counting = filterGridChangesByCondition({ changes, columns: table.columns, rows: table.rows })
  const payload = planGridPasteCommand(counting)
  const uncounted = uncountedCells(changes, counting, table.columns)
  const isEmpty = payload.renames.length + payload.changes.length === 0 && newRows === undefined
  const changedRows = new Set(payload.changes.map(({ target }) => target.rowKey))
  const movedRows = movedTo.flatMap((index) => table.rows[index] ?? [])
  const refusedLines = places.flatMap((place) => (place.kind === 'refused' ? [place.refusal] : []))
  return {
    refusals: [
      ...(table.leftOut ?? []),
      ...cellsOutside(table),
      ...refusedLines,
      ...refusals,
      ...uncounted.refusals,
      ...added.refusals,
    ],
    keptCells: [
      ...keptCells,
      ...uncounted.keptCells,
      ...(newRows?.rows ?? []).flatMap(({ rowKey }, index) =>
        (added.kept[index] ?? []).map((propertyId) => ({ rowKey: DrawnRowKey.authored(rowKey), propertyId })),
      ),
    ],
    movedCount: movedTo.length,
    changedElsewhere: movedRows.filter(({ rowKey }) => changedRows.has(rowKey)).map(({ id }) => id),
    ...(!isEmpty && { payload: { ...payload, ...(newRows && { newRows }) } }),
  }
}

/** Texts to the right of the last column. */
const cellsOutside = ({ cells, columns, startCol }: PastedTable): readonly GridCellRefusal[] =>
  cells.flatMap((line) =>
    line.slice(columns.length - startCol).flatMap((text) => (text.trim() === '' ? [] : { kind: 'columnOutsideTable' })),
  )

/** Values that do not come because they would not count in their row. */
function uncountedCells(
  changes: readonly SetValueChange[],
  counting: readonly SetValueChange[],
  columns: readonly GridColumn[],
): Pick<PlannedPaste, 'refusals' | 'keptCells'> {
  if (counting.length === changes.length) return { refusals: [], keptCells: [] }
  const written = new Set(counting)
  const byKey = new Map<string, GridColumn>(columns.map((column) => [column.key, column]))
  const uncounted = changes.flatMap((change) => {
    const { propertyId, newValue, target } = change
    const column = written.has(change) ? undefined : byKey.get(propertyId)
    return column === undefined || PropertyValue.isUnsetStoredCell(column.propertyType, newValue)
      ? []
      : [{ column, rowKey: DrawnRowKey.of(target.sourceTarget) }]
  })
  return {
    refusals: uncounted.map(({ column }) => ({ kind: 'columnReadOnly', column: column.name, lock: 'conditionNotMet' })),
    keptCells: uncounted.map(({ column, rowKey }) => ({ rowKey, propertyId: column.key })),
  }
}

/** The same for what the command has refused. Rows that did not come have no cells. */
export function keptCellsOf(
  { changes, renames, newRows }: Extract<GridCommandPayload, { readonly type: 'PASTE_CELLS' }>,
  { keptCells }: Pick<PlannedPaste, 'keptCells'>,
  diagnostics: readonly GridCommandDiagnostic[],
): readonly KeptCell[] {
  const refusedRows = new Set(diagnostics.flatMap((each) => (each.kind === 'row' ? [each.rowKey] : [])))
  const absent = new Set(
    newRows?.rows.flatMap(({ rowKey }) => (refusedRows.has(rowKey) ? [DrawnRowKey.authored(rowKey)] : [])),
  )
  return [
    ...keptCells.filter(({ rowKey }) => !absent.has(rowKey)),
    ...renames.flatMap(({ target: { rowKey } }) =>
      refusedRows.has(rowKey) ? [{ rowKey: DrawnRowKey.authored(rowKey), propertyId: RESERVED_ID }] : [],
    ),
    ...diagnostics.flatMap((each) =>
      each.kind === 'row'
        ? []
        : each.originalIndices.flatMap((index): readonly KeptCell[] => {
            const change = changes[index]
            if (change === undefined) return []
            const { target, propertyId } = change
            return [{ rowKey: DrawnRowKey.of(target.sourceTarget), propertyId: PropertyId.trusted(propertyId) }]
          }),
    ),
  ]
}

type PastedLines = Pick<PastedTable, 'cells' | 'startCol' | 'rows' | 'columns' | 'language'> & {
  /** By line; lines without one are passed over. */
  readonly targetRowIndices: readonly (number | undefined)[]
}

/** The cells of rows that are there already. */
function planGridPasteChanges({ cells, targetRowIndices, rows, ...table }: PastedLines): PastedCells {
  const changes: SetValueChange[] = []
  const refusals: GridCellRefusal[] = []
  const keptCells: KeptCell[] = []
  for (const [position, line] of cells.entries()) {
    const index = targetRowIndices[position]
    const row = index === undefined ? undefined : rows[index]
    if (row === undefined) continue
    const planned = planGridPasteRow(row, line, table)
    changes.push(...planned.changes)
    refusals.push(...planned.refusals)
    keptCells.push(...planned.keptCells)
  }
  return { changes, refusals, keptCells }
}

type PastedCells = PlannedCells & Pick<PlannedPaste, 'keptCells'>

function planGridPasteRow(
  row: ViewerRow,
  line: readonly string[],
  { startCol, columns, language }: Pick<PastedTable, 'startCol' | 'columns' | 'language'>,
): PastedCells {
  const changes: SetValueChange[] = []
  const refusals: GridCellRefusal[] = []
  const keptCells: KeptCell[] = []
  for (const [position, text] of line.entries()) {
    const column = columns[startCol + position]
    if (column === undefined) break
    const planned = planGridCell(row, column, text, language)
    if (planned.kind === 'failure') {
      refusals.push(planned.error)
      keptCells.push({ rowKey: DrawnRowKey.of(row.sourceTarget), propertyId: column.key })
    } else if (planned.value !== undefined) changes.push(planned.value)
  }
  return { changes, refusals, keptCells }
}

/** What a text changes in a cell, typed or pasted; nothing when the cell holds that already. */
export function planGridCell(
  row: ViewerRow,
  column: GridColumn,
  text: string,
  language: Language,
): Result<SetValueChange | undefined, GridCellRefusal> {
  const { propertyType, key, name } = column
  const present = cellValueOf(row, column)
  const value = key === RESERVED_ID && text !== present ? typedInstanceId(text) : text
  const parsed = parseGridCellValue({ value, propertyType, present, language })
  if (parsed.kind === 'success' && gridCellValuesEqual(parsed.value, present)) return Result.success(undefined)
  const lock = cellLockOf(column, row)
  // A condition may be met by another cell of the same table, and is asked for all of them at once.
  if (lock !== undefined && lock !== 'conditionNotMet') {
    return Result.failure({ kind: 'columnReadOnly', column: name, lock })
  }
  return Result.map(parsed, (newValue) => ({
    type: 'SET_VALUE',
    target: GridRowOperationTarget.of(row),
    instanceId: GridInstanceId.fromInstanceId(row.id),
    propertyId: key,
    newValue,
  }))
}

/** Without the changes of values that would not count in their row, once all its changes are made. */
function filterGridChangesByCondition({
  changes,
  columns,
  rows,
}: Pick<PlannedCells, 'changes'> & Pick<PastedTable, 'columns' | 'rows'>): readonly SetValueChange[] {
  const conditions = new Map<string, PropertyIdCondition>(
    columns.flatMap(({ key, condition }) => (condition === undefined ? [] : [[key, condition] as const])),
  )
  if (!changes.some(({ propertyId }) => conditions.has(propertyId))) return changes
  const rowsByKey = new Map(rows.map((row) => [row.rowKey, row]))
  const changesOfRow = Map.groupBy(changes, ({ target }) => target.rowKey)
  const valuesAfter = new Map<RowKey, ReadonlyMap<string, StaticValue>>()
  return changes.filter(({ target: { rowKey }, propertyId }) => {
    const condition = conditions.get(propertyId)
    const row = rowsByKey.get(rowKey)
    if (condition === undefined || row === undefined) return true
    const written = changesOfRow.get(rowKey)?.map((change) => [change.propertyId, change.newValue] as const) ?? []
    const values = valuesAfter.get(rowKey) ?? new Map<string, StaticValue>([...row.values, ...written])
    valuesAfter.set(rowKey, values)
    return PropertyIdCondition.evaluate(condition, values) !== 'notMet'
  })
}

/** New ids of own rows come first, and are followed by all references. */
function planGridPasteCommand(
  changes: readonly SetValueChange[],
): Extract<GridCommandPayload, { readonly type: 'PASTE_CELLS' }> {
  const renames: GridRename[] = []
  const values: SetValueChange[] = []
  for (const change of changes) {
    const { propertyId, newValue, target, instanceId: oldInstanceId } = change
    const { sourceTarget } = target
    if (propertyId === RESERVED_ID && typeof newValue === 'string' && sourceTarget.kind === 'authored') {
      renames.push({ oldInstanceId, newInstanceId: GridInstanceId.trusted(newValue), target: sourceTarget })
    } else values.push(change)
  }
  return { type: 'PASTE_CELLS', renames, changes: values }
}

/** Lines for which there is no row, each below the line before. */
function newRowsOf(
  table: PastedTable,
  places: ReturnType<typeof placePastedLines>['places'],
  meant: ReturnType<typeof pastedReferenceReader>,
): Pick<PlannedCells, 'refusals'> & {
  readonly rows: readonly PlannedRow[]
  /** By row, the cells that stay empty although the table has a text for them. */
  readonly kept: readonly (readonly PropertyId[])[]
} {
  const { cells, rows, startRow, displayedCount } = table
  const refusals: GridCellRefusal[] = []
  const planned: PlannedRow[] = []
  const kept: (readonly PropertyId[])[] = []
  let above: RowAbove | undefined = rows[Math.min(startRow, displayedCount) - 1]
  for (const [position, place] of places.entries()) {
    if (place.kind === 'row') above = rows[place.index]
    if (place.kind !== 'new') continue
    const { id, values, refused } = valuesOfLine(table, cells[position] ?? [])
    refusals.push(...refused.values())
    kept.push([...refused.keys()])
    planned.push({ values: new Map(Array.from(values, ([key, value]) => [key, meant(key, value)])), id, above })
    // The next new row follows this one.
    above = undefined
  }
  return { rows: planned, refusals, kept }
}

function valuesOfLine({ startCol, columns, language }: PastedTable, line: readonly string[]) {
  const refused = new Map<PropertyId, GridCellRefusal>()
  const values = new Map<PropertyId, StaticValue>()
  let id: DomainTypeInstanceId | undefined
  for (const [position, text] of line.entries()) {
    const column = columns[startCol + position]
    if (column === undefined) break
    const { key, name, propertyType, lock } = column
    // An id that follows from the key is told by the values of the key.
    if (text.trim() === '' || lock === 'computedId') continue
    const parsed: ReturnType<typeof parseGridCellValue> =
      lock === undefined
        ? parseGridCellValue({ value: text, propertyType, language })
        : Result.failure({ kind: 'columnReadOnly', column: name, lock })
    if (parsed.kind === 'failure') refused.set(key, parsed.error)
    else if (key === RESERVED_ID) id = DomainTypeInstanceId.trusted(typedInstanceId(text))
    else if (parsed.value !== null) values.set(key, parsed.value)
  }
  return { id, values, refused }
}
