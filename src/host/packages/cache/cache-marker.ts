/*
 * Reads, writes and compares the marker file that tells which release a cache folder holds.
 * Reading has three outcomes: a marker, undefined where there is none that can be used, and a
 * failure where the file is there but could not be read. Callers may replace an entry in the
 * second case but not in the third. Releases are compared by version and provenance, never by the
 * time of the fetch.
 */
import { join } from 'node:path'
import { z } from 'zod'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { type JsonTextRefusal, readJsonFile, writeJsonFile } from '#host/files/project-json.ts'
import type { RemoteArtifact } from '#host/packages/remote/remote-artifact.ts'

/**
 * An npm package always has a digest, a GitHub one may lack it, so code that needs a digest must
 * check for it first.
 */
const remoteCacheMarker = z.object({
  version: z.string(),
  provenance: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('npm'), integrity: z.string(), tarballUrl: z.string() }),
    z.object({ kind: z.literal('github'), commitSha: z.string(), integrity: z.string().optional() }),
  ]),
  /** ISO 8601. */
  fetchedAt: z.string(),
  /** Digest of the files as they were downloaded; absent where one of them is too large. */
  content: z.string().optional(),
  /** Paths of links that were left out. */
  links: z.array(z.string()).readonly().optional(),
})

/** Says what an entry of the cache holds. An entry without one counts as damaged. */
export type RemoteCacheMarker = Readonly<z.output<typeof remoteCacheMarker>>

/** What a marker must say of an artifact. */
export type MarkedRelease = Pick<RemoteCacheMarker, 'version' | 'provenance'>

type MarkerReadFailure = { readonly path: string; readonly cause: string }

export const MARKER_FILE_NAME = '.varn-package.json'

/** The digest counts where both know one. */
export function isSameRelease(a: MarkedRelease, b: MarkedRelease): boolean {
  const [one, other] = [a.provenance, b.provenance]
  if (a.version !== b.version) return false
  // A missing digest matches every other, so sameness does not carry over: a commit without a
  // digest is the same as that commit with `sha512-a` and with `sha512-b`, yet those two differ
  // from each other.
  const hasSameDigest =
    one.integrity === undefined || other.integrity === undefined || one.integrity === other.integrity
  if (one.kind === 'npm') return other.kind === 'npm' && hasSameDigest && one.tarballUrl === other.tarballUrl
  return other.kind === 'github' && hasSameDigest && one.commitSha === other.commitSha
}

export function markedReleaseOf(artifact: RemoteArtifact): MarkedRelease {
  const { sourceKind, version, integrity } = artifact
  switch (sourceKind) {
    case 'npm':
      return { version, provenance: { kind: 'npm', integrity: artifact.integrity, tarballUrl: artifact.tarballUrl } }
    case 'github': {
      // The key is left out when there is no digest, as in a marker that was stored without one.
      const digest = integrity === undefined ? {} : { integrity }
      return { version, provenance: { kind: 'github', commitSha: artifact.commitSha, ...digest } }
    }
    default:
      return assertNever(sourceKind)
  }
}

/** Undefined where there is none, or none that says anything. */
export function readCacheMarker(folder: string): Result<RemoteCacheMarker | undefined, MarkerReadFailure> {
  const path = join(folder, MARKER_FILE_NAME)
  const marker = readJsonFile(path, remoteCacheMarker)
  if (marker.kind === 'success') return marker
  const { kind, cause } = marker.error
  // Only an I/O error on a marker that is there is a failure. Were it given as undefined, the
  // entry would count as damaged, and a passing read error could cost a good package.
  return kind === 'io_error' && !isAbsent(path, cause)
    ? Result.failure({ path, cause: cause.message })
    : Result.success(undefined)
}

/**
 * An error without a code does not tell whether the file is missing, so the path itself is looked
 * at. With `ENOTDIR` something above the marker is not a folder, so no marker can be there. Any
 * other code counts as a failed read.
 */
function isAbsent(path: string, cause: Error): boolean {
  const code = errorCode(cause)
  return code === undefined ? statusOf(path) === undefined : code === 'ENOTDIR'
}

export const markerUnreadable = ({ path, cause }: MarkerReadFailure): string =>
  `The remote package cache marker ${path} could not be read: ${cause}`

/**
 * A refused write comes back as a message and is not thrown, so the caller has to look at the
 * result.
 */
export async function writeCacheMarker(folder: string, marker: RemoteCacheMarker): Promise<Result<undefined, string>> {
  const path = join(folder, MARKER_FILE_NAME)
  return Result.mapError(await writeJsonFile(path, marker), (refusal) => writeRefusalText(path, refusal))
}

function writeRefusalText(path: string, refusal: JsonTextRefusal): string {
  switch (refusal.kind) {
    case 'refused':
      return `Failed to write file: ${path}`
    case 'tooLarge': {
      const { sizeBytes, maxBytes } = refusal
      return `Failed to write file: ${path} would be ${sizeBytes} bytes, more than the ${maxBytes} bytes it can be read back with`
    }
    // JSON has no `NaN` or `Infinity`; `JSON.stringify` would turn them into `null` without a
    // word.
    case 'nonFiniteNumber':
      return `Failed to write file: ${path} cannot hold the number ${refusal.value} of "${refusal.key}"`
    default:
      return assertNever(refusal)
  }
}
