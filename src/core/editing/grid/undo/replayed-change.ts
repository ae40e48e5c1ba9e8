/*
 * Records a replayed edit by comparing the package before and after it, up to two times. The first
 * comparison finds the renames; these are then worked out again on the earlier project to learn
 * which cells they carry along, and the second comparison leaves those cells out.
 */
import { fittingRowsOf, rowsToRekey } from '#core/editing/grid/admission/rekey-causes.ts'
import { NO_MOVES } from '#core/editing/grid/admission/row-moves.ts'
import type { InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'
import type { ReplayedEdit } from '#core/editing/journal/project-edit-journal.ts'
import { moveRows } from '#core/rows/composition/id-changes/renamed-instances.ts'
import { recordInstanceRowsChange } from './rows-change.ts'

/** What an edit changed that was made again over other rows; nothing when the package is gone. */
export function recordReplayedChange(
  { before: projectBefore, after: projectAfter }: Pick<ReplayedEdit, 'before' | 'after'>,
  { packageId }: Pick<InstanceRowsChange, 'packageId'>,
): InstanceRowsChange | undefined {
  const before = projectBefore.getPackage(packageId)
  const after = projectAfter.getPackage(packageId)
  if (before === undefined || after === undefined) return undefined
  const change = recordInstanceRowsChange({ before, after, moves: NO_MOVES })
  if (change.renames.length === 0) return change
  // The renames alone tell which values only follow them.
  const moves = moveRows(projectBefore, before, change.renames)
  // If the renames cannot be worked out on the earlier project, the first record stands, found
  // without knowing which values followed a new id.
  if (moves.kind === 'failure' || moves.value.kind === 'refused') return change
  const keyed = rowsToRekey({ before: projectBefore, after: projectAfter, effects: moves.value.effects })
  const fitting = fittingRowsOf(keyed, packageId)
  return recordInstanceRowsChange({ before, after, moves: { ...moves.value, fitting } })
}
