import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import type { MessageLocalization } from '#core/contract/project-channels.ts'
import { isSameDirectory, isSamePath, readDirectoryIdentity } from '#host/files/directory-identity.ts'
import { isInside } from '#host/files/guarded-file.ts'
import { inSlices } from '#host/files/in-slices.ts'
import { projectEntryBudget, type TreeEntry, treeEntries } from '#host/files/tree-fingerprint.ts'
import { MANAGED_ENTRIES } from './managed-entries.ts'
import type { OpenFailureKind } from './open-failure.ts'
import { detectInterruptedSave } from './save/save-backup-state.ts'

/** The content of a folder keeps it from being opened as a project. */
export class ProjectAccessError extends Error {
  readonly reason: AccessRefusal

  constructor(message: string, reason: AccessRefusal) {
    super(message)
    this.reason = reason
  }
}

type AccessRefusal =
  | { readonly kind: Extract<OpenFailureKind, 'notPlainContent' | 'changedDuringCheck'>; readonly path: string }
  | { readonly kind: 'interruptedSave'; readonly localization: MessageLocalization }

/**
 * Throws unless everything that belongs to the project is made of plain files and folders inside it: a link would let
 * the project read, and the next save replace, what the user never gave to it.
 */
export async function checkManagedContent(root: string): Promise<void> {
  if (!isSamePath(realpathSync.native(root), root)) throw new Error('Project root must already be canonical')
  const interrupted = await detectInterruptedSave(root)
  if (interrupted !== undefined) {
    const { message, messageKey, params } = interrupted
    throw new ProjectAccessError(message, { kind: 'interruptedSave', localization: { messageKey, params } })
  }
  await inSlices(checkEntries(root))
}

function* checkEntries(root: string): Generator<undefined, void> {
  // One more than the limit, which is therefore exceeded when nothing is left.
  const budget = { remaining: projectEntryBudget().remaining + 1 }
  for (const name of MANAGED_ENTRIES) {
    for (const entry of treeEntries({ path: join(root, name), relativePath: name, budget })) {
      if (budget.remaining === 0) throw new Error('Project managed content exceeds its entry limit')
      checkManagedEntry(root, entry)
      yield
    }
  }
}

function checkManagedEntry(root: string, { path, status }: TreeEntry): void {
  if (status.isSymbolicLink()) {
    throw notPlain('Project managed content must not contain symbolic links', path)
  }
  // A file below a canonical folder is where its path says, so that only folders need the expensive look.
  if (status.isFile()) return
  if (!status.isDirectory()) {
    throw notPlain('Project managed content must contain only directories and regular files', path)
  }
  const identity = readDirectoryIdentity(path)
  if (identity.kind === 'failure' || !isSameDirectory(identity.value, { device: status.dev, inode: status.ino })) {
    const reason = { kind: 'changedDuringCheck', path } as const
    throw new ProjectAccessError('Project managed content changed during authorization', reason)
  }
  if (!isInside(root, identity.value.canonicalPath)) {
    throw notPlain('Project managed content escapes the authorized project root', path)
  }
}

const notPlain = (message: string, path: string): ProjectAccessError =>
  new ProjectAccessError(message, { kind: 'notPlainContent', path })
