/*
 * Loads the npm and GitHub packages that a project declares but does not hold, and then what those
 * need. For each one it first settles on a lock entry, from the lock file, the known pins or a
 * resolver, then reads that version from the cache and fetches it only if the cache cannot serve
 * it. The map of wanted packages grows while it is walked, and new pins are gathered on the way. A
 * package that fails becomes an error in the result and does not stop the others.
 */
import { join } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import {
  type GitHubPackageSource,
  type NpmPackageSource,
  PackageSource,
} from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type CacheLookup, lookupRemoteCacheEntry } from '#host/packages/cache/cache-lookup.ts'
import { loadCachedPackage } from '#host/packages/cache/cached-package.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import type { PinnedFetchFailure, PinnedPackageFetcher } from '#host/packages/pinned-fetcher.ts'
import type { RangePackageResolver } from '#host/packages/range-resolver.ts'

/** How a load comes to packages from the network. Without the operations it takes what the cache has. */
export type RemoteAcquisition = {
  readonly cacheRoot: string
  /**
   * Puts the package of a lock entry into the cache; the caller then looks the entry up again.
   */
  readonly fetchPinnedRemotePackage?: PinnedPackageFetcher | undefined
  /**
   * Begins a resolver that serves all unpinned packages of one load.
   */
  readonly beginUnlockedRemotePackageResolution?: (() => RangePackageResolver) | undefined
  /** Of a project that is open already, for packages that its lock file does not pin. */
  readonly knownPins?: readonly ProjectLockEntry[] | undefined
}

type RemoteDependencyRequest = {
  /** What the project has already, with the folder of each package. */
  readonly packages: ReadonlyMap<Package, string>
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly catalog: Catalog
  readonly acquisition: RemoteAcquisition
}

