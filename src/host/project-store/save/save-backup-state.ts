import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { MessageLocalization, MessageTexts, SaveBackupState } from '#core/contract/project-channels.ts'
import { interruptedSaveKey } from '#core/messages/errors/save-recovery.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isLockLeftBehind, lockFileOf } from '#host/files/folder-lock.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { isIgnoredName } from '#host/files/ignored-names.ts'
import { MANAGED_ENTRIES, type ManagedEntry } from '#host/project-store/managed-entries.ts'
import { saveFoldersOf } from './save-folders.ts'

/** What an interrupted save left, and how a person sets it right. */
export type InterruptedSave = MessageLocalization & {
  /** English. */
  readonly message: string
}

/** How long a save under way may take to swap its files in, before its backup folder counts as left behind. */
const SWAP_WAIT_MS = 3000
const SWAP_POLL_MS = 50

/**
 * For callers that do not hold the folder's lock. Where there is a lock file a save may be under way, and gets the time
 * to finish.
 */
export async function detectInterruptedSave(projectDir: string): Promise<InterruptedSave | undefined> {
  const lockFile = lockFileOf(projectDir)
  for (let waited = 0; ; waited += SWAP_POLL_MS) {
    // Asked before the folder is judged: no save that ends in between is taken for an interrupted one.
    const isLocked = statusOf(lockFile) !== undefined
    const state = judgeSaveBackup(projectDir)
    if (state === undefined) return undefined
    if (!isLocked) return describeInterruptedSave(state)
    if (waited >= SWAP_WAIT_MS || isLockLeftBehind(projectDir)) return describeLockedBackup(state, lockFile)
    await setTimeout(SWAP_POLL_MS)
  }
}

/** For who holds the folder's lock, or knows that nobody does. Nothing when no save was interrupted. */
export function judgeSaveBackup(projectDir: string): SaveBackupState | undefined {
  const { stagingDir, backupDir } = saveFoldersOf(projectDir)
  const backup = statusOf(backupDir)
  if (backup === undefined) return undefined
  const dirs = [backupDir]
  if (!backup.isDirectory()) return { state: 'undetermined', dirs }
  if (namesIn(backupDir).length === 0) return { state: 'empty', dirs }

  const stagedEntries = managedEntriesIn(stagingDir)
  if (stagedEntries.length > 0) return { state: 'swapResumable', dirs, stagingDir, stagedEntries }
  try {
    return judgeWithoutStagedEntries(projectDir, dirs)
  } catch {
    return { state: 'undetermined', dirs }
  }
}

/** For texts that only gain by it: nothing also where the folder cannot be looked at. */
export function findSaveBackup(projectDir: string): SaveBackupState | undefined {
  try {
    return judgeSaveBackup(projectDir)
  } catch {
    return undefined
  }
}

function judgeWithoutStagedEntries(projectDir: string, dirs: readonly string[]): SaveBackupState {
  const { stagingDir, backupDir } = saveFoldersOf(projectDir)
  const backupEntries = managedEntriesIn(backupDir)
  if (backupEntries.length < namesIn(backupDir).length) return { state: 'undetermined', dirs }

  const current = managedEntriesIn(projectDir)
  if (current.includes('packages') && current.includes('project.json')) {
    // The header is swapped last. Without its old version, only a staging folder that the swap has emptied, or a first
    // save, which has nothing to keep, tells a finished swap from one whose staged files somebody deleted.
    const isFinished =
      backupEntries.includes('project.json') ||
      statusOf(stagingDir) !== undefined ||
      namesIn(join(backupDir, 'packages')).length === 0
    if (isFinished) return { state: 'swapComplete', dirs }
  }
  // Moving the old entries back would merge them with new ones.
  if (backupEntries.some((entry) => current.includes(entry))) return { state: 'undetermined', dirs }
  return { state: 'swapIncomplete', dirs, backupEntries, strayEntries: current.filter((entry) => entry === 'packages') }
}

const namesIn = (folder: string): readonly string[] => readdirSync(folder).filter((name) => !isIgnoredName(name))

const managedEntriesIn = (folder: string): readonly ManagedEntry[] =>
  MANAGED_ENTRIES.filter((entry) => statusOf(join(folder, entry)) !== undefined)

export const describeInterruptedSave = (state: SaveBackupState): InterruptedSave => ({
  message: `Do the following while no other Varn2 window or varn2 command is using this project. ${describeSaveRecovery(state)}`,
  messageKey: interruptedSaveKey(state),
  params: saveRecoveryParams(state),
})

