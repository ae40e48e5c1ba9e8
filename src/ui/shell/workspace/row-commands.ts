import {
  type GridCommandRequest,
  type GridCommandValue,
  gridCommand,
  type ShownGridFailure,
} from '#core/editing/grid/commands/execute-grid-command.ts'
import { type RestoreDirection, restoreRows } from '#core/editing/grid/undo/restore-rows.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { executePackageCommand } from './package-commands.ts'
import { type EditedRowType, RowHistories, RowHistory, type RowStep } from './row-history.ts'
import { activeTab } from './workspace-store.ts'
import { writeActiveProject } from './write-active-project.ts'

/**
 * Edits rows of the active project and remembers how to take that back. `preparing` makes the package depend on those
 * whose rows it changes for the first time; an undo leaves that.
 */
export function executeRowCommand(
  edited: EditedRowType,
  request: GridCommandRequest,
  preparing?: PackageCommand<unknown, ApplicationError>,
) {
  const outcome = executePackageCommand<GridCommandValue, ShownGridFailure>(edited.packageId, gridCommand(request), {
    preparing,
    rowsChange: ({ change }) => change,
  })
  if (outcome.kind === 'success' && outcome.value.change !== undefined) {
    const { change, result } = outcome.value
    const step = { change, dirtyVersion: presentVersion(), places: [...result.created, ...result.deleted] }
    writeHistory(edited, (history) => RowHistory.withEdit(history, step))
  }
  return outcome
}

/**
 * Takes back the last edit of these rows, or the last undo. Nothing when there is none. Edits made elsewhere stay, also
 * those that came later.
 */
export function restoreLastRows(edited: EditedRowType, direction: RestoreDirection) {
  const { past, future } = RowHistories.of(activeTab()?.rowHistories ?? new Map(), edited)
  const step = (direction === 'undo' ? past : future).at(-1)
  if (step === undefined) return undefined
  const versionBefore = presentVersion()
  const lastHere = Math.max(...[past.at(-1), future.at(-1)].map((last) => last?.dirtyVersion ?? 0))
  const outcome = executePackageCommand(edited.packageId, restoreRows({ change: step.change, direction }), {
    rowsChange: ({ change }) => change,
    revertedBy: ({ keptCount }) => (keptCount === 0 && canLeaveOut(step) ? step.dirtyVersion : undefined),
  })
  return Result.map(outcome, (restored) => {
    const dirtyVersion = presentVersion()
    const { places } = step
    const made = dirtyVersion === versionBefore ? undefined : { change: restored.change, dirtyVersion, places }
    const move = direction === 'undo' ? RowHistory.withUndo : RowHistory.withRedo
    writeHistory(edited, (history) => move(history, made))
    return { ...restored, places, hasLaterEdits: lastHere < versionBefore }
  })
}

const presentVersion = (): number => activeTab()?.dirtyVersion ?? 0

/** Later edits may name an id that only this one gave. */
const canLeaveOut = ({ change, dirtyVersion }: RowStep): boolean =>
  change.renames.length === 0 || dirtyVersion === presentVersion()

const writeHistory = (edited: EditedRowType, write: (history: RowHistory) => RowHistory): void =>
  writeActiveProject(({ rowHistories }) => ({
    rowHistories: RowHistories.with(rowHistories, edited, write(RowHistories.of(rowHistories, edited))),
  }))
