import {
  chmodSync,
  chownSync,
  closeSync,
  fsyncSync,
  linkSync,
  lstatSync,
  mkdirSync,
  openSync,
  renameSync,
  rmdirSync,
  type Stats,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'

/** Everything through which a save changes the disk: tests let each single step fail. */
export type SaveDisk = {
  /** Makes a new file. What stands there already, a link too, is an error. */
  write(path: string, content: string | Uint8Array): void
  /** Lets the content of a file survive a power cut. */
  flush(path: string): Promise<void>
  /** The same for what was made, renamed and removed in a folder, on systems that can. Fails nowhere. */
  flushFolder(path: string): void
  /** Gives a new file or folder the rights and the group of another, as far as the system allows. Fails nowhere. */
  copyRights(from: Pick<Stats, 'gid' | 'mode'>, path: string): void
  link(existing: string, path: string): void
  rename(from: string, to: string): void
  /** A file or a link. */
  remove(path: string): void
  mkdir(path: string): void
  /** An empty folder. */
  rmdir(path: string): void
}

export const SAVE_DISK: SaveDisk = {
  write: (path, content) => writeFileSync(path, content, { flag: 'wx' }),

  async flush(path) {
    // Windows flushes only what is open for writing.
    const file = await open(path, 'r+')
    await file.sync().finally(() => file.close())
  },

  flushFolder(path) {
    try {
      const folder = openSync(path, 'r')
      try {
        fsyncSync(folder)
      } finally {
        closeSync(folder)
      }
    } catch {}
  },

  copyRights({ gid, mode }, path) {
    try {
      const current = lstatSync(path)
      if (current.gid !== gid) chownSync(path, current.uid, gid)
    } catch {}
    try {
      // After the group, whose change can take rights away.
      if (lstatSync(path).mode !== mode) chmodSync(path, mode)
    } catch {}
  },

  link: linkSync,
  rename: renameSync,
  remove: unlinkSync,
  mkdir: (path) => mkdirSync(path),
  rmdir: (path) => rmdirSync(path),
}
