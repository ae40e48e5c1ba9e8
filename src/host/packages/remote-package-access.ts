/**
 * How a remote package arrives. A pin is looked up in the package cache, and a hit costs no request. Otherwise a
 * release is resolved, downloaded through the guard for addresses and redirects, and unpacked beside its place in the
 * cache. Under the lock of the cache it is looked at once more and then moved there. A marker written last says what
 * an entry holds; an entry without one counts as damaged and is fetched again.
 */

import { join } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageFetchFailure } from '#core/contract/package-channels.ts'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Package } from '#core/model/packages/package.ts'
import { Result } from '#core/values/result.ts'
import { openAppDataFolder } from '#host/app-data/app-data-folder.ts'
import type { ProjectLoadDiagnostic } from '#host/packages/load-diagnostics.ts'
import type { CachedArtifact } from './cache/cache-lookup.ts'
import { cacheRootIn } from './cache/cache-paths.ts'
import { type CachedPackageError, loadCachedPackage } from './cache/cached-package.ts'
import { createPinnedPackageFetcher, type PinnedPackageFetcher } from './pinned-fetcher.ts'
import { type PackageClients, populateRemotePackageCache } from './populate-cache.ts'
import {
  createRangePackageResolver,
  type RangePackageResolver,
  resolveArtifact,
  type WantedRelease,
} from './range-resolver.ts'
import { createGitHubPackageClient } from './remote/github-client.ts'
import { type FetchFn, fetchWithRedirectGuard, type ResolveHostname } from './remote/guarded-fetch.ts'
import { GITHUB_HOSTS, type PackageHosts } from './remote/package-hosts.ts'
import { readRegistryAddress } from './remote/registry-address.ts'
import { createPackageRegistryClient, createRefusingRegistryClient } from './remote/registry-client.ts'
import { RemoteArtifact } from './remote/remote-artifact.ts'
import { createRunTransport } from './remote/run-transport.ts'
import type { Transport } from './remote/upstream-request.ts'

/** Each has a value of the program's own. */
export type RemotePackageSettings = {
  /** Holds the package cache, and the settings with the address of the registry. */
  readonly appDataFolder?: string | undefined
  /** The folder of the package cache, where it lies elsewhere. */
  readonly cacheRoot?: string | undefined
  readonly hosts?: PackageHosts | undefined
  readonly resolveHostname?: ResolveHostname | undefined
  readonly fetchFn?: FetchFn | undefined
  /** Ends all requests, also those that nobody can cancel one by one. */
  readonly signal?: AbortSignal | undefined
}

/**
 * The way to remote packages for one load, command or operation of a window: what a source has answered is not asked
 * again, and a host that gave no answer is not waited for again.
 */
export type RemotePackageAccess = {
  readonly cacheRoot: string
  readonly fetchPinnedRemotePackage: PinnedPackageFetcher
  readonly beginUnlockedRemotePackageResolution: () => RangePackageResolver
  readonly handlers: RemotePackageHandlers
}

/** Resolves and fetches what a person installs. */
export type RemotePackageHandlers = {
  resolve(wanted: WantedRelease, signal: AbortSignal): Promise<Result<RemoteArtifact, RegistryFailure>>
  /** A pin is an artifact too, and fetching what is cached costs no request. */
  fetch(
    artifact: RemoteArtifact,
    options: RemoteFetchOptions,
  ): Promise<Result<FetchedRemotePackage, RemoteFetchProblems>>
}

type RemoteFetchOptions = {
  readonly signal: AbortSignal
  /** Pins whose packages must stay in the cache as they are. */
  readonly keepPinned?: readonly ProjectLockEntry[]
  /** Throws when nothing must change any more. */
  readonly assertAuthorized?: () => void
}

type FetchedRemotePackage = {
  readonly package: Package
  readonly lockEntry: ProjectLockEntry
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

type RemoteFetchProblems = {
  readonly errors: readonly [PackageFetchFailure, ...PackageFetchFailure[]]
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

export function composeRemotePackageAccess(
  catalog: Catalog,
  settings: RemotePackageSettings = {},
): RemotePackageAccess {
  const { appDataFolder = openAppDataFolder(), cacheRoot = cacheRootIn(appDataFolder) } = settings
  const clients = createClients(appDataFolder, settings)
  return {
    cacheRoot,
    fetchPinnedRemotePackage: createPinnedPackageFetcher(clients),
    beginUnlockedRemotePackageResolution: () => createRangePackageResolver(clients),
    handlers: {
      resolve: (wanted, signal) => resolveArtifact(clients, wanted, signal),

      async fetch(artifact, options) {
        const read = (cached: CachedArtifact) => readFetchedPackage(catalog, artifact, cached)
        const fetched = await populateRemotePackageCache({ ...options, cacheRoot, artifact, clients, read })
        return fetched.kind === 'success' ? fetched.value : Result.failure({ errors: [fetched.error], warnings: [] })
      },
    },
  }
}

function createClients(
  appDataFolder: string,
  { hosts, resolveHostname, fetchFn, signal }: RemotePackageSettings,
): PackageClients {
  const guarded: Transport = (request) =>
    fetchWithRedirectGuard({
      ...request,
      ...(signal && { signal: AbortSignal.any([request.signal, signal]) }),
      ...(resolveHostname && { resolveHostname }),
      ...(fetchFn && { fetchFn }),
    })
  const transport = createRunTransport(guarded)
  const address =
    hosts === undefined
      ? readRegistryAddress({ environment: process.env, settingsFile: join(appDataFolder, 'settings.json') })
      : Result.success(hosts.registry)
  return {
    registry:
      address.kind === 'success'
        ? createPackageRegistryClient({ host: address.value, transport })
        : createRefusingRegistryClient(address),
    github: createGitHubPackageClient({ hosts: hosts?.github ?? GITHUB_HOSTS, transport }),
  }
}

async function readFetchedPackage(
  catalog: Catalog,
  artifact: RemoteArtifact,
  { packageCacheDir, integrity }: CachedArtifact,
): Promise<Result<FetchedRemotePackage, RemoteFetchProblems>> {
  const loaded = await loadCachedPackage({
    source: RemoteArtifact.sourceOf(artifact),
    expectedVersion: artifact.version,
    catalog,
    packageCacheDir,
    subdirectory: artifact.sourceKind === 'github' ? artifact.subdirectory : undefined,
  })
  const { warnings } = loaded
  if (loaded.kind === 'failed') {
    const [error, ...others] = loaded.errors
    return Result.failure({ errors: [fetchFailureOf(error), ...others.map(fetchFailureOf)], warnings })
  }
  const lockEntry = RemoteArtifact.pin(artifact, loaded.package.id, integrity)
  return Result.success({ package: loaded.package, lockEntry, warnings })
}

export const fetchFailureOf = (problem: CachedPackageError): PackageFetchFailure =>
  'localization' in problem
    ? { message: problem.message, localization: problem.localization }
    : { message: problem.message }
