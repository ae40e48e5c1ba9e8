/*
 * Turns the id changes of a paste into one write and a list of errors. Renames that cannot be
 * read, or that name a row twice, are set aside first; the others are tried together, and refused
 * ones are dropped until the rest is admitted. The errors of both stages come back beside the
 * write, so a paste can succeed in part.
 */
import type { GridRename, InstanceDefinitionScope } from '#core/editing/grid/grid-payload.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { type AdmittedWrite, admitRowWrite } from './admit-row-write.ts'
import { admitLargestRowWrite } from './largest-admissible.ts'
import { readRename } from './rename-admission.ts'

type PastedRenames = {
  /** Absent when no row got a new id. */
  readonly write?: AdmittedWrite
  readonly errors: readonly { readonly rowKey: AuthoredValueRowKey; readonly error: ApplicationError }[]
}

/** As many of the renames as can be made. Two rows may change places. */
export function processPasteRenames(
  definition: InstanceDefinitionScope,
  ops: readonly GridRename[],
): Result<PastedRenames, ApplicationError> {
  const { project, packageId } = definition
  const byRow = Map.groupBy(ops, ({ target }) => target.rowKey)
  const errors: { readonly rowKey: AuthoredValueRowKey; readonly error: ApplicationError }[] = []
  const moves: RowMove[] = []
  for (const op of ops) {
    const { rowKey, id: rowId } = op.target
    // All renames of such a row are refused, not just the later ones: neither of two new ids has
    // precedence.
    const isTwice = (byRow.get(rowKey)?.length ?? 0) > 1
    const move = isTwice
      ? Result.failure(refusedRow({ kind: 'pasteRenameRowAssignedTwice', rowId }))
      : readRename(definition, op)
    // A rename to the id that the row has already is neither a move nor an error.
    if (move.kind === 'failure') errors.push({ rowKey, error: move.error })
    else if (move.value.newId !== move.value.oldId) moves.push(move.value)
  }
  const written = admitLargestRowWrite(moves, (renames) => {
    // One entry for each rename, in the same order: a refusal names its item by index, and the
    // index is looked up in `renames`.
    const entries = renames.map(({ type, newId, rowKey }) => ({ type, rowId: newId, changes: 'row', rowKey }) as const)
    return admitRowWrite({ packageId, before: project, edited: project, entries, renames })
  })
  return Result.map(written, ({ write, refused }) => ({
    ...(write && { write }),
    errors: [...errors, ...refused.map(({ item: { rowKey }, error }) => ({ rowKey, error }))],
  }))
}
