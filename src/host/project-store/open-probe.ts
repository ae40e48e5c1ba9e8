/*
 * Decides whether a folder opens as a project, and turns whatever goes wrong into a failure that
 * can be shown. One look checks the folder's identity, then its managed content, then its header,
 * then the identity again. Looks are repeated while the lock file shows that a save may have
 * disturbed them, until one succeeds, one was undisturbed or the time is up.
 */
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { OpenFailure } from '#core/contract/project-channels.ts'
import { isSameDirectory, isSamePath, readDirectoryIdentity } from '#host/files/directory-identity.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { lockFileOf } from '#host/files/folder-lock.ts'
import { checkManagedContent, ProjectAccessError } from './managed-content.ts'
import { openFailure } from './open-failure.ts'
import { readProjectHeader } from './project-header.ts'

type OpenProbeOutcome =
  | {
      readonly kind: 'open'
      /** Canonical. */
      readonly targetPath: string
    }
  | OpenFailure

/**
 * Checked only after a look, so the whole call can take somewhat longer.
 */
const SAVE_WAIT_MS = 3000
const SAVE_POLL_MS = 50

/**
 * Whether the folder can be opened as a project. It takes no lock, so it may look while a save swaps its files in and
 * find half of them; a refusal counts only when no save was under way.
 */
export async function probeProjectDirectory(path: string): Promise<OpenProbeOutcome> {
  const targetPath = resolve(path)
  const isLocked = () => existsSync(lockFileOf(targetPath))
  const deadline = performance.now() + SAVE_WAIT_MS
  let wasLocked = isLocked()
  for (;;) {
    const outcome = await probeOnce(targetPath)
    const isStillLocked = isLocked()
    // The lock must be absent both before and after the look. If a save ends during it, the
    // refusal may rest on half-replaced files: the first value is true, the second false, and one
    // more look follows.
    const isSettled = !wasLocked && !isStillLocked
    if (outcome.kind === 'open' || isSettled || performance.now() > deadline) return outcome
    wasLocked = isStillLocked
    await setTimeout(SAVE_POLL_MS)
  }
}

async function probeOnce(path: string): Promise<OpenProbeOutcome> {
  try {
    return await inspectProject(path)
  } catch (error) {
    return failureOf(error, path)
  }
}

async function inspectProject(path: string): Promise<OpenProbeOutcome> {
  const changed = openFailure('changedDuringCheck', 'Project path changed while it was inspected', { path })
  // Kept for comparison at the end: another folder may take over the path while the content is
  // being read.
  const before = readDirectoryIdentity(path)
  if (before.kind === 'failure') {
    if (before.error === 'changed') return changed
    return openFailure('notPlainDirectory', 'Project path is not a regular directory', { path })
  }
  const { canonicalPath } = before.value
  if (!isSamePath(canonicalPath, path)) {
    return openFailure('notPlainDirectory', 'Project path is not canonical', { path })
  }

  // Comes before the header, so that an interrupted save is reported as such and not as a missing
  // project file. Its refusals are thrown and become failures in the caller.
  await checkManagedContent(canonicalPath)
  const headerFailure = readProjectHeader(canonicalPath)
  if (headerFailure !== undefined) return headerFailure

  const after = readDirectoryIdentity(path)
  const isSame = after.kind === 'success' && isSameDirectory(after.value, before.value)
  return isSame ? { kind: 'open', targetPath: canonicalPath } : changed
}

/**
 * An interrupted save brings its own localization, the other refusals get theirs from their kind,
 * and an unexpected error has only its message.
 */
function failureOf(error: unknown, path: string): OpenFailure {
  if (error instanceof ProjectAccessError) {
    const { message, reason } = error
    if (reason.kind === 'interruptedSave') return { kind: 'failure', message, localization: reason.localization }
    return openFailure(reason.kind, message, { path: reason.path })
  }
  if (fileFailureKindOf(error) === 'missing') {
    return openFailure('directoryMissing', `Project directory is missing: ${path}`, { path })
  }
  return { kind: 'failure', message: error instanceof Error ? error.message : 'Project open probe failed' }
}
