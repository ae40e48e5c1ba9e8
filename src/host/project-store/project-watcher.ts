import { type FSWatcher, statSync, watch } from 'node:fs'
import { basename, join, sep } from 'node:path'
import type { CapabilityOwner } from '#host/files/directory-capabilities.ts'
import { errorCode } from '#host/files/error-code.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { MANAGED_ENTRIES } from './managed-entries.ts'
import { type FolderRecord, isSameContent } from './save/folder-record.ts'
import type { KnownState } from './save/known-state.ts'

type WatchedProject = {
  /** Canonical. */
  readonly projectDir: string
  readonly knownState: KnownState
  /** Somebody else has changed the project or taken its folder away, or it is as known again. Once for each new state. */
  onChange(isKnown: boolean, isGone: boolean): void
}

/** One watch for each project capability of a window. */
export class ProjectWatcher {
  private readonly watches = new Map<CapabilityOwner, Map<string, ProjectWatch>>()

  /** Takes the place of an earlier watch for the same capability. */
  start(owner: CapabilityOwner, capabilityId: string, project: WatchedProject): void {
    this.stop(owner, capabilityId)
    const ofOwner = this.watches.get(owner) ?? new Map<string, ProjectWatch>()
    this.watches.set(owner, ofOwner.set(capabilityId, new ProjectWatch(project)))
  }

  /** False when there is no such watch. */
  stop(owner: CapabilityOwner, capabilityId: string): boolean {
    const ofOwner = this.watches.get(owner)
    ofOwner?.get(capabilityId)?.close()
    return ofOwner?.delete(capabilityId) ?? false
  }

  /** For a window that has gone. */
  stopAll(owner: CapabilityOwner): void {
    for (const projectWatch of this.watches.get(owner)?.values() ?? []) projectWatch.close()
    this.watches.delete(owner)
  }
}

const QUIET_MS = 300
/** Where the system cannot say that something has changed. */
const POLL_MS = 5000

/**
 * Linux watches each file for a recursive watch, and tens of thousands of rows would use up all that it allows. Windows
 * cannot rename a folder while one inside it is watched, and a save does.
 */
const WATCHES_EACH_FOLDER = process.platform === 'linux'

/** What the system reports is only a sign to look: it does not say who wrote, nor whether anything is different now. */
class ProjectWatch {
  private readonly project: WatchedProject
  private readonly endListening: () => void
  /** By inode and path: after a save the same paths lead to new folders. */
  private readonly watchers = new Map<string, FSWatcher>()
  private canWatch = true
  private timer: NodeJS.Timeout | undefined
  private isLooking = false
  private isClosed = false
  private told: (FolderRecord & { readonly isGone: boolean }) | undefined
  /** Somebody who was told of a change must also hear when it is gone or known, as at the end of a merge. */
  private owesAllClear = false

  constructor(project: WatchedProject) {
    this.project = project
    this.endListening = project.knownState.onOutcome((isKept) => {
      if (isKept) this.told = undefined
      // A refusal tells of changes too.
      else this.owesAllClear = true
      this.lookIn(QUIET_MS)
    })
    this.lookIn(0)
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.timer)
    this.endListening()
    this.closeWatchers()
  }

  private lookIn(delay: number): void {
    clearTimeout(this.timer)
    if (!this.isClosed) this.timer = setTimeout(() => this.look(), delay).unref()
  }

  private async look(): Promise<void> {
    if (this.isLooking) return this.lookIn(QUIET_MS)
    this.isLooking = true
    const { projectDir, knownState, onChange } = this.project
    const found = await knownState.compare(projectDir).catch(() => undefined)
    this.isLooking = false
    if (this.isClosed) return
    if (found === undefined) return this.lookIn(POLL_MS)

    const { record, isKnown } = found
    const isGone = !isKnown && statusOf(projectDir) === undefined
    const isTold = this.told?.isGone === isGone && isSameContent(record, this.told)
    const isNews = isKnown ? this.owesAllClear : !isTold
    this.told = isKnown ? undefined : { ...record, isGone }
    this.owesAllClear = !isKnown
    this.watchFolders(record)
    if (isNews) onChange(isKnown, isGone)
  }

  private watchFolders(record: FolderRecord): void {
    if (!this.canWatch) {
      this.lookIn(POLL_MS)
      return
    }
    try {
      const folders = new Map(foldersToWatch(this.project.projectDir, record))
      for (const key of this.watchers.keys()) if (!folders.has(key)) this.endWatch(key)
      const newFolders = [...folders].filter(([key]) => !this.watchers.has(key))
      for (const [key, path] of newFolders) this.watchers.set(key, this.watchFolder(key, path))
      // What changed in them before they were watched shows only to another look.
      if (newFolders.length > 0) this.lookIn(QUIET_MS)
    } catch (error) {
      // A folder may have gone again. Any other failure, such as too many watches, would only come back.
      this.canWatch = errorCode(error) === 'ENOENT'
      this.pollInstead()
    }
  }

  private watchFolder(key: string, path: string): FSWatcher {
    const isRoot = path === this.project.projectDir
    const watcher = watch(path, { persistent: false, recursive: !WATCHES_EACH_FOLDER }, (event, name) => {
      // The watch ends with its folder, and a new one in its place may get the same inode.
      if (event === 'rename' && name === basename(path)) this.endWatch(key)
      if (!isRoot || name === null || isOfProject(path, name)) this.lookIn(QUIET_MS)
    })
    return watcher.on('error', () => this.pollInstead())
  }

  private endWatch(key: string): void {
    this.watchers.get(key)?.close()
    this.watchers.delete(key)
  }

  private pollInstead(): void {
    this.closeWatchers()
    this.lookIn(POLL_MS)
  }

  private closeWatchers(): void {
    for (const watcher of this.watchers.values()) watcher.close()
    this.watchers.clear()
  }
}

function* foldersToWatch(projectDir: string, { entries }: FolderRecord): Generator<[key: string, path: string]> {
  yield [`${statSync(projectDir, { bigint: true }).ino} .`, projectDir]
  if (!WATCHES_EACH_FOLDER) return
  for (const [relativePath, { isFolder, inode }] of entries) {
    if (isFolder) yield [`${inode} ${relativePath}`, join(projectDir, relativePath)]
  }
}

/** Not the user's own files beside the project, nor those of a save. A folder that is deleted reports its own name. */
function isOfProject(projectDir: string, name: string): boolean {
  const [entry = ''] = name.split(sep)
  return entry === basename(projectDir) || MANAGED_ENTRIES.some((managed) => managed === entry)
}
