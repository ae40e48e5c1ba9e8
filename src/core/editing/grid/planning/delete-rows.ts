import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridCommandPayload, PlacedRow, RowPosition } from '#core/editing/grid/grid-payload.ts'
import type { OverlayRowTarget, RowKey } from '#core/rows/identity/row-key.ts'
import { DisplayError, ROW_EDIT_CODES } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'

type GridDeleteRefusal =
  | 'duplicateDeleteTarget'
  | 'staleRowSelection'
  | 'suppressedRowNotWritable'
  | 'rowConflictUnconfirmed'
  | 'deleteRequiresAuthoredRows'

type DeleteRows = Extract<GridCommandPayload, { readonly type: 'DELETE_ROWS' }>

/**
 * Own rows are deleted, those of other packages are hidden. `rows` are all rows as they are displayed: where each one
 * stood is kept, so that it comes back there.
 */
export function resolveGridDeleteSelection(
  rows: readonly ViewerRow[],
  selectedKeys: readonly RowKey[],
  mode: 'authored-only' | 'all' = 'all',
): Result<DeleteRows, GridDeleteRefusal> {
  const selected = new Set(selectedKeys)
  if (selected.size < selectedKeys.length) return Result.failure('duplicateDeleteTarget')
  const deleted: PlacedRow[] = []
  const suppress: OverlayRowTarget[] = []
  let position: RowPosition = { kind: 'head' }
  let found = 0
  for (const row of rows) {
    const { sourceTarget } = row
    if (selected.has(row.rowKey)) {
      found += 1
      if (row.origin === 'suppressed') return Result.failure('suppressedRowNotWritable')
      if (row.origin === 'conflict') return Result.failure('rowConflictUnconfirmed')
      if (row.origin === 'local') deleted.push({ target: row.sourceTarget, position })
      else suppress.push(row.overlayTarget)
    }
    position = { kind: 'after', anchor: sourceTarget }
  }
  if (found < selected.size) return Result.failure('staleRowSelection')
  if (mode === 'authored-only' && suppress.length > 0) return Result.failure('deleteRequiresAuthoredRows')
  return Result.success({ type: 'DELETE_ROWS', rows: deleted, ...(suppress.length > 0 && { suppress }) })
}

const CODES: Readonly<Record<GridDeleteRefusal, keyof typeof ROW_EDIT_CODES>> = {
  duplicateDeleteTarget: 'staleSelection',
  staleRowSelection: 'staleSelection',
  suppressedRowNotWritable: 'hiddenRow',
  rowConflictUnconfirmed: 'disputedRow',
  deleteRequiresAuthoredRows: 'foreignRow',
}

export const deleteSelectionDisplayError = (refusal: GridDeleteRefusal): DisplayError =>
  DisplayError.adapter(ROW_EDIT_CODES[CODES[refusal]], `The selected rows cannot be deleted: ${refusal}`)
