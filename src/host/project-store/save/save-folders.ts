import { join } from 'node:path'

type SaveFolders = {
  /** Holds the whole new state until it is swapped in. */
  readonly stagingDir: string
  /** Stands only while old and new state change places: whoever finds it later finds an interrupted save. */
  readonly backupDir: string
  /** What a finished save has still to delete. */
  readonly discardedDir: string
  /** A single file of the replaced state, before it is deleted. */
  readonly aside: string
  /** The replaced state, where others have written into it at the moment of the swap. Belongs to the user. */
  readonly replacedDir: string
}

/** Without a dot in front, because people look for these folders in a file manager after a crash. */
export const saveFoldersOf = (projectDir: string): SaveFolders => ({
  stagingDir: join(projectDir, 'varn-save-staging'),
  backupDir: join(projectDir, 'varn-save-backup'),
  discardedDir: join(projectDir, 'varn-save-staging-old'),
  aside: join(projectDir, 'varn-save-staging', 'aside'),
  replacedDir: join(projectDir, 'varn-replaced'),
})
