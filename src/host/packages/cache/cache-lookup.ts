/*
 * Tells from the markers in the cache whether a package is already there, without changing
 * anything. `lookupRemoteCacheEntry` starts from a pin and accepts only an entry with exactly its
 * digest. `inspectCacheEntry` starts from a path and a release, first makes sure that links do not
 * lead out of the root, and then says whether the entry can be used or may be replaced. In both,
 * an unreadable marker is a failure and not a missing package.
 */
import { realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { isInside, statusOf } from '#host/files/guarded-file.ts'
import {
  isSameRelease,
  type MarkedRelease,
  markedReleaseOf,
  markerUnreadable,
  type RemoteCacheMarker,
  readCacheMarker,
} from './cache-marker.ts'
import { cacheEntryPath } from './cache-paths.ts'

export type CacheLookup =
  | { readonly kind: 'hit'; readonly packageCacheDir: string; readonly fetchedAt: string }
  /** Nothing is there, or something else than the pin names. */
  | { readonly kind: 'miss' | 'unmatched'; readonly packageCacheDir: string }

type CacheLookupFailure =
  | { readonly kind: 'invalidLockEntry'; readonly detail: string }
  | { readonly kind: 'cacheMarkerUnreadable'; readonly path: string; readonly cause: string }

/** The cached package of a pin. Costs no request, and needs a read boundary that takes in the cache. */
export function lookupRemoteCacheEntry(
  cacheRoot: string,
  entry: ProjectLockEntry,
): Result<CacheLookup, CacheLookupFailure> {
  const path = cacheEntryPath(cacheRoot, entry)
  // A pin that gives no valid path ends here, before anything is read.
  if (path.kind === 'failure') return Result.failure({ kind: 'invalidLockEntry', detail: path.error })
  const packageCacheDir = path.value
  const marker = readCacheMarker(packageCacheDir)
  if (marker.kind === 'failure') return Result.failure({ kind: 'cacheMarkerUnreadable', ...marker.error })
  // A folder with a damaged marker is a miss too, since `readCacheMarker` gives undefined for
  // both.
  if (marker.value === undefined) return Result.success({ kind: 'miss', packageCacheDir })
  const { fetchedAt, provenance } = marker.value
  // `isSameRelease` lets a missing digest match any other, so the digests are compared strictly as
  // well. A marker without one does not match a pin that has `sha512-a`.
  const isPinned = provenance.integrity === entry.integrity && isSameRelease(marker.value, markedReleaseOf(entry))
  return Result.success(isPinned ? { kind: 'hit', packageCacheDir, fetchedAt } : { kind: 'unmatched', packageCacheDir })
}

/** An entry of the cache that can be read. */
export type CachedArtifact = { readonly packageCacheDir: string; readonly integrity: string }

/**
 * `reusable` has the digest in `cache` as a plain string, so nobody has to check the optional one
 * of the marker again.
 */
export type CacheInspection =
  | { readonly kind: 'absent' }
  | { readonly kind: 'reusable'; readonly cache: CachedArtifact; readonly marker: RemoteCacheMarker }
  /** The entry is damaged when it has no marker. */
  | { readonly kind: 'replaceable'; readonly staleMarker: RemoteCacheMarker | undefined }

/** What stands in the way of a download, or makes it needless. A failure is a message. */
export function inspectCacheEntry(
  cacheRoot: string,
  entryPath: string,
  expected: MarkedRelease,
): Result<CacheInspection, string> {
  const folder = canonicalParent(cacheRoot, entryPath)
  if (folder.kind === 'failure') return folder
  if (folder.value === undefined) return Result.success({ kind: 'absent' })
  try {
    // Only the folder above is resolved; the last name is added as it was given, because the entry
    // itself may not exist yet.
    const packageCacheDir = join(folder.value, basename(entryPath))
    // Something that is not a folder counts as absent too.
    if (!statusOf(packageCacheDir)?.isDirectory()) return Result.success({ kind: 'absent' })
    const marker = readCacheMarker(packageCacheDir)
    if (marker.kind === 'failure') return Result.failure(markerUnreadable(marker.error))
    // An entry without a digest is replaceable even when version and source match. Its marker goes
    // along, so that a commit can tell whether the entry has changed since.
    const integrity = marker.value?.provenance.integrity
    return Result.success(
      marker.value !== undefined && integrity !== undefined && isSameRelease(marker.value, expected)
        ? { kind: 'reusable', cache: { packageCacheDir, integrity }, marker: marker.value }
        : { kind: 'replaceable', staleMarker: marker.value },
    )
  } catch (error) {
    return Result.failure(`Failed to inspect remote package cache entry: ${errorText(error)}`)
  }
}

/** Undefined where it does not exist yet. */
function canonicalParent(cacheRoot: string, entryPath: string): Result<string | undefined, string> {
  try {
    // Both sides are resolved, so the root may itself be reached through a link. If `npm` in the
    // cache links to a folder elsewhere, the parent resolves to that folder and is refused.
    const root = realpathSync.native(cacheRoot)
    const parent = realpathSync.native(dirname(entryPath))
    return isInside(root, parent)
      ? Result.success(parent)
      : Result.failure('Remote package cache path resolves outside its root')
  } catch (error) {
    // Either the root or the parent may be missing; both mean that nothing is cached yet. Other
    // errors, such as a denied access, must not pass for an empty cache.
    return errorCode(error) === 'ENOENT'
      ? Result.success(undefined)
      : Result.failure(`Failed to inspect remote package cache directory: ${errorText(error)}`)
  }
}
