import type { GridCommandRequest } from '#core/editing/grid/commands/execute-grid-command.ts'
import type { GridCommandPayload } from '#core/editing/grid/grid-payload.ts'
import type { RestoreDirection } from '#core/editing/grid/undo/restore-rows.ts'
import { type EnsureCommand, ensureEditing } from '#core/editing/hosting/ensure-editing.ts'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { executeRowCommand, restoreLastRows } from '#ui/shell/workspace/row-commands.ts'
import type { EditedRowType } from '#ui/shell/workspace/row-history.ts'
import { StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'
import { activeTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { judgeRows, wereRowsJudged } from './row-findings.ts'

/** The rows that a grid edits, and the declaration under which it does so. */
export type EditedTable = {
  readonly tabId: string
  readonly edited: EditedRowType
  readonly definition: Omit<GridCommandRequest, 'payload'>
  /** Lets the package change rows of another one, together with the first edit. */
  readonly ensure: EnsureCommand | undefined
}

export const editRows = ({ edited, definition, ensure, ...table }: EditedTable, payload: GridCommandPayload) =>
  isShown(table)
    ? withFindings(edited, () => executeRowCommand(edited, { payload, ...definition }, ensure && ensureEditing(ensure)))
    : Result.failure(StoreMutationError.projectNotLoaded)

/** Takes the last edit back, or makes it again. Nothing when there is none. */
export const restoreRowsOf = ({ edited, ...table }: EditedTable, direction: RestoreDirection) =>
  isShown(table) ? withFindings(edited, () => restoreLastRows(edited, direction)) : undefined

/** Commands edit the active project. The text of a field that goes may come when that is another one. */
const isShown = ({ tabId }: Pick<EditedTable, 'tabId'>): boolean => useWorkspaceStore.getState().activeTabId === tabId

/** The findings are there when the value is drawn. What was never judged takes longer, and is left to the queue. */
function withFindings<Outcome>(edited: EditedRowType, edit: () => Outcome): Outcome {
  const wereJudged = wereRowsJudged(judged(edited))
  const outcome = edit()
  const after = judged(edited)
  if (wereJudged && after !== undefined) judgeRows(after)
  return outcome
}

function judged({ packageId, type }: EditedRowType) {
  const project: Project | null | undefined = activeTab()?._project
  const pkg = project?.getPackage(packageId)
  return project && pkg ? { project, pkg, type } : undefined
}
