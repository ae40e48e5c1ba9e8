import type { RegistryFailureReason } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { Result } from '#core/values/result.ts'
import { type PackageClients, populateRemotePackageCache } from './populate-cache.ts'

/** Brings the package of a pin into the cache, where a lookup of the same entry finds it. */
export type PinnedPackageFetcher = (
  cacheRoot: string,
  entry: ProjectLockEntry,
) => Promise<Result<PinnedPackage, PinnedFetchFailure>>

type PinnedPackage = {
  /** Digest of what is in the cache now. */
  readonly recordedIntegrity: string
}

export type PinnedFetchFailure =
  | UnverifiedTarball
  /** `cause` is an English sentence. */
  | { readonly kind: 'fetchFailed'; readonly cause: string; readonly reason?: RegistryFailureReason }

/** The pin names another address than the one where the registry keeps the release. */
type UnverifiedTarball = {
  readonly kind: 'tarballUrlUnverified'
  readonly tarballUrl: string
  readonly expectedUrl: string
}

export const createPinnedPackageFetcher =
  (clients: PackageClients): PinnedPackageFetcher =>
  async (cacheRoot, entry) => {
    const unverified = unverifiedTarball(clients, entry)
    if (unverified !== undefined) return Result.failure(unverified)
    const populated = await populateRemotePackageCache({
      cacheRoot,
      artifact: entry,
      clients,
      signal: new AbortController().signal,
      read: ({ integrity }) => ({ recordedIntegrity: integrity }),
    })
    return Result.mapError(populated, ({ message, reason }) => ({
      kind: 'fetchFailed',
      cause: message,
      ...(reason !== undefined && { reason }),
    }))
  }

/** While no registry is set, nothing is fetched from any. */
function unverifiedTarball({ registry }: PackageClients, entry: ProjectLockEntry): UnverifiedTarball | undefined {
  if (entry.sourceKind !== 'npm') return undefined
  const { tarballUrl } = entry
  const expectedUrl = registry.tarballUrlOf(entry.packageName, entry.version)
  if (expectedUrl === undefined || expectedUrl === tarballUrl) return undefined
  return { kind: 'tarballUrlUnverified', tarballUrl, expectedUrl }
}
