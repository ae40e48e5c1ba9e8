import type { RegistryFailureReason } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Result } from '#core/values/result.ts'

/** Brings the package of a pin into the cache, where a lookup of the same entry finds it. */
export type PinnedPackageFetcher = (
  cacheRoot: string,
  entry: ProjectLockEntry,
) => Promise<Result<PinnedPackage, PinnedFetchFailure>>

export type PinnedPackage = {
  /** Digest of what is in the cache now. */
  readonly recordedIntegrity: string
}

export type PinnedFetchFailure =
  /** The pin names another address than the one where the registry keeps the release. */
  | { readonly kind: 'tarballUrlUnverified'; readonly tarballUrl: string; readonly expectedUrl: string }
  /** `cause` is an English sentence. */
  | { readonly kind: 'fetchFailed'; readonly cause: string; readonly reason?: RegistryFailureReason }
