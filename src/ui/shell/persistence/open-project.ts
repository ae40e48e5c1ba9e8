/**
 * The window asks the host for a folder and its snapshot, restores the `Project` package by package so that it draws
 * on meanwhile, and adds a tab to `workspace-store.ts`. The tab begins to watch its folder once it is there: the host
 * compares with what it has read, so that no change falls between. `navigation/window-frame.tsx` stands around every
 * page with tabs, keys and the project's line; `use-workspace-guard.ts` leads away from pages that the active project
 * cannot fill.
 */

import { ADVANCED_HOME_ROUTE } from '#core/contract/app-routes.ts'
import type { DirectoryCapability, OpenFailure, OpenOutcome } from '#core/contract/project-channels.ts'
import { SIMPLE_HOME_ROUTE, toSimpleRoute } from '#core/contract/simple-routes.ts'
import { failuresStillMissing } from '#core/editing/packages/project-commands.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { showTab } from '#ui/shell/navigation/show-tab.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'
import { UNCHANGED_FOLDER } from '#ui/shell/workspace/folder-condition.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import {
  captureActiveWorkspaceOwner,
  isActiveWorkspaceOwnerCurrent,
  type WorkspaceOwner,
} from '#ui/shell/workspace/workspace-owner.ts'
import {
  addTab,
  readOperationTabState,
  renewProjectId,
  useWorkspaceStore,
} from '#ui/shell/workspace/workspace-store.ts'
import { runProjectDiskOperation } from './disk-operations.ts'
import { projectAdapter } from './project-adapter.ts'
import { checkFolder, dependencyLoadFailuresOf, loadProblemsOf, reloadProject } from './reload-project.ts'
import { watchProject } from './watch-projects.tsx'

type Navigate = Parameters<typeof showTab>[1]

/** How a folder comes to be opened: by a dialog, or from the recent projects. Null when there is nothing to open. */
export type ProjectSelection = () => Promise<OpenOutcome | null>

let isFolderDialogOpen = false

/** Lets the user choose a folder. Not every system keeps a double click from opening a second dialog. */
export const chooseProjectFolder: ProjectSelection = async () => {
  if (isFolderDialogOpen) return null
  isFolderDialogOpen = true
  try {
    return await requireHostBridge().openProject()
  } finally {
    isFolderDialogOpen = false
  }
}

export type OpeningOutcome =
  | { readonly kind: 'opened'; readonly tabId: string }
  /** The user cancelled, or the recent project is no longer listed. */
  | { readonly kind: 'nothingChosen' }
  | {
      readonly kind: 'failed'
      readonly error: DisplayError
      /** There once a folder is known that could be a project. */
      readonly project?: DirectoryCapability
      /** The folder is gone, so that trying again makes no sense. */
      readonly isFolderMissing: boolean
    }

type OpeningOptions = {
  readonly navigate: Navigate
  /** Where the window goes with the project; its packages unless given. */
  readonly targetRoute?: string | undefined
}

/** Opens the chosen project in a tab of its own, or shows the tab that it has already. */
export async function openSelection(selection: ProjectSelection, options: OpeningOptions): Promise<OpeningOutcome> {
  const owner = captureActiveWorkspaceOwner()
  let outcome: OpenOutcome | null
  try {
    outcome = await selection()
  } catch (thrown) {
    return failed(hostFailure(thrown))
  }
  if (outcome === null) return { kind: 'nothingChosen' }
  switch (outcome.kind) {
    case 'open':
      return openProjectFolder(outcome.project, options, owner)
    case 'failure':
      return refusedFolder(outcome)
    default:
      return assertNever(outcome)
  }
}

const failed = (error: DisplayError, isFolderMissing = false): OpeningOutcome => ({
  kind: 'failed',
  error,
  isFolderMissing,
})

const FOLDER_MISSING = 'validation:adapters.project.open.directoryMissing'

function refusedFolder({ message, localization }: OpenFailure): OpeningOutcome {
  const error = DisplayError.adapter(ADAPTER_ERROR_CODES.projectNotOpened, message)
  const reason = { code: error.code, severity: 'error', message } as const
  if (localization === undefined) return failed(DisplayError.withDiagnostics(error, [reason]))
  const { messageKey, params: metadata } = localization
  const worded = DisplayError.withDiagnostics(error, [{ ...reason, messageKey, metadata }])
  return failed(worded, messageKey === FOLDER_MISSING)
}

/** Projects on their way into a tab, by path: a second click waits for the first. */
const openings = new Map<string, Promise<OpeningOutcome>>()

/** `owner` is the tab from which the user began: who has gone on to another one stays there. */
export async function openProjectFolder(
  project: DirectoryCapability,
  { navigate, targetRoute }: OpeningOptions,
  owner: WorkspaceOwner = captureActiveWorkspaceOwner(),
): Promise<OpeningOutcome> {
  const opening = openings.get(project.path) ?? loadIntoTab(project, targetRoute)
  openings.set(project.path, opening)
  const outcome = await opening.finally(() => openings.delete(project.path))
  if (outcome.kind === 'opened' && isActiveWorkspaceOwnerCurrent(owner)) showTab(outcome.tabId, navigate)
  return outcome
}

async function loadIntoTab(project: DirectoryCapability, targetRoute: string | undefined): Promise<OpeningOutcome> {
  const { capabilityId: projectId, path: projectPath, name: projectName } = project
  const [present] = [...useWorkspaceStore.getState().tabs].find(([, tab]) => tab.projectPath === projectPath) ?? []
  if (present !== undefined) {
    await returnToFolder(present, projectId)
    return { kind: 'opened', tabId: present }
  }
  const loaded = await runProjectDiskOperation(projectId, () => projectAdapter.loadProject(projectId))
  if (loaded.kind === 'failure') return { kind: 'failed', error: loaded.error, project, isFolderMissing: false }
  const { project: _project, lockEntries, hasUnsavedLockEntries, warnings } = loaded.value
  const tabId = addTab(
    TabSnapshot.opened({
      projectId,
      projectPath,
      projectName,
      _project,
      lockEntries,
      hasUnsavedLockEntries,
      dependencyLoadFailures: failuresStillMissing(_project, dependencyLoadFailuresOf(warnings)),
      folder: { ...UNCHANGED_FOLDER, loadProblems: loadProblemsOf(warnings) },
      lastRoute: routeInLastMode(targetRoute),
    }),
  )
  // The host compares with what it has just read, so that no change falls between.
  watchProject(projectId)
  return { kind: 'opened', tabId }
}

function routeInLastMode(route: string = ADVANCED_HOME_ROUTE): string {
  const { mode } = useUIStore.getState()
  return mode === 'simple' ? (toSimpleRoute(route) ?? SIMPLE_HOME_ROUTE) : route
}

/**
 * Another folder may have taken the place of the one that the tab was opened from, such as a restored copy. The host
 * refuses it under the old name, and the tab's unsaved edits could never be saved.
 */
async function returnToFolder(tabId: string, projectId: string): Promise<void> {
  const tab = readOperationTabState(tabId)
  if (tab === null || (await watchProject(tab.projectId))) return
  renewProjectId(tabId, projectId)
  if (TabSnapshot.isUnsaved(tab)) await checkFolder(tabId)
  else await reloadProject(tabId)
  await watchProject(projectId)
}
