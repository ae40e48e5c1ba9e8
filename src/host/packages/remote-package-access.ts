import type { Catalog } from '#core/catalog/catalog.ts'
import type { PinnedPackageFetcher } from './pinned-fetcher.ts'
import type { RangePackageResolver } from './range-resolver.ts'
import type { FetchFn, ResolveHostname } from './remote/guarded-fetch.ts'
import type { PackageHosts } from './remote/package-hosts.ts'

/** Each has a value of the program's own. */
export type RemotePackageSettings = {
  /** The folder of the package cache. */
  readonly cacheRoot?: string
  readonly hosts?: PackageHosts
  readonly resolveHostname?: ResolveHostname
  readonly fetchFn?: FetchFn
}

/**
 * The way to remote packages for one load, command or operation of a window: what a source has answered is not asked
 * again, and a host that gave no answer is not waited for again.
 */
export type RemotePackageAccess = {
  readonly cacheRoot: string
  readonly fetchPinnedRemotePackage: PinnedPackageFetcher
  readonly beginUnlockedRemotePackageResolution: () => RangePackageResolver
}

export type ComposeRemotePackageAccess = (catalog: Catalog, settings?: RemotePackageSettings) => RemotePackageAccess
