import {
  EMPTY_PROJECT_EDIT_JOURNAL,
  type ProjectEdit,
  ProjectEditJournal,
} from '#core/editing/journal/project-edit-journal.ts'
import { failuresStillMissing } from '#core/editing/packages/project-commands.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import { isDiskOperationRunning } from '#ui/shell/persistence/disk-operations.ts'
import { NO_ROW_HISTORIES, RowHistories } from './row-history.ts'
import type { ProjectState } from './tab-snapshot.ts'
import { activeTab, type TabChanges, useWorkspaceStore, withTabChanges } from './workspace-store.ts'

const NO_PROJECT: ProjectState = {
  _project: null,
  lockEntries: [],
  dependencyLoadFailures: [],
  dirtyVersion: 0,
  editJournal: EMPTY_PROJECT_EDIT_JOURNAL,
  packageIdChanges: [],
  rowHistories: NO_ROW_HISTORIES,
}

/** Reads the active tab and writes to it in one step, so that nothing can come between. */
export function writeActiveProject(update: (active: ProjectState) => TabChanges | undefined): void {
  useWorkspaceStore.setState((workspace) => {
    const changes = update(activeTab() ?? NO_PROJECT)
    return changes === undefined ? workspace : withTabChanges(workspace, workspace.activeTabId, changes)
  })
}

/** Whether no save or reload is at work on the edits of the active tab. */
function isDiskIdle(): boolean {
  const tab = activeTab()
  return tab !== undefined && !isDiskOperationRunning(tab.projectId)
}

type CommittedEdit = Pick<ProjectEdit, 'replay' | 'rename' | 'reverts' | 'resource' | 'transform' | 'rows'> & {
  readonly project: Project
  /** Of an edit that brings its own pins. */
  readonly lockEntries?: readonly ProjectLockEntry[]
}

/** The tab after an edit that gave another project. */
export function committedProjectEdit(
  { _project: before, ...tab }: ProjectState & { readonly _project: Project },
  { project, replay, rename, reverts, resource, transform, rows, lockEntries }: CommittedEdit,
): ProjectState {
  const dirtyVersion = tab.dirtyVersion + 1
  const fetchedPins = lockEntries?.filter((entry) => !tab.lockEntries.includes(entry))
  const edit = {
    dirtyVersion,
    replay,
    before,
    ...(rename && { rename }),
    ...(reverts && { reverts }),
    ...(resource && { resource }),
    ...(transform && { transform }),
    ...(rows && { rows }),
    ...(fetchedPins && { fetchedPins }),
  }
  return {
    _project: project,
    lockEntries: lockEntries ?? ProjectLock.entriesAfterEdit({ before, after: project, lockEntries: tab.lockEntries }),
    dependencyLoadFailures: failuresStillMissing(project, tab.dependencyLoadFailures),
    dirtyVersion,
    editJournal: ProjectEditJournal.append(tab.editJournal, edit, isDiskIdle()),
    packageIdChanges: rename ? [...tab.packageIdChanges, rename] : tab.packageIdChanges,
    rowHistories: rename ? RowHistories.withRenamedPackage(tab.rowHistories, rename) : tab.rowHistories,
  }
}
