/*
 * Brings a staged package folder into its place in the cache under a folder lock. The marker of
 * the entry is read again once the lock is held, and a decision follows from it: use the entry,
 * read from the staged folder, move only the marker, or swap the whole folder. Renames carry the
 * decision out before the lock is released, and a folder that was swapped out is deleted
 * afterwards. `assertAuthorized` is asked again after each wait and before each move, and what it
 * throws is not made into a failure message here.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, renameSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { errorText } from '#core/values/errors/error-text.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { moveFailureKindOf, withFileRemedy } from '#host/files/file-failure-kind.ts'
import { FolderLock } from '#host/files/folder-lock.ts'
import { patiently } from '#host/files/patiently.ts'
import type { CachedArtifact } from './cache-lookup.ts'
import {
  isSameRelease,
  MARKER_FILE_NAME,
  type MarkedRelease,
  markerUnreadable,
  type RemoteCacheMarker,
  readCacheMarker,
} from './cache-marker.ts'

type StagedArtifact = {
  /**
   * May lack a digest, and then an entry with any digest can match it.
   */
  readonly expected: MarkedRelease
  /** What the entry held when the download began. */
  readonly staleMarker: RemoteCacheMarker | undefined
  /** Where the package belongs; the folder above exists. */
  readonly packageCacheDir: string
  /** In the cache too, with the marker in place. */
  readonly stagingDir: string
  /**
   * The digest is required here, because the `CachedArtifact` that is given back must have one.
   */
  readonly stagedMarker: RemoteCacheMarker & { readonly provenance: { readonly integrity: string } }
  /** Of the pins whose packages must stay as they are. */
  readonly keptMarkers: readonly MarkedRelease[]
  /** Whether the staged files are those that the entry had then. */
  readonly holdsStaleFiles: boolean
  /** Throws when nothing must change any more. */
  assertAuthorized(): void
}

type Decision =
  | { readonly kind: 'useCurrent'; readonly integrity: string }
  | { readonly kind: 'updateMarker' }
  /** Only this operation reads it. */
  | { readonly kind: 'useStaged' }
  | { readonly kind: 'replace' }

/**
 * Puts a downloaded package into the cache, while no other program does the same, and gives the folder to read it from.
 * A failure is a message.
 */
export async function commitRemoteCacheEntry(
  lockFolder: string,
  staged: StagedArtifact,
): Promise<Result<CachedArtifact, string>> {
  const { assertAuthorized, stagingDir } = staged
  assertAuthorized()
  const lock = await FolderLock.acquire(lockFolder, 'packageCache')
  if (lock.kind === 'failure') {
    // Time has passed while waiting for the lock. If the permission is gone by now, that is thrown
    // instead of the lock failure.
    assertAuthorized()
    return Result.failure(`Failed to acquire remote package cache commit lock: ${lock.error.message}`)
  }
  // Stands beside the staged folder, and so in the cache, because a rename cannot cross file
  // systems. The random part keeps the name from meeting an older backup.
  const staleBackupDir = `${stagingDir}-old-${randomUUID()}`
  const { value: committed, lockReleaseFailure } = await lock.value.hold(async () => {
    assertAuthorized()
    return Result.flatMap(settleStagedArtifact(staged), (decision) => carryOut(decision, staged, staleBackupDir))
  })
  // Runs after the lock is released, so that others need not wait for the deletion. `force` covers
  // the decisions that made no backup, and a backup that cannot be deleted does not spoil the
  // commit.
  await rm(staleBackupDir, { recursive: true, force: true }).catch(() => {})
  if (lockReleaseFailure === undefined) return committed
  const { message } = lockReleaseFailure
  // A lock that could not be released makes even a finished commit a failure, although the package
  // may already be in place.
  return Result.failure(committed.kind === 'failure' ? `${committed.error}; ${message}` : message)
}

