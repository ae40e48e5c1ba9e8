import { type BigIntStats, closeSync, fstatSync, lstatSync, openSync, realpathSync } from 'node:fs'
import { fileNameKey } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import { OPEN_IN_PLACE } from './regular-file.ts'

/** A folder by what it is, not only by its path: another one put in its place has another identity. */
export type DirectoryIdentity = {
  readonly canonicalPath: string
  readonly device: bigint
  readonly inode: bigint
}

/** Throws what the system refuses. */
export function readDirectoryIdentity(path: string): Result<DirectoryIdentity, 'notDirectory' | 'changed'> {
  const named = lstatSync(path, { bigint: true })
  if (!named.isDirectory()) return Result.failure('notDirectory')
  const folder = openSync(path, OPEN_IN_PLACE)
  try {
    const opened = fstatSync(folder, { bigint: true })
    const canonicalPath = realpathSync.native(path)
    const canonical = lstatSync(canonicalPath, { bigint: true })
    if (!opened.isDirectory() || !isSameEntry(named, opened) || !isSameEntry(opened, canonical)) {
      return Result.failure('changed')
    }
    return Result.success({ canonicalPath, device: opened.dev, inode: opened.ino })
  } finally {
    closeSync(folder)
  }
}

/** Needs exact numbers: those of Windows do not fit into a plain one. */
export const isSameEntry = (a: BigIntStats, b: BigIntStats): boolean => a.dev === b.dev && a.ino === b.ino

export const isSameDirectory = <Id>(a: DirectoryNumbers<Id>, b: DirectoryNumbers<Id>): boolean =>
  a.device === b.device && a.inode === b.inode

type DirectoryNumbers<Id> = { readonly device: Id; readonly inode: Id }

/**
 * macOS may give a name back with its letters composed in another way. There and on Windows the letter case of a folder
 * can change, and its earlier name still leads to it.
 */
export function isSamePath(a: string, b: string): boolean {
  const ignoresCase = process.platform === 'win32' || process.platform === 'darwin'
  return ignoresCase ? fileNameKey(a) === fileNameKey(b) : a.normalize('NFC') === b.normalize('NFC')
}

/** A folder that is gone, or cannot be reached, keeps its name. */
export function canonicalPathOf(folder: string): string {
  try {
    return realpathSync.native(folder)
  } catch {
    return folder
  }
}
