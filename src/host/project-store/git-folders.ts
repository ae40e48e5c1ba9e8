import { realpathSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { errorCode } from '#host/files/error-code.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { readRegularFile } from '#host/files/regular-file.ts'

type GitFolders = {
  /** Of this working copy alone. */
  readonly own: string
  /** What all worktrees of a repository share. */
  readonly common: string
}

/** Those of the nearest repository around the folder. */
export function gitFoldersOf(projectDir: string): GitFolders | undefined {
  let folder = projectDir
  while (statusOf(join(folder, '.git')) === undefined) {
    const parent = dirname(folder)
    if (parent === folder) return undefined
    folder = parent
  }
  const entry = realpathSync.native(join(folder, '.git'))
  const [, named] = statusOf(entry)?.isFile() ? (/^gitdir: (.+)/.exec(textIn(entry) ?? '') ?? []) : []
  const own = named === undefined ? entry : resolve(folder, named.trim())
  // Anything may stand under that name, and may lead anywhere.
  if (!statusOf(join(own, 'HEAD'))?.isFile()) return undefined
  const common = textIn(join(own, 'commondir'))
  return { own, common: common === undefined ? own : resolve(own, common.trim()) }
}

const MOST_BYTES = 1024 * 1024

/** Nothing where no file is. */
export function textIn(path: string): string | undefined {
  try {
    const file = readRegularFile(path, MOST_BYTES)
    if (file.kind === 'success') return new TextDecoder().decode(file.value.bytes)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
  throw new Error(`This is no plain file: ${path}`)
}

/** Git has been killed, or somebody is still writing the message of a commit. */
const ABANDONED_MS = 60_000

/** Whether Git is changing files around the folder. Who replaces them meanwhile gets a mixture of both. */
export function isGitAtWork(projectDir: string): boolean {
  try {
    const git = gitFoldersOf(projectDir)
    const lock = git && statusOf(join(git.own, 'index.lock'))
    return lock !== undefined && Date.now() - Number(lock.mtimeMs) < ABANDONED_MS
  } catch {
    // What cannot be read there is no reason to wait.
    return false
  }
}

/** Changes with everything that Git stages, commits, checks out or stashes. */
export function gitStateOf(projectDir: string): string {
  try {
    const git = gitFoldersOf(projectDir)
    if (git === undefined) return ''
    const files = [join(git.own, 'index'), join(git.own, 'HEAD'), join(git.common, 'refs/stash')]
    return files
      .map(statusOf)
      .map((status) => (status ? `${status.ino} ${status.mtimeMs} ${status.size}` : 'none'))
      .join(', ')
  } catch {
    return ''
  }
}
