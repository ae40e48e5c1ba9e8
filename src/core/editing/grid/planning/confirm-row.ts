import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { type GridCommandPayload, GridInstanceId, GridRowOperationTarget } from '#core/editing/grid/grid-payload.ts'
import type { ResolvedGridContext } from './editing-context.ts'
import { planNewRows } from './new-rows.ts'

type DisputedRow = Extract<ViewerRow, { readonly origin: 'conflict' }>

/**
 * Settles a conflict by the version that was chosen. Where packages disagree on values, these become changes of the
 * edited package. In any other conflict it writes the row itself: a change of a value does not bring back a row that
 * another package hides. A hidden version is kept by hiding the row. `rows` stand as they are shown: the row keeps its
 * place there.
 */
export function confirmRowLocally(
  context: ResolvedGridContext,
  row: DisputedRow,
  rows: readonly ViewerRow[],
): GridCommandPayload {
  const { id, values, overlayTarget, note } = row
  if (note.suppressed && overlayTarget !== undefined) return { type: 'SUPPRESS_ROW', overlayTarget }
  const disputed = note.conflicts.flatMap((conflict) =>
    conflict.kind === 'siblingOverlay' && conflict.subject === 'property' ? [conflict.property.propertyId] : [],
  )
  if (overlayTarget !== undefined && disputed.length === note.conflicts.length) {
    const target = GridRowOperationTarget.of(row)
    const instanceId = GridInstanceId.fromInstanceId(id)
    return {
      type: 'BATCH_UPDATE',
      changes: disputed.map((propertyId) => ({
        type: 'SET_VALUE',
        target,
        instanceId,
        propertyId,
        newValue: values.get(propertyId) ?? null,
      })),
    }
  }
  // The other versions of the row go.
  const above = rows.slice(0, rows.indexOf(row)).findLast((other) => other.id !== id)
  return planNewRows(context, [{ id, values }], above)
}
