/*
 * Turns the edit of one cell into the command that carries it out: a rename for the id of an
 * authored row, otherwise a batch with a single change.
 */
import {
  type GridCommandPayload,
  GridInstanceId,
  type GridRowOperationTarget,
} from '#core/editing/grid/grid-payload.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type DomainTypeInstanceId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'

type CellEdit = {
  readonly instanceId: DomainTypeInstanceId
  readonly propertyId: PropertyId
  readonly value: StaticValue
  readonly target: GridRowOperationTarget
}

/** A text in the column of ids renames an own row. Nothing when that is the id that the row has. */
export function buildGridSetCellValueCommand({
  instanceId,
  propertyId,
  value: newValue,
  target,
}: CellEdit): GridCommandPayload | undefined {
  const { sourceTarget } = target
  const oldInstanceId = GridInstanceId.fromInstanceId(instanceId)
  // All three conditions have to hold: a value in the id column that is no text, or a row that is
  // not authored, goes on as a plain SET_VALUE.
  if (propertyId === RESERVED_ID && typeof newValue === 'string' && sourceTarget.kind === 'authored') {
    const newInstanceId = GridInstanceId.trusted(newValue)
    // Typing "A" over the id "A" gives no command at all, so callers have to expect undefined.
    if (newInstanceId === oldInstanceId) return undefined
    return { type: 'RENAME_INSTANCE', oldInstanceId, newInstanceId, target: sourceTarget }
  }
  const change = { type: 'SET_VALUE', target, instanceId: oldInstanceId, propertyId, newValue } as const
  return { type: 'BATCH_UPDATE', changes: [change] }
}