type RemoteDependencies = {
  /** The loaded packages, with their folders. */
  readonly entries: ReadonlyMap<Package, string>
  readonly resolvedFetchedAtByPackageId: ReadonlyMap<PackageId, string>
  /** The given ones, and new ones for packages that had none. */
  readonly resolvedLockEntries: readonly ProjectLockEntry[]
  readonly errors: readonly ProjectLoadDiagnostic[]
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

/** A package that the project declares and lacks. */
type WantedPackage = {
  readonly packageId: PackageId
  readonly source: NpmPackageSource | GitHubPackageSource
  readonly versionRange: string | undefined
  /** Folder of the package that declares it first. */
  readonly path: string
  /**
   * Grows during the load, as more packages turn out to need this one. It starts with one id, and
   * that first one is named in the messages as the dependent.
   */
  readonly declarers: PackageId[]
}

type RemoteFailure = {
  /**
   * Taken from the names of the message texts, so a failure cannot have a kind without a text.
   */
  readonly kind: Exclude<TextBelow<'validation:adapters.project.load.remoteDependency'>, 'unpinnedResolved'>
  /** English, a part of a sentence. */
  readonly reason: string
  /**
   * Values for the message text; `dependedBy` joins them when the diagnostic is made.
   */
  readonly params?: Readonly<Record<string, string>>
}

type CachedPackage = {
  readonly pkg: Package
  readonly folder: string
  readonly fetchedAt: string
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

/** Loads what the packages need from registries and repositories, and what those need in turn. */
export async function loadRemoteDependencies(request: RemoteDependencyRequest): Promise<RemoteDependencies> {
  const { packages, acquisition } = request
  const wanted = new Map<PackageId, WantedPackage>()
  // Packages loaded later need no place here, because their ids stay in `wanted`, which is asked
  // next.
  const heldIds = new Set(Array.from(packages.keys(), ({ id }) => id))
  const addDependenciesOf = (pkg: Package, path: string): void => {
    for (const { packageId, source, versionRange } of pkg.dependencies) {
      if (!PackageSource.isRemote(source) || heldIds.has(packageId)) continue
      // The first declaration settles source and range, and later ones add only their id. This
      // also ends cycles: if `base` needed `items` in turn, `items` would gain a declarer but not
      // a second visit.
      const known = wanted.get(packageId)
      if (known === undefined) wanted.set(packageId, { packageId, source, versionRange, path, declarers: [pkg.id] })
      else known.declarers.push(pkg.id)
    }
  }
  for (const [pkg, folder] of packages) addDependenciesOf(pkg, folder)

  const entries = new Map<Package, string>()
  const resolvedFetchedAtByPackageId = new Map<PackageId, string>()
  // Starts in the order of the given entries. Setting an id that is present keeps its place and a
  // new id goes to the end, so a load that pins nothing new returns the same order.
  const pins = new Map(request.lockEntries.map((entry) => [entry.packageId, entry]))
  // Made into diagnostics only after the loop, since a package loaded later can still add a
  // declarer to one that has failed.
  const failures = new Map<WantedPackage, RemoteFailure>()
  const warnings: ProjectLoadDiagnostic[] = []
  let resolveRange: RangePackageResolver | undefined
  // The loop also visits what it adds.
  for (const want of wanted.values()) {
    const known = pins.get(want.packageId)
    // A pin that does not fit the declared source is treated like a missing one, and replaced once
    // the package has loaded.
    const isPinned = known !== undefined && ProjectLockEntry.matchesRemoteSource(known, want.source)
    // Begun at the first package without a fitting pin and then reused; a fully pinned project
    // never begins one.
    if (!isPinned) resolveRange ??= acquisition.beginUnlockedRemotePackageResolution?.()
    const pin = isPinned ? Result.success(known) : await resolvePin(want, resolveRange, acquisition)
    const loaded = pin.kind === 'success' ? await loadPinnedPackage(want, pin.value, request) : pin
    // `loaded` is already the failure when `pin` is one; testing both lets the type checker accept
    // `pin.value` below.
    if (pin.kind === 'failure' || loaded.kind === 'failure') {
      if (loaded.kind === 'failure') failures.set(want, loaded.error)
      continue
    }
    const { pkg, folder, fetchedAt } = loaded.value
    entries.set(pkg, folder)
    resolvedFetchedAtByPackageId.set(pkg.id, fetchedAt)
    warnings.push(...loaded.value.warnings)
    if (!isPinned) {
      // Set only after the package has loaded, so a newly chosen version that cannot be read does
      // not get into the lock entries.
      pins.set(pkg.id, pin.value)
      warnings.push(unpinned(want, pin.value))
    }
    // Reached only on success: what a failed package would need is neither fetched nor reported.
    addDependenciesOf(pkg, folder)
  }
  const errors = Array.from(failures, ([want, failure]) => unavailable(want, failure))
  return { entries, resolvedFetchedAtByPackageId, resolvedLockEntries: [...pins.values()], errors, warnings }
}

async function resolvePin(
  { packageId, source, versionRange }: WantedPackage,
  resolveRange: RangePackageResolver | undefined,
  { cacheRoot, knownPins = [] }: RemoteAcquisition,
): Promise<Result<ProjectLockEntry, RemoteFailure>> {
  // The known pins come before the resolver: they cost no request, and they keep an open project
  // on the versions it has until its pins are saved.
  const known = ProjectLock.entryOf(knownPins, packageId)
  if (known !== undefined && ProjectLockEntry.matchesRemoteSource(known, source)) return Result.success(known)
  if (resolveRange === undefined) {
    return Result.failure({ kind: 'notPinned', reason: 'project-lock.json pins no version of it' })
  }
  const resolved = await resolveRange(cacheRoot, packageId, source, versionRange)
  return Result.mapError(resolved, ({ message }) => withCause('resolutionFailed', message))
}

/** A package in the cache costs no request. */
async function loadPinnedPackage(
  want: WantedPackage,
  pin: ProjectLockEntry,
  request: RemoteDependencyRequest,
  isFetchedAgain = false,
): Promise<Result<CachedPackage, RemoteFailure>> {
  // Goes from lookup to fetch to a second lookup, then reads the files. It calls itself at most
  // once, to read what a repair has fetched.
  const { acquisition, catalog } = request
  const { cacheRoot, fetchPinnedRemotePackage } = acquisition
  let found = lookup(cacheRoot, pin)
  if (found.kind === 'success' && found.value.kind !== 'hit') {
    if (fetchPinnedRemotePackage === undefined) {
      return Result.failure({ kind: 'notCached', reason: 'it is not in the package cache' })
    }
    const fetched = await fetchPinnedRemotePackage(cacheRoot, pin)
    if (fetched.kind === 'failure') return Result.failure(fetchFailure(fetched.error))
    // A fetch that succeeded is not enough: the cache must now give a hit for this very pin, or
    // what arrived is not what was pinned.
    found = lookup(cacheRoot, pin)
    if (found.kind === 'success' && found.value.kind !== 'hit') {
      return Result.failure(mismatch(pin, fetched.value.recordedIntegrity))
    }
  }
  // Catches a failed lookup from before the fetch as well as from after it.
  if (found.kind === 'failure') return found
  if (found.value.kind !== 'hit') return invariantViolation('Invariant violation: a package that was found is read')
  const { packageCacheDir, fetchedAt } = found.value
  const subdirectory = pin.sourceKind === 'github' ? pin.subdirectory : undefined
  const { source } = want
  const expectedVersion = pin.version
  const loaded = await loadCachedPackage({ source, expectedVersion, catalog, packageCacheDir, subdirectory })
  if (loaded.kind === 'failed') {
    // That costs a request only when the files in the cache are damaged.
    const repaired = isFetchedAgain ? undefined : await fetchPinnedRemotePackage?.(cacheRoot, pin)
    // The flag limits the repair to one round: if the fresh files fail too, the second call
    // fetches nothing and reports their errors. When the repair itself fails, the errors of the
    // damaged files are reported.
    if (repaired?.kind === 'success') return loadPinnedPackage(want, pin, request, true)
    return Result.failure(
      withCause('cachedPackageParseFailed', joinMessages(loaded.errors.map(({ message }) => message))),
    )
  }
  const { package: pkg, warnings } = loaded
  // The source decides which package arrives, so its id is known only after reading. Without this
  // check a package could enter under an id that nobody asked for and clash with one the project
  // holds.
  if (pkg.id !== want.packageId) {
    const reason = `its source holds the package "${pkg.id}"`
    return Result.failure({ kind: 'otherPackage', reason, params: { found: pkg.id } })
  }
  // Without a subdirectory the join gives the cache folder of the package itself.
  return Result.success({ pkg, folder: join(packageCacheDir, subdirectory ?? ''), fetchedAt, warnings })
}

/**
 * An entry that is not usable yet is no failure here but a success of another kind than `hit`, and
 * that is what lets the caller fetch it.
 */
const lookup = (cacheRoot: string, pin: ProjectLockEntry): Result<CacheLookup, RemoteFailure> =>
  Result.mapError(lookupRemoteCacheEntry(cacheRoot, pin), (failure): RemoteFailure => {
    if (failure.kind === 'invalidLockEntry') return withCause('invalidLockEntry', failure.detail)
    const { path, cause } = failure
    return { kind: 'cacheMarkerUnreadable', reason: `${path} cannot be read: ${cause}`, params: { path, cause } }
  })

/**
 * The cause serves twice, as the English reason and as a parameter of the message text.
 */
const withCause = (kind: RemoteFailure['kind'], cause: string): RemoteFailure => ({
  kind,
  reason: cause,
  params: { cause },
})

function fetchFailure(failure: PinnedFetchFailure): RemoteFailure {
  if (failure.kind === 'fetchFailed') return withCause('fetchFailed', failure.cause)
  const { tarballUrl, expectedUrl } = failure
  const reason = `project-lock.json gives the address ${tarballUrl}, but the registry keeps it at ${expectedUrl}`
  return { kind: 'tarballUrlUnverified', reason, params: { tarballUrl, expectedUrl } }
}

/**
 * The recorded checksum tells two cases apart. If it equals the pin and the cache still has no
 * hit, the message speaks of another release; if it differs, the content itself is not the pinned
 * one.
 */
function mismatch({ version, integrity }: ProjectLockEntry, recordedIntegrity: string): RemoteFailure {
  const params = { version }
  return recordedIntegrity === integrity
    ? {
        kind: 'fetchedCacheMismatch.release',
        reason: `another release than the pinned version ${version} was fetched`,
        params,
      }
    : {
        kind: 'fetchedCacheMismatch.integrity',
        reason: `what was fetched for version ${version} is not what project-lock.json pins`,
        params,
      }
}

function unpinned({ packageId, path, declarers }: WantedPackage, pin: ProjectLockEntry): ProjectLoadDiagnostic {
  const pinned =
    pin.sourceKind === 'github' ? `${pin.owner}/${pin.repo}@${pin.commitSha}` : `${pin.packageName}@${pin.version}`
  return ProjectLoadDiagnostics.unpinnedDependency(path, { packageId, pinned, dependedBy: declarers[0] ?? packageId })
}

function unavailable(
  { packageId, path, declarers }: WantedPackage,
  { kind, reason, params = {} }: RemoteFailure,
): ProjectLoadDiagnostic {
  const textKey = `validation:adapters.project.load.remoteDependency.${kind}` as const
  return ProjectLoadDiagnostics.remoteDependencyUnavailable(
    path,
    { packageId, reason, declarers },
    { kind, textKey, params: { ...params, dependedBy: declarers[0] ?? packageId } },
  )
}
