import type {
  GridCommandFailure,
  GridCommandResult,
  GridNotice,
  PlacedRow,
  RenamedRow,
} from '#core/editing/grid/grid-payload.ts'
import { Result } from '#core/values/result.ts'
import type { StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'

export type RowEditFailure = GridCommandFailure | StoreMutationError

/** What the grid takes over from an edit, also from one that was taken back. */
export type RowEditHooks = {
  readonly onRowKeyRename: (renamed: readonly RenamedRow[]) => void
  readonly onNotices: (notices: readonly GridNotice[]) => void
  /** Rows that came with a place, or came back to it. */
  readonly onInsertions: (placed: readonly PlacedRow[]) => void
}

/** Takes the result of a command into the grid. Its step back is kept with the project. */
export function applyGridCommandResult(
  outcome: Result<{ readonly result: GridCommandResult }, RowEditFailure>,
  { onRowKeyRename, onNotices, onInsertions }: RowEditHooks,
): Result<GridCommandResult, RowEditFailure> {
  if (outcome.kind === 'failure') return outcome
  const { result } = outcome.value
  if (result.renamedRows.length > 0) onRowKeyRename(result.renamedRows)
  if (result.notices.length > 0) onNotices(result.notices)
  if (!result.noop && result.created.length > 0) onInsertions(result.created)
  return Result.success(result)
}
