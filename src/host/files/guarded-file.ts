import {
  closeSync,
  constants,
  type Dirent,
  fstatSync,
  lstatSync,
  openSync,
  readFileSync,
  realpathSync,
  type Stats,
} from 'node:fs'
import { isAbsolute, join, relative, sep } from 'node:path'

/** Files of a folder that others may change, or put links into, while it is read. */
type GuardedFolder = {
  readonly realRoot: string
  /** What an entry is called in refusals, such as "Catalog entry". */
  readonly subject: string
  /** What goes on meanwhile, such as "reading". */
  readonly activity: string
}

/** Should a link have taken the file's place just now. Windows has no such flag. */
const READ_NO_LINK = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)

/**
 * Bytes of a regular file inside the folder, whole and reached without links; throws otherwise. `entry` is the status
 * that the caller has just read.
 */
export function readGuardedFile(
  { realRoot, subject, activity }: GuardedFolder,
  path: string,
  entry = statusOf(path),
): Buffer {
  if (!entry?.isFile()) throw new Error(`${subject} must be a regular non-symlink file: ${path}`)
  const realPath = realpathSync.native(path)
  if (!isInside(realRoot, realPath)) throw new Error(`${subject} escapes its root: ${path}`)
  const file = openSync(realPath, READ_NO_LINK)
  try {
    const status = fstatSync(file)
    if (!status.isFile() || realpathSync.native(path) !== realPath) {
      throw new Error(`${subject} identity changed while ${activity}: ${path}`)
    }
    const bytes = readFileSync(file)
    if (bytes.length !== status.size) throw new Error(`${subject} size changed while ${activity}: ${path}`)
    return bytes
  } finally {
    closeSync(file)
  }
}

/** Throws unless the path is a directory inside the root, reached without links. */
export function requireInnerDirectory(realRoot: string, subject: string, path: string): void {
  if (!statusOf(path)?.isDirectory()) throw new Error(`${subject} must be a non-symlink directory: ${path}`)
  if (!isInside(realRoot, realpathSync.native(path))) throw new Error(`${subject} escapes its root: ${path}`)
}

/** Of the entry itself, where it is a link; undefined where nothing is. */
export const statusOf = (path: string): Stats | undefined => lstatSync(path, { throwIfNoEntry: false })

/**
 * What an entry of a listed folder is. Windows lists all that OneDrive and its like keep in step as links, so that only
 * the entry itself tells.
 */
export const typeOfEntry = (entry: Dirent): Pick<Dirent, 'isDirectory' | 'isFile' | 'isSymbolicLink'> =>
  (entry.isSymbolicLink() ? statusOf(join(entry.parentPath, entry.name)) : undefined) ?? entry

/** Of canonical paths; the root itself is inside. */
export function isInside(realRoot: string, realPath: string): boolean {
  const path = relative(realRoot, realPath)
  return !isAbsolute(path) && path.split(sep)[0] !== '..'
}
