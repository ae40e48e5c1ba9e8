/**
 * A save writes the whole new state to a staging folder, linked where a file stays the same, also one that others have
 * only laid out differently (`stored-form.ts`). Then a few renames swap it in, with nothing else of the process in
 * between. What other programs delete from the new state stops the save, and what they write into the old one at that
 * moment is kept beside the project. Whoever ends this half way leaves the old state, the new one, or a backup folder
 * and the steps that lead to one of them (`save-backup-state.ts`).
 */

import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { SAVE_WARNING_CODES } from '#core/contract/failure-kinds.ts'
import type { SaveBackupState } from '#core/contract/project-channels.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { Result } from '#core/values/result.ts'
import type { FolderLockRefusal, LockReleaseFailure } from '#host/files/folder-lock.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { inSlices } from '#host/files/in-slices.ts'
import { packageToFiles } from '#host/packages/package-files/package-to-files.ts'
import { lockProject } from '#host/project-store/lock-project.ts'
import { KnownState } from './known-state.ts'
import {
  checkPersistedFileNames,
  type PersistedNameFailure,
  type PersistedPackage,
  packagesStoredIn,
  storedPackagePath,
} from './persisted-file-names.ts'
import { type ProjectContentFailure, projectFilesOf } from './project-files.ts'
import { type LateChanges, replaceProjectFiles } from './replace-project-files.ts'
import { findSaveBackup } from './save-backup-state.ts'
import type { SaveDisk } from './save-disk.ts'
import { SaveStepFailure } from './save-step-failure.ts'

/** Why a project was not saved. */
export type ProjectSaveFailure = SaveStepFailure | PersistedNameFailure | LockFailure | ProjectContentFailure

type LockFailure = { readonly message: string } & (
  | { readonly kind: 'lock_held'; readonly refusal: HeldLock; readonly backups: SaveBackupState | undefined }
  | { readonly kind: 'lock_failed'; readonly path: string; readonly cause: Error }
)

type HeldLock = Extract<FolderLockRefusal, { readonly kind: 'held' }>

export type ProjectSave = {
  readonly project: Project
  readonly projectDir: string
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Throws when the caller has lost its right to the folder. */
  assertAuthorized(): void
  /** What the caller last read or wrote there. */
  readonly knownState?: KnownState
  readonly disk?: SaveDisk
}

/** Stores the whole project in its folder, or leaves the folder as it was. */
export async function saveProjectFolder(save: ProjectSave): Promise<DiagnosticResult<undefined, ProjectSaveFailure>> {
  const { project, projectDir, assertAuthorized } = save
  assertAuthorized()
  const folder = findProjectFolder(projectDir)
  const canonicalDir = folder.kind === 'success' ? folder.value : projectDir
  const packages = packagesStoredIn(project).map(
    (pkg): PersistedPackage => ({ pkg, files: packageToFiles(pkg, join(canonicalDir, storedPackagePath(pkg))) }),
  )
  const names = checkPersistedFileNames(packages)
  if (names.kind === 'failure') return DiagnosticResult.failure(names.error)
  if (folder.kind === 'failure') return DiagnosticResult.failure(folder.error)

  assertAuthorized()
  const lock = await lockProject(canonicalDir, 'save')
  if (lock.kind === 'failure') return DiagnosticResult.failure(lockFailure(canonicalDir, lock.error))
  const saved = await lock.value.runThenRelease(() => replaceUnderLock(save, canonicalDir, packages))
  if (saved.kind === 'failure') return DiagnosticResult.failure(saved.error)
  const { lockReleaseFailure, value: lateChanges } = saved
  return DiagnosticResult.success(undefined, [
    ...(lateChanges ? [lateChangesKept(lateChanges)] : []),
    ...(lockReleaseFailure ? [lockNotReleased(lockReleaseFailure)] : []),
  ])
}

/** The canonical path, from which the ways to other folders are told when the project is loaded too. */
function findProjectFolder(projectDir: string): Result<string, SaveStepFailure> {
  try {
    const canonicalDir = realpathSync.native(projectDir)
    if (!statusOf(canonicalDir)?.isDirectory()) throw new Error(`Project path is not a directory: ${projectDir}`)
    return Result.success(canonicalDir)
  } catch (error) {
    return Result.failure(SaveStepFailure.writeFailed({ projectDir, location: '.' }, error))
  }
}

function lockFailure(projectDir: string, refusal: FolderLockRefusal): LockFailure {
  const { message } = refusal
  if (refusal.kind === 'failed') return { kind: 'lock_failed', path: refusal.path, cause: refusal.cause, message }
  return { kind: 'lock_held', refusal, backups: findSaveBackup(projectDir), message }
}

const NAMED_FILES = 5

function lateChangesKept({ keptIn, paths }: LateChanges): Diagnostic {
  const files = `${paths.slice(0, NAMED_FILES).join(', ')}${paths.length > NAMED_FILES ? ' …' : ''}`
  return {
    ...DiagnosticResult.warning(
      SAVE_WARNING_CODES.lateChangesKept,
      `The project was saved, but at the same moment another program wrote ${files}. What it wrote is in the folder ${keptIn}, maybe among older files of the project. Copy back what you need, then delete that folder.`,
    ),
    messageKey: 'validation:projectSave.lateChangesKept',
    metadata: { files, folder: keptIn },
  }
}

const lockNotReleased = ({ message, path: lockFile }: LockReleaseFailure): Diagnostic => ({
  ...DiagnosticResult.warning(
    SAVE_WARNING_CODES.lockNotReleased,
    `The project was saved, but its save lock could not be released; saving and loading this project will report it as busy until the lock file is deleted (${message})`,
  ),
  messageKey: 'validation:projectSave.saveLockNotReleased',
  metadata: { lockFile },
})

function replaceUnderLock(
  { project, lockEntries, assertAuthorized, knownState = new KnownState(), disk }: ProjectSave,
  projectDir: string,
  packages: readonly PersistedPackage[],
): Promise<Result<LateChanges | undefined, ProjectSaveFailure>> {
  assertAuthorized()
  return knownState.whileSaving(projectDir, (otherWriters) =>
    replaceProjectFiles<ProjectSaveFailure>({
      projectDir,
      assertAuthorized,
      otherWriters,
      ...(disk && { disk }),
      newFiles: () => inSlices(projectFilesOf({ project, projectDir, lockEntries, packages })),
    }),
  )
}
