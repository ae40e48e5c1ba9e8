import { ADVANCED_HOME_ROUTE } from '#core/contract/app-routes.ts'
import { EMPTY_PROJECT_EDIT_JOURNAL, type ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { PackageIdRename } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { type FolderCondition, UNCHANGED_FOLDER } from './folder-condition.ts'
import { NO_ROW_HISTORIES, type RowHistories } from './row-history.ts'

/** One open project, never changed in place. */
export type TabSnapshot = TabIdentity &
  ProjectState & {
    /** The `dirtyVersion` that is on disk. */
    readonly savedVersion: number
    /** The next save writes other pins than the folder has, although the user changed nothing. */
    readonly hasUnsavedLockEntries: boolean
    /** How many disk operations run on the tab or wait for their turn. */
    readonly runningOperations: number
    readonly folder: FolderCondition
    /** Where the window goes when the tab becomes active. */
    readonly lastRoute: string
  }

export const TAB_IDENTITY_FIELDS = [
  /** The host's name for the project's folder, under which it is read and saved. */
  'projectId',
  /** Of the project's folder; only shown and compared. */
  'projectPath',
  'projectName',
] as const

/** Ties a tab to its project folder. No edit changes it. */
export type TabIdentity = Readonly<Record<(typeof TAB_IDENTITY_FIELDS)[number], string>>

/** What an edit changes. */
export type ProjectState = {
  /** Null while nothing is loaded. */
  readonly _project: Project | null
  /** The pins that the next save writes. */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Only of dependencies that the project still lacks. */
  readonly dependencyLoadFailures: readonly DependencyLoadFailure[]
  /** Counts the edits. */
  readonly dirtyVersion: number
  readonly editJournal: ProjectEditJournal
  /** Since the project was opened, here and on disk, in their order: addresses may still name the earlier ids. */
  readonly packageIdChanges: readonly PackageIdRename[]
  /** What can be taken back in the tables of rows. */
  readonly rowHistories: RowHistories
}

/** Why a package that others depend on is not in the project. */
export type DependencyLoadFailure = Diagnostic & { readonly packageId: string }

type OpenedProject = TabIdentity &
  Pick<TabSnapshot, '_project'> &
  Partial<
    Pick<TabSnapshot, 'lockEntries' | 'dependencyLoadFailures' | 'hasUnsavedLockEntries' | 'folder' | 'lastRoute'>
  >

export const TabSnapshot = {
  /** A project as it was just read. */
  opened: (project: OpenedProject): TabSnapshot => ({
    lockEntries: [],
    dependencyLoadFailures: [],
    hasUnsavedLockEntries: false,
    folder: UNCHANGED_FOLDER,
    lastRoute: ADVANCED_HOME_ROUTE,
    ...project,
    dirtyVersion: 0,
    savedVersion: 0,
    editJournal: EMPTY_PROJECT_EDIT_JOURNAL,
    packageIdChanges: [],
    rowHistories: NO_ROW_HISTORIES,
    runningOperations: 0,
  }),

  isUnsaved: ({ dirtyVersion, savedVersion }: TabSnapshot): boolean => dirtyVersion !== savedVersion,

  needsSave: (tab: TabSnapshot): boolean => TabSnapshot.isUnsaved(tab) || tab.hasUnsavedLockEntries,

  isBusy: ({ runningOperations }: TabSnapshot): boolean => runningOperations > 0,
}