/** Looks again under the lock, because another program may have stored a package since the download began. */
function settleStagedArtifact(staged: StagedArtifact): Result<Decision, string> {
  const { expected, staleMarker, packageCacheDir, stagedMarker, keptMarkers, holdsStaleFiles } = staged
  const read = readCacheMarker(packageCacheDir)
  if (read.kind === 'failure') return Result.failure(markerUnreadable(read.error))
  const current = read.value
  // No usable marker means that the entry is missing or damaged, so there is nothing to protect.
  if (current === undefined) return Result.success({ kind: 'replace' })
  const { integrity } = current.provenance
  // Another program may have stored the same release already. An entry without a digest is not
  // taken, even if the rest matches, because the result needs one.
  if (integrity !== undefined && isSameRelease(current, expected)) {
    return Result.success({ kind: 'useCurrent', integrity })
  }
  // Only the entry seen when the download began may be changed. If there was none then, or it has
  // another marker now, somebody else has written it.
  if (staleMarker === undefined || !isSameMarker(current, staleMarker)) {
    return Result.failure('A valid cache entry appeared concurrently with different provenance')
  }
  // A pin that matches the current entry still needs it. With the same files on both sides and a
  // staged marker that satisfies each such pin, moving the marker is enough; `every` also holds
  // when no pin matches. Otherwise one such pin is enough to leave the entry alone, and the new
  // package is read from the staged folder.
  const kept = keptMarkers.filter((marker) => isSameRelease(marker, current))
  if (holdsStaleFiles && kept.every((marker) => isSameRelease(marker, stagedMarker))) {
    return Result.success({ kind: 'updateMarker' })
  }
  return Result.success({ kind: kept.length > 0 ? 'useStaged' : 'replace' })
}

/**
 * `fetchedAt` does not count. The provenance is compared as text, so the order of its keys does.
 */
const isSameMarker = (a: RemoteCacheMarker, b: RemoteCacheMarker): boolean =>
  a.version === b.version && JSON.stringify(a.provenance) === JSON.stringify(b.provenance)

function carryOut(decision: Decision, staged: StagedArtifact, staleBackupDir: string): Result<CachedArtifact, string> {
  const { packageCacheDir, stagingDir, stagedMarker, assertAuthorized } = staged
  const { integrity } = stagedMarker.provenance
  switch (decision.kind) {
    case 'useCurrent':
      return Result.success({ packageCacheDir, integrity: decision.integrity })
    case 'useStaged':
      return Result.success({ packageCacheDir: stagingDir, integrity })
    case 'updateMarker':
      return Result.map(
        tryMoving('Failed to update the remote package cache marker', assertAuthorized, () =>
          renameSync(join(stagingDir, MARKER_FILE_NAME), join(packageCacheDir, MARKER_FILE_NAME)),
        ),
        () => ({ packageCacheDir, integrity }),
      )
    case 'replace':
      return Result.map(
        tryMoving('Failed to replace the remote package cache entry', assertAuthorized, () =>
          replaceFolder(packageCacheDir, stagingDir, staleBackupDir),
        ),
        () => ({ packageCacheDir, integrity }),
      )
    default:
      return assertNever(decision)
  }
}

/**
 * The first check stands outside the `try`, so that its error is not reported as a failed move.
 * The second one lets a lost permission go before the error of the move.
 */
function tryMoving(problem: string, assertAuthorized: () => void, move: () => void): Result<undefined, string> {
  assertAuthorized()
  try {
    patiently(move)
    return Result.success()
  } catch (error) {
    assertAuthorized()
    return Result.failure(withFileRemedy(`${problem}: ${errorText(error)}`, moveFailureKindOf(error)))
  }
}

function replaceFolder(folder: string, replacement: string, backup: string): void {
  const hadFolder = existsSync(folder)
  // Between the two renames the entry does not exist, which is why the lock must be held. If the
  // second rename fails, the old folder is put back and the first error goes on.
  if (hadFolder) renameSync(folder, backup)
  try {
    renameSync(replacement, folder)
  } catch (error) {
    if (hadFolder) renameSync(backup, folder)
    throw error
  }
}