function describeLockedBackup({ dirs }: SaveBackupState, lockFile: string): InterruptedSave {
  const backupDirs = dirs.join(', ')
  return {
    message: `The backup directory ${backupDirs} and the lock file ${lockFile} of a previous save are in the project directory. Another Varn2 window or varn2 command may be saving this project: if one is running, retry once it finishes. If none is running, that save was interrupted: delete the lock file and retry, and the error then says what to do with the backup directory.`,
    messageKey: 'validation:projectSave.interruptedSaveWhileLocked',
    params: { backupDirs, lockFile },
  }
}

/** The steps that bring back the old or the new state, in English. */
function describeSaveRecovery(state: SaveBackupState): string {
  const dirs = state.dirs.join(', ')
  switch (state.state) {
    case 'empty':
      return `A previous save was interrupted and left the empty backup directory ${dirs}. Delete it, then retry.`
    case 'swapResumable':
      return `A previous save stopped while replacing the project files. ${resumeSteps('That save', state)} Then retry, and delete the moved backup once the project opens.`
    case 'swapIncomplete': {
      const { backupEntries, strayEntries } = state
      const strays = strayEntries.length > 0 ? ` Move ${strayEntries.join(', ')} out of the project directory.` : ''
      return `A previous save stopped while replacing the project files and its staging files are gone. Move ${backupEntries.join(', ')} from ${dirs} back into the project directory.${strays} Then delete ${dirs} and retry.`
    }
    case 'swapComplete':
      return `The previous save finished and left the backup directory ${dirs}. Move ${dirs} out of the project directory, retry, and delete it once the project opens.`
    case 'undetermined':
      return `How far the previous save got could not be judged from ${dirs}: ${UNDETERMINED_ADVICE}`
    default:
      return assertNever(state)
  }
}

/** Of a save that could not put back what it had replaced, in English. */
export function describeRestoreFailure(state: SaveBackupState, cause: string): string {
  const dirs = state.dirs.join(', ')
  const failure = `Save failed while replacing the project files, and the files it replaced could not be put back (${cause}).`
  switch (state.state) {
    case 'swapResumable':
      return `${failure} ${resumeSteps('This save', state)} Delete the moved backup once the project opens.`
    case 'undetermined':
      return `${failure} How far it got could not be judged from ${dirs}: ${UNDETERMINED_ADVICE}`
    case 'empty':
    case 'swapIncomplete':
    case 'swapComplete':
      return `${failure} It left the backup directory ${dirs}. Retry without deleting anything to see the recovery steps.`
    default:
      return assertNever(state)
  }
}

function resumeSteps(
  whichSave: 'This save' | 'That save',
  { dirs, stagingDir, stagedEntries }: Extract<SaveBackupState, { state: 'swapResumable' }>,
): string {
  const backupDirs = dirs.join(', ')
  return `${whichSave} had written all its files, but not yet moved all of them into place. Move any matching entries (${stagedEntries.join(', ')}) from the project directory into ${backupDirs}, move the contents of ${stagingDir} into the project directory, then remove empty ${stagingDir} and move ${backupDirs} out (do not delete ${stagingDir} first; it holds the only copy of that save's files).`
}

/** Leads back to the old state and keeps what it replaces. */
const UNDETERMINED_ADVICE =
  'it holds project files from before that save. Copy the whole project directory to a safe place first. Then put each of packages, project-lock.json and project.json that the backup directory holds in the place of the one in the project directory, move the backup directory out of the project directory, and retry. Whatever is missing then is in the copy.'

/** The parameters of the texts, as the window gets them. */
export function saveRecoveryParams(state: SaveBackupState): MessageTexts {
  const backupDirs = state.dirs.join(', ')
  switch (state.state) {
    case 'swapResumable':
      return { backupDirs, stagingDir: state.stagingDir, stagedEntries: state.stagedEntries.join(', ') }
    case 'swapIncomplete': {
      const backupEntries = state.backupEntries.join(', ')
      const strayEntries = state.strayEntries.join(', ')
      return strayEntries === '' ? { backupDirs, backupEntries } : { backupDirs, backupEntries, strayEntries }
    }
    case 'empty':
    case 'swapComplete':
    case 'undetermined':
      return { backupDirs }
    default:
      return assertNever(state)
  }
}
