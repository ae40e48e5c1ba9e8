import type { LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'
import { sizeOfRowsChange } from '#core/editing/grid/undo/change-size.ts'
import type { recordReplayedChange } from '#core/editing/grid/undo/replayed-change.ts'
import { type NamedDiskChange, namedDiskChanges } from '#core/editing/journal/disk-changes.ts'
import { renamesOnDisk, withRenames } from '#core/editing/journal/disk-renames.ts'
import { changesOfDroppedEdits, changesOverwrittenBy, partsBroughtBackBy } from '#core/editing/journal/lost-changes.ts'
import {
  EMPTY_PROJECT_EDIT_JOURNAL,
  type ProjectEdit,
  ProjectEditJournal,
  type ReplayedProject,
} from '#core/editing/journal/project-edit-journal.ts'
import { failuresStillMissing } from '#core/editing/packages/project-commands.ts'
import { isTakenOverInPart } from '#core/editing/resources/resource-commands.ts'
import { type PackageIdRename, packageIdAfter } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { beforeOtherComputes } from '#ui/shell/compute-queue/sequential-compute.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { packagesWithDrafts } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useUIStore } from '#ui/shell/stores/ui-store.ts'
import { asyncCommandsSettled, isAsyncCommandRunning } from '#ui/shell/workspace/async-project-command.ts'
import { type FolderCondition, UNCHANGED_FOLDER, type VersionConflict } from '#ui/shell/workspace/folder-condition.ts'
import { RowHistories } from '#ui/shell/workspace/row-history.ts'
import { type DependencyLoadFailure, TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import {
  readOperationTabState,
  type TabChanges,
  updateTab,
  useWorkspaceStore,
} from '#ui/shell/workspace/workspace-store.ts'
import { loadErrorsIn } from './damaged-files.ts'
import { runProjectDiskOperation } from './disk-operations.ts'
import { placeOf } from './hidden-changes.ts'
import { type ProjectAdapter, projectAdapter } from './project-adapter.ts'

/** "undecided" when edits would be lost over what the folder holds now: nothing was taken in, and the user chooses. */
export type ReloadOutcome = 'updated' | 'unchanged' | 'undecided' | 'failed' | 'closed'

type ReloadOptions = {
  /** The user wants the changes, and has not only left the window open. */
  readonly isAskedFor?: boolean
  /** Leaves only what the folder holds, and edits that are made while it is read. */
  readonly dropsEdits?: boolean
  /** How many changes of the user, of which they have read, may be lost because they do not fit any more. */
  readonly acceptedLosses?: number
}

type Loaded = Awaited<ReturnType<ProjectAdapter['loadProject']>>
type LoadedValue = Extract<Loaded, { readonly kind: 'success' }>['value']

/** Reads a project from its folder once more and makes the unsaved edits again on top. */
export async function reloadProject(
  tabId: string,
  { isAskedFor = false, dropsEdits = false, acceptedLosses = 0 }: ReloadOptions = {},
): Promise<ReloadOutcome> {
  const started = readOperationTabState(tabId)
  if (started === null) return 'closed'
  const lastDroppedEdit = dropsEdits ? started.dirtyVersion : started.savedVersion
  for (;;) {
    // A command that still fetches something would find another project than the one it began with.
    await asyncCommandsSettled(tabId)
    const readAndTakeIn = async () => {
      const [loaded, { recordReplayedChange: recordRows }] = await Promise.all([
        projectAdapter.loadProject(started.projectId),
        import('#core/editing/grid/undo/replayed-change.ts'),
      ])
      const tab = readOperationTabState(tabId)
      if (tab === null) return 'closed'
      if (loaded.kind === 'failure') {
        updateTab(tabId, () => ({ folder: unreadFolder(tab, loaded.error, isAskedFor) }))
        return 'failed'
      }
      const dropped = { version: lastDroppedEdit, project: started._project }
      const read = { tabId, loaded: loaded.value, dropped, keepsDrafts: !dropsEdits, acceptedLosses, recordRows }
      return inSlices(takingIn(read))
    }
    const outcome = await runProjectDiskOperation(started.projectId, () => beforeOtherComputes(readAndTakeIn))
    if (outcome !== 'overtaken') return outcome
  }
}

type ReadFolder = {
  readonly tabId: string
  readonly loaded: LoadedValue
  /** The last edit that does not count any more, with the project that it gave. */
  readonly dropped: { readonly version: number; readonly project: Project }
  /** Drafts are edits, too. */
  readonly keepsDrafts: boolean
  readonly acceptedLosses: number
  /** Tells how to take back an edit of rows that was made again. */
  readonly recordRows: typeof recordReplayedChange
}

/** What comes after the last stop is one step with it, so that no edit can come between. */
function* takingIn({
  tabId,
  loaded,
  dropped,
  keepsDrafts,
  acceptedLosses,
  recordRows,
}: ReadFolder): Generator<unknown, ReloadOutcome | 'overtaken', undefined> {
  const journal = () => ProjectEditJournal.withoutSaved(presentJournal(tabId), dropped.version, dropped.project)
  const { catalog } = useCatalogStore.getState()
  const { project: disk, lockEntries } = loaded
  const { locale: language } = useUIStore.getState()
  const changesOfRows = new Map<number, InstanceRowsChange | undefined>()
  let isMadeInPart = false
  const edits = ProjectEditJournal.replay({ journal, disk, catalog, lockEntries, language })
  let made = edits.next()
  for (; !made.done; made = edits.next()) {
    const { before, edit } = made.value
    const { dirtyVersion, resource, rows } = edit
    isMadeInPart ||= resource !== undefined && isTakenOverInPart(resource, before)
    if (rows !== undefined) {
      const remade = recordRows(made.value, rows)
      changesOfRows.set(dirtyVersion, remade)
      isMadeInPart ||= remade !== undefined && sizeOfRowsChange(remade) < rows.size
    }
    yield
  }
  const replayed = made.value
  const tab = readOperationTabState(tabId)
  if (tab === null) return 'closed'
  if (isAsyncCommandRunning(tabId)) {
    updateTab(tabId, () => ({ folder: { ...tab.folder, foreignChanges: 'unguarded' } }))
    return 'overtaken'
  }
  const base = journal()[0]?.before ?? disk
  if (replayed === null && base === disk) {
    updateTab(tabId, () => ({ folder: withoutForeignChanges(tab.folder) }))
    return 'unchanged'
  }
  const renamedOnDisk = renamesOnDisk(presentJournal(tabId)[0]?.before ?? tab._project, disk)
  const unfitting = replayed && [
    ...changesOfDroppedEdits(journal(), tab._project, replayed, isMadeInPart),
    ...(keepsDrafts
      ? packagesLostWithDrafts(tabId, { own: tab._project, merged: replayed.project, renamedOnDisk })
      : []),
  ]
  if (replayed === null || (unfitting !== null && unfitting.length > acceptedLosses)) {
    const versionConflict: VersionConflict = {
      unfitting,
      overwritten: changesOverwrittenBy(tab._project, base, disk),
      comingBack: partsBroughtBackBy(tab._project, base, disk),
      lacksPackages: disk.dependencyGraph.findMissingDependencies().length > 0,
    }
    updateTab(tabId, () => ({
      folder: { ...tab.folder, foreignChanges: 'unguarded', failedRead: null, versionConflict },
    }))
    return 'undecided'
  }
  const isDropped = ({ dirtyVersion }: ProjectEdit): boolean => dirtyVersion <= dropped.version
  const lost = [...replayed.dropped, ...presentJournal(tabId).filter(isDropped)]
  for (const { dirtyVersion } of lost) changesOfRows.set(dirtyVersion, undefined)
  updateTab(tabId, () => ({
    ...withDiskState(tab, replayed, loaded, { renamedOnDisk, base }),
    rowHistories: renamedOnDisk.reduce(
      RowHistories.withRenamedPackage,
      RowHistories.withChanges(tab.rowHistories, changesOfRows),
    ),
  }))
  return replayed.project === tab._project ? 'unchanged' : 'updated'
}

/** A draft outlives the deletion of its resource, but not that of its package, with which its page goes. */
function packagesLostWithDrafts(
  tabId: string,
  {
    own,
    merged,
    renamedOnDisk,
  }: { readonly own: Project; readonly merged: Project; readonly renamedOnDisk: readonly PackageIdRename[] },
): readonly NamedDiskChange[] {
  if (useWorkspaceStore.getState().activeTabId !== tabId) return []
  return packagesWithDrafts()
    .filter(
      (packageId) => own.packages.has(packageId) && !merged.packages.has(packageIdAfter(renamedOnDisk, packageId)),
    )
    .map((packageId) => ({ package: own.packageRef(packageId), missingPackage: 'deleted' }))
}

const withoutForeignChanges = (folder: FolderCondition): FolderCondition => ({
  ...folder,
  foreignChanges: 'none',
  failedRead: null,
  versionConflict: null,
})

const presentJournal = (tabId: string): ProjectEditJournal =>
  readOperationTabState(tabId)?.editJournal ?? EMPTY_PROJECT_EDIT_JOURNAL

function withDiskState(
  tab: TabSnapshot,
  replayed: ReplayedProject,
  loaded: LoadedValue,
  { renamedOnDisk, base }: { readonly renamedOnDisk: readonly PackageIdRename[]; readonly base: Project },
) {
  const { project, masked, hidden } = replayed
  const { project: disk, hasUnsavedLockEntries, warnings } = loaded
  // What an earlier reload found hidden stays so until the edits are saved or dropped.
  const isStillHidden = replayed.journal.length > 0 && tab.folder.hiddenChanges.length > 0
  const { hiddenChanges, hiddenSince = base } = isStillHidden ? tab.folder : UNCHANGED_FOLDER
  const named = [...hiddenChanges, ...namedDiskChanges(project, [...masked, ...hidden], disk)]
  return {
    _project: project,
    lockEntries: replayed.lockEntries,
    hasUnsavedLockEntries,
    dependencyLoadFailures: failuresStillMissing(project, dependencyLoadFailuresOf(warnings)),
    editJournal: replayed.journal,
    packageIdChanges: [...tab.packageIdChanges, ...renamedOnDisk],
    savedVersion: savedVersionAfter(tab, replayed.journal),
    folder: {
      ...UNCHANGED_FOLDER,
      hiddenChanges: [...new Map(named.map((change) => [placeOf(change), change])).values()],
      ...(named.length > 0 && { hiddenSince: withRenames(hiddenSince, renamedOnDisk) }),
      loadProblems: loadProblemsOf(warnings),
    },
  } satisfies TabChanges
}

/** Without an edit left, the project is as it is on disk. */
const savedVersionAfter = ({ dirtyVersion }: TabSnapshot, journal: ProjectEditJournal): number =>
  journal[0] === undefined ? dirtyVersion : journal[0].dirtyVersion - 1

/** Reads the folder, so that the next save may replace what it holds, and keeps the project as it is. */
export const keepOwnVersion = (tabId: string): Promise<void> => readFolder(tabId, { isAskedFor: true })

/** Finds out whether the folder can be read by now, and leaves it to the user to take its changes in. */
export const checkFolder = (tabId: string): Promise<void> => readFolder(tabId, { isAskedFor: false })

/** Changes nothing in the project. Who asked for it wants no more of the folder's changes. */
async function readFolder(tabId: string, { isAskedFor }: { readonly isAskedFor: boolean }): Promise<void> {
  const tab = readOperationTabState(tabId)
  if (tab === null) return
  await runProjectDiskOperation(tab.projectId, async () => {
    const loaded = await projectAdapter.loadProject(tab.projectId)
    updateTab(tabId, (present) => {
      if (loaded.kind === 'failure') return { folder: unreadFolder(present, loaded.error, isAskedFor) }
      const isSame = loaded.value.project === (present.editJournal[0]?.before ?? present._project)
      if (isAskedFor || isSame) {
        // Without an edit, as when it was kept for a draft, nothing else tells that the folder holds another version.
        const savedVersion = isSame || TabSnapshot.isUnsaved(present) ? present.savedVersion : present.dirtyVersion - 1
        return { savedVersion, folder: withoutForeignChanges(present.folder) }
      }
      return { folder: { ...present.folder, foreignChanges: 'unguarded', failedRead: null } }
    })
  })
}

/** The host takes a project as known once it has read it, also when the window could not make use of the answer. */
function unreadFolder({ folder, projectPath }: TabSnapshot, error: DisplayError, isAskedFor: boolean): FolderCondition {
  const inner = DisplayError.unwrap(error)
  const file = firstFileOf(error) ?? projectPath
  const isReadByHost = inner.kind === 'adapterError' && inner.code === ADAPTER_ERROR_CODES.hostContractBroken
  return {
    ...folder,
    ...(isReadByHost && { foreignChanges: 'unguarded' as const }),
    failedRead: { file, error, isRepeated: folder.failedRead?.file === file, isAskedFor },
  }
}

function firstFileOf(error: DisplayError): string | undefined {
  const cause = DisplayError.applicationError(error)
  const restored = cause?.kind === 'restoreFailed' ? cause.restores?.find(({ file }) => file !== undefined) : undefined
  if (restored !== undefined) return restored.file
  return loadErrorsIn(error)[0]?.metadata?.file
}

/** The problems that tell why a package is missing. */
export const dependencyLoadFailuresOf = (problems: readonly Diagnostic[]): readonly DependencyLoadFailure[] =>
  problems.flatMap((problem) => {
    const packageId = problem.metadata?.packageId
    return packageId === undefined ? [] : [{ ...problem, packageId }]
  })

/** Without those that saving mends: the project's line offers that by itself. */
export const loadProblemsOf = (problems: readonly Diagnostic[]): readonly Diagnostic[] =>
  problems.filter(({ code }) => code !== UNPINNED)

const UNPINNED: LoadFailureKind = 'unpinned_dependency'
