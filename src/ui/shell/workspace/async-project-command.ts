import { replayOfInstallation } from '#core/editing/packages/repeated-installation.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import { PROJECT_NOT_LOADED, STALE_ASYNC_PROJECT_OPERATION } from './store-mutation-error.ts'
import {
  captureActiveWorkspaceOwner,
  isActiveWorkspaceOwnerCurrent,
  type WorkspaceOwner,
  whenActiveWorkspaceOwnerLeaves,
} from './workspace-owner.ts'
import { activeTab } from './workspace-store.ts'
import { committedProjectEdit, writeActiveProject } from './write-active-project.ts'

/** What such a command commits; its other members are for the caller. */
type ProjectChange = { readonly editedProject: Project; readonly lockEntries: readonly ProjectLockEntry[] }

type AsyncProjectCommand<Change> = (context: {
  readonly project: Project
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Aborts when the user cancels or leaves the tab; what the command gives from then on is dropped. */
  readonly signal: AbortSignal
}) => Promise<Result<Change, DisplayError> | null>

type AsyncCommandOptions = { readonly signal?: AbortSignal }

/**
 * Runs a command that needs the host or the network, and commits what it gives to the tab that it was started on. Null
 * when there is nothing to commit or to say: the command gave null, or the user cancelled or left the tab. The caller
 * shows an error.
 */
export function executeAsyncProjectCommand<Change extends ProjectChange>(
  command: AsyncProjectCommand<Change>,
  options: AsyncCommandOptions = {},
): Promise<Result<Change, DisplayError> | null> {
  const owner = captureActiveWorkspaceOwner()
  return whileRunning(owner, runAndCommit(owner, command, options))
}

async function runAndCommit<Change extends ProjectChange>(
  owner: WorkspaceOwner,
  command: AsyncProjectCommand<Change>,
  options: AsyncCommandOptions,
): Promise<Result<Change, DisplayError> | null> {
  const started = activeTab()
  if (started === undefined || started._project === null) return Result.failure(PROJECT_NOT_LOADED)
  const { _project: project, lockEntries, dirtyVersion } = started
  const leaving = new AbortController()
  const signal = AbortSignal.any([leaving.signal, ...(options.signal ? [options.signal] : [])])
  if (signal.aborted) return null
  const endWatch = whenActiveWorkspaceOwnerLeaves(owner, () => leaving.abort())
  const outcome = await outcomeOf(() => command({ project, lockEntries, signal }))
  endWatch()
  // From here on nothing waits, so that what is checked holds for the commit.
  if (outcome === null || signal.aborted || !isActiveWorkspaceOwnerCurrent(owner)) return null
  if (outcome.kind === 'failure') return outcome
  const present = activeTab()
  if (present?._project !== project || present.dirtyVersion !== dirtyVersion) {
    return Result.failure(STALE_ASYNC_PROJECT_OPERATION)
  }
  commitProjectChange(outcome.value)
  return outcome
}

async function outcomeOf<Value>(
  run: () => Promise<Result<Value, DisplayError> | null>,
): Promise<Result<Value, DisplayError> | null> {
  try {
    return await run()
  } catch (thrown) {
    return Result.failure(DisplayError.fromUnknown(thrown))
  }
}

const commitProjectChange = ({ editedProject, lockEntries }: ProjectChange): void =>
  writeActiveProject((tab) => {
    const { _project: before } = tab
    if (before === null || (editedProject === before && lockEntries === tab.lockEntries)) return undefined
    const replay = replayOfInstallation(before, editedProject)
    return committedProjectEdit({ ...tab, _project: before }, { project: editedProject, lockEntries, replay })
  })

/** By tab. A command counts until its result is committed. */
const runningCommands = new Map<string | null, Set<Promise<unknown>>>()

async function whileRunning<Value>({ tabId }: WorkspaceOwner, running: Promise<Value>): Promise<Value> {
  const ofTab = runningCommands.get(tabId) ?? new Set()
  runningCommands.set(tabId, ofTab.add(running))
  try {
    return await running
  } finally {
    ofTab.delete(running)
    if (ofTab.size === 0) runningCommands.delete(tabId)
  }
}

export const isAsyncCommandRunning = (tabId: string): boolean => runningCommands.has(tabId)

/**
 * Whoever replaces the project of a tab unasked waits for this first: a command would find its result refused, because
 * the project is no longer the one that it was started on.
 */
export async function asyncCommandsSettled(tabId: string): Promise<void> {
  for (let running = runningCommands.get(tabId); running !== undefined; running = runningCommands.get(tabId)) {
    await Promise.allSettled(running)
  }
}
