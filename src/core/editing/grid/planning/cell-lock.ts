import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { CellLock, GridColumn } from '#core/editing/grid/grid-payload.ts'
import { PropertyIdCondition } from '#core/values/conditions/property-id-condition.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'

const conditionOutcome = PropertyIdCondition.createEvaluator(({ values }: Pick<ViewerRow, 'values'>) => values)

/** The row does not meet the condition of the property, so that the value does not count. */
export const isInapplicable = ({ condition }: GridColumn, row: Pick<ViewerRow, 'values'>): boolean =>
  condition !== undefined && conditionOutcome(row, condition) === 'notMet'

/** Why nobody can write into a cell; nothing when it takes a value. */
export function cellLockOf(column: GridColumn, row: ViewerRow): CellLock | undefined {
  if (column.lock === 'packageReadOnly') return column.lock
  if (row.origin === 'suppressed') return 'hiddenRow'
  if (row.origin === 'conflict') return 'disputedRow'
  if (column.lock !== undefined) return column.lock
  if (column.key === RESERVED_ID && row.origin !== 'local') return 'foreignId'
  return isInapplicable(column, row) ? 'conditionNotMet' : undefined
}
