import { join } from 'node:path'
import { Result } from '#core/values/result.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { patiently } from '#host/files/patiently.ts'
import { MANAGED_ENTRIES } from '#host/project-store/managed-entries.ts'
import type { SaveDisk } from './save-disk.ts'
import { saveFoldersOf } from './save-folders.ts'
import { SaveStepFailure } from './save-step-failure.ts'
import { holdsAllFiles, type ProjectFiles } from './stage-files.ts'

type Move = { readonly entry: string; readonly from: string; readonly to: string }

/**
 * Lets the managed entries of a project folder give way to the staged ones, or leaves the folder as it was. The header
 * goes last: as long as anything waits in the staging folder, the header there proves that it is complete.
 */
export function swapStagedEntries(
  disk: SaveDisk,
  projectDir: string,
  files: ProjectFiles,
): Result<undefined, SaveStepFailure> {
  const { stagingDir, backupDir } = saveFoldersOf(projectDir)
  if (!holdsAllFiles(stagingDir, files)) return Result.failure(SaveStepFailure.stagedFilesGone)
  const newFolders = makeFolders(disk, projectDir)
  if (newFolders.kind === 'failure') return newFolders

  const moves = MANAGED_ENTRIES.flatMap((entry): Move[] => [
    { entry, from: join(projectDir, entry), to: join(backupDir, entry) },
    { entry, from: join(stagingDir, entry), to: join(projectDir, entry) },
  ]).filter(({ from }) => statusOf(from) !== undefined)

  for (const [index, { entry, from, to }] of moves.entries()) {
    try {
      renamePatiently(disk, from, to)
    } catch (error) {
      const restored = moveBack(disk, projectDir, moves.slice(0, index))
      if (restored.kind === 'failure') return restored
      removeFolders(disk, newFolders.value)
      return Result.failure(SaveStepFailure.renameFailed({ projectDir, location: entry }, error))
    }
  }
  // Whoever was deleting them by their staged paths has lost them now.
  if (holdsAllFiles(projectDir, files)) return Result.success()
  const restored = moveBack(disk, projectDir, moves)
  if (restored.kind === 'failure') return restored
  removeFolders(disk, newFolders.value)
  return Result.failure(SaveStepFailure.stagedFilesGone)
}

/**
 * A project without "packages" gets an empty folder to back up. Otherwise the backup folder would still be empty when
 * the new packages are in place, and nothing would tell that the rest is missing.
 */
function makeFolders(disk: SaveDisk, projectDir: string): Result<readonly string[], SaveStepFailure> {
  const { backupDir } = saveFoldersOf(projectDir)
  const packagesDir = join(projectDir, 'packages')
  const folders = statusOf(packagesDir) === undefined ? [packagesDir, backupDir] : [backupDir]
  for (const [index, folder] of folders.entries()) {
    try {
      disk.mkdir(folder)
    } catch (error) {
      removeFolders(disk, folders.slice(0, index))
      return Result.failure(SaveStepFailure.writeFailed({ projectDir, location: '.' }, error))
    }
  }
  return Result.success(folders)
}

/** In the opposite order, and no further than it goes: then a swap is left that a person can finish. */
function moveBack(disk: SaveDisk, projectDir: string, moves: readonly Move[]): Result<undefined, SaveStepFailure> {
  const { stagingDir } = saveFoldersOf(projectDir)
  try {
    // It may have been deleted once it was empty.
    if (statusOf(stagingDir) === undefined) disk.mkdir(stagingDir)
    for (const { from, to } of moves.toReversed()) renamePatiently(disk, to, from)
    return Result.success()
  } catch (error) {
    return Result.failure(SaveStepFailure.restoreFailed(projectDir, error))
  }
}

/** They are empty, so one that stays does no harm. */
function removeFolders(disk: SaveDisk, folders: readonly string[]): void {
  for (const folder of folders) {
    try {
      disk.rmdir(folder)
    } catch {}
  }
}

export const renamePatiently = (disk: SaveDisk, from: string, to: string): void =>
  patiently(() => disk.rename(from, to))
