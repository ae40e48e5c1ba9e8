import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { type GridCommandPayload, GridInstanceId, GridRowOperationTarget } from '#core/editing/grid/grid-payload.ts'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'

type DisputedRow = Extract<ViewerRow, { readonly origin: 'conflict' }>

/**
 * Settles a conflict by the version that was chosen. Where packages disagree on values, these become changes of the
 * edited package. In any other conflict it writes the row itself: a change of a value does not bring back a row that
 * another package hides. A hidden version is kept by hiding the row.
 */
export function confirmRowLocally(row: DisputedRow): GridCommandPayload {
  const { id, values, sourceTarget, overlayTarget, note } = row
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
  return {
    type: 'ADD_ROWS',
    destination: { type: sourceTarget.type },
    rows: [
      {
        instanceId: GridInstanceId.fromInstanceId(id),
        rowKey: AuthoredValueRowKey.generate(),
        values: Object.fromEntries(values),
      },
    ],
  }
}
