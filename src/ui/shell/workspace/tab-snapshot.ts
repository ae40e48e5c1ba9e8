import type { Project } from '#core/model/project/project.ts'

/** One open project, never changed in place. */
export type TabSnapshot = {
  /** The host's name for the project's folder, under which it is read and saved. */
  readonly projectId: string
  /** Of the project's folder; only shown and compared. */
  readonly projectPath: string
  readonly projectName: string
  /** Null while nothing is loaded. */
  readonly _project: Project | null
  /** Counts the edits. */
  readonly dirtyVersion: number
  /** The `dirtyVersion` that is on disk. */
  readonly savedVersion: number
  /** While it is being saved or read again. */
  readonly busy: boolean
  /** Where the window goes when the tab becomes active. */
  readonly lastRoute: string
}

export const TabSnapshot = {
  isUnsaved: ({ dirtyVersion, savedVersion }: TabSnapshot): boolean => dirtyVersion !== savedVersion,
}
