import { closeSync, constants, mkdirSync, openSync, writeSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { FolderLock, type LockPurpose } from '#host/files/folder-lock.ts'
import { gitFoldersOf, textIn } from './git-folders.ts'

/**
 * The lock file and what a save puts beside the project for a moment. A commit that took them in would keep everybody
 * else from opening the project. What a save leaves for people, "varn-replaced", is not among them.
 */
const PASSING_FILES = 'varn-save*'

/** By canonical path; asked once for each. */
const hidden = new Set<string>()

/** Keeps all other windows and commands out of the folder of a project, given by its canonical path. */
export function lockProject(
  projectDir: string,
  purpose: Extract<LockPurpose, 'load' | 'save'>,
): ReturnType<typeof FolderLock.acquire> {
  if (!hidden.has(projectDir)) {
    hidden.add(projectDir)
    try {
      hideFromGit(projectDir)
    } catch {
      // Without the right to write there, Git shows them as before.
    }
  }
  return FolderLock.acquire(projectDir, purpose)
}

/** Adds a line to the list of this copy alone, which belongs to its user and is shared with nobody. */
function hideFromGit(projectDir: string): void {
  const git = gitFoldersOf(projectDir)
  if (git === undefined) return
  const list = join(git.common, 'info/exclude')
  const text = textIn(list) ?? ''
  if (text.split('\n').some((line) => line.trim() === PASSING_FILES)) return
  mkdirSync(dirname(list), { recursive: true })
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n'
  const begin = text === '' || text.endsWith('\n') ? '' : lineEnd
  // Whoever has put a link there since is not followed.
  const flag = constants.O_WRONLY | constants.O_APPEND | constants.O_CREAT | (constants.O_NOFOLLOW ?? 0)
  const file = openSync(list, flag)
  try {
    writeSync(file, `${begin}${PASSING_FILES}${lineEnd}`)
  } finally {
    closeSync(file)
  }
}
