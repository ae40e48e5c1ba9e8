import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import {
  type GridCellRefusal,
  type GridColumn,
  GridInstanceId,
  GridRowOperationTarget,
  type RowIdLock,
  type SetValueChange,
} from '#core/editing/grid/grid-payload.ts'
import { cellLockOf, isInapplicable } from '#core/editing/grid/planning/cell-lock.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { cellValueOf } from './cell-text.ts'
import { type GridClipboardSelection, selectedRows } from './clipboard-selection.ts'
import type { PlannedCells } from './plan-paste.ts'

/** Takes the values of cells away. Each change names what the cell held, so that nothing newer is lost. */
export function planGridClearCellChanges({
  rows,
  columns,
  selection,
  rowIdLock,
}: {
  readonly rows: readonly ViewerRow[]
  readonly columns: readonly GridColumn[]
  readonly selection: GridClipboardSelection
  readonly rowIdLock: RowIdLock
}): PlannedCells {
  const changes: SetValueChange[] = []
  const refusals: GridCellRefusal[] = []
  const { startColumn, endColumn } = selection.range
  const cleared = columns.slice(startColumn, endColumn + 1)
  for (const row of selectedRows(rows, selection)) {
    for (const column of cleared) {
      const value = cellValueOf(row, column)
      if (isInapplicable(column, row) || isEmptyCell(value)) continue
      const refusal = column.key === RESERVED_ID ? gridRowIdClearRefusal(row, rowIdLock) : clearRefusal(column, row)
      if (refusal !== undefined) {
        refusals.push(refusal)
        continue
      }
      changes.push({
        type: 'SET_VALUE',
        target: GridRowOperationTarget.of(row),
        instanceId: GridInstanceId.fromInstanceId(row.id),
        propertyId: column.key,
        newValue: null,
        ...(value !== undefined && { expectedValue: value }),
      })
    }
  }
  return { changes, refusals }
}

const isEmptyCell = (value: StaticValue | undefined): boolean =>
  value === undefined || value === null || (isStaticList(value) && value.length === 0)

function clearRefusal(column: GridColumn, row: ViewerRow): GridCellRefusal | undefined {
  const lock = cellLockOf(column, row)
  if (lock !== undefined) return { kind: 'columnReadOnlyNotClearable', column: column.name, lock }
  const { propertyType } = column
  if (propertyType.kind !== 'list') return undefined
  return { kind: PropertyType.isInlineElementList(propertyType) ? 'inlineListNotClearable' : 'listNotClearable' }
}

/** Why a row cannot be without its id. */
function gridRowIdClearRefusal({ id, origin }: ViewerRow, { fixedId }: RowIdLock): GridCellRefusal {
  if (origin !== 'local') return { kind: 'columnReadOnlyNotClearable', column: 'ID', lock: 'foreignId' }
  if (fixedId === undefined) return { kind: 'idNotClearable' }
  return { kind: id === fixedId ? 'idNotClearableSingleEntry' : 'idNotClearableSingleEntryDrift', fixedId }
}
