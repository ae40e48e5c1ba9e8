import { closeSync, constants, mkdirSync, openSync, realpathSync, writeSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { errorCode } from '#host/files/error-code.ts'
import { FolderLock, type LockPurpose } from '#host/files/folder-lock.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { readRegularFile } from '#host/files/regular-file.ts'

/**
 * The lock file and what a save puts beside the project for a moment. A commit that took them in would keep everybody
 * else from opening the project. What a save leaves for people, "varn-replaced", is not among them.
 */
const PASSING_FILES = 'varn-save*'

const MOST_BYTES = 1024 * 1024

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
  const gitDir = gitDirOf(projectDir)
  if (gitDir === undefined) return
  const list = join(gitDir, 'info/exclude')
  const text = textOf(list) ?? ''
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

/** That of the nearest repository around the folder. All worktrees of one have their list in common. */
function gitDirOf(projectDir: string): string | undefined {
  let folder = projectDir
  while (statusOf(join(folder, '.git')) === undefined) {
    const parent = dirname(folder)
    if (parent === folder) return undefined
    folder = parent
  }
  const entry = realpathSync.native(join(folder, '.git'))
  const [, named] = statusOf(entry)?.isFile() ? (/^gitdir: (.+)/.exec(textOf(entry) ?? '') ?? []) : []
  const gitDir = named === undefined ? entry : resolve(folder, named.trim())
  // Anything may stand under that name, and may lead anywhere.
  if (!statusOf(join(gitDir, 'HEAD'))?.isFile()) return undefined
  const common = textOf(join(gitDir, 'commondir'))
  return common === undefined ? gitDir : resolve(gitDir, common.trim())
}

/** Nothing where no file is. */
function textOf(path: string): string | undefined {
  try {
    const file = readRegularFile(path, MOST_BYTES)
    if (file.kind === 'success') return new TextDecoder().decode(file.value.bytes)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
  throw new Error(`This is no plain file: ${path}`)
}
