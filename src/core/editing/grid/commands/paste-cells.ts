/*
 * A paste runs as up to three steps, each on the project that the one before it left. Refusals are
 * collected on the way and do not stop later steps, except that a failure of the renaming as a
 * whole ends the paste at once. The paste fails only if no step did anything.
 */
import { processPasteRenames } from '#core/editing/grid/admission/paste-renames.ts'
import { joinMoves, NO_MOVES } from '#core/editing/grid/admission/row-moves.ts'
import type { GridCommandDiagnostic, GridCommandPayload, GridCommandScope } from '#core/editing/grid/grid-payload.ts'
import { applyValueBatch } from '#core/editing/grid/values/value-batch.ts'
import { Result } from '#core/values/result.ts'
import { advanceGridCommandScope } from './grid-scope.ts'
import { addRows, allRefused, appliedGridStep, type GridStepResult } from './row-commands.ts'

type Paste = Extract<GridCommandPayload, { readonly type: 'PASTE_CELLS' }>

/** Renames first, then values, then the rows for which the table had no place. Each step does what it can. */
export function executePasteCellsCommand(
  scope: GridCommandScope,
  { renames, changes, newRows }: Paste,
): GridStepResult {
  const renamed = processPasteRenames(scope.definition, renames)
  if (renamed.kind === 'failure') return renamed
  const { write, errors } = renamed.value
  const diagnostics: GridCommandDiagnostic[] = errors.map((error) => ({ kind: 'row', ...error }))
  let present = write === undefined ? scope : advanceGridCommandScope(scope, write.project)
  let moves = write?.moves ?? NO_MOVES
  // Three renames with one error count as done, two with two errors do not, and neither does a
  // paste without renames.
  let isAnythingDone = renames.length > errors.length
  if (changes.length > 0) {
    const batch = applyValueBatch(present, changes)
    diagnostics.push(...batch.diagnostics)
    // Moves of both steps are joined, since the change is recorded once for the whole paste.
    moves = joinMoves(moves, batch.moves)
    isAnythingDone ||= batch.accepted
    present = advanceGridCommandScope(present, batch.project)
  }
  const added = newRows && addRows(present, newRows)
  if (added?.kind === 'failure') {
    const { error } = added
    // The rest of the table stands, and each row says why it is missing.
    if (error.kind === 'allRefused') diagnostics.push(...error.diagnostics)
    else if (error.kind !== 'missingTypeId') {
      // This error belongs to no single row, so it is repeated for each new row.
      diagnostics.push(...(newRows?.rows ?? []).map(({ rowKey }) => ({ kind: 'row', rowKey, error }) as const))
    }
  }
  // The added rows were written on top of the earlier steps, so this project holds those too.
  if (added?.kind === 'success') {
    const { project, created, diagnostics: refused } = added.value
    return Result.success(appliedGridStep({ project, created, moves, diagnostics: [...diagnostics, ...refused] }))
  }
  if (!isAnythingDone) {
    // The flag is true when the paste asked for exactly one thing, such as one rename and nothing
    // else.
    return Result.failure(allRefused(diagnostics, renames.length + changes.length + (newRows?.rows.length ?? 0) === 1))
  }
  return Result.success(appliedGridStep({ project: present.definition.project, moves, diagnostics }))
}
