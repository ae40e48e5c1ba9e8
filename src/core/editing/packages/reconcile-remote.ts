/*
 * Decides whether a remote package may enter a project, or whether the copy already there serves
 * instead. A fetched package is first held against the request and its own lock entry; then it is
 * put in, takes the place of the installed copy, or leaves the project as it is. Before any fetch,
 * `checkInstalledPackageSatisfies` answers from the installed package and its pin alone whether
 * they meet a request. Everything here is synchronous and returns a `Result`. The lock entries are
 * only read, so the caller has to carry the new pin along with the returned project.
 */
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import { versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import type { Package } from '#core/model/packages/package.ts'
import { lockRecordsRequestedArtifact } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import {
  type ApplicationError,
  type TypedValidationError,
  typedValidationError,
} from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { installedPackageRemovals, refuseForInstalled } from './install-refusals.ts'
import { withInstalledCopy } from './installed-copy.ts'
import type { FetchedPackage } from './package-registry.ts'

type RemoteFetch = {
  readonly requested: RemotePackageLocator
  /** The version that was resolved. */
  readonly version: string
  readonly fetched: FetchedPackage
  /**
   * Left out when the requester does not know the id; the fetched package's own id then stands in,
   * and the id check cannot fail.
   */
  readonly expectedId?: PackageId | undefined
}

/** Refuses a package that is not what was asked for. */
export function validateRemotePackageFetchConsistency({
  requested,
  version,
  fetched: { package: pkg, lockEntry },
  expectedId = pkg.id,
}: RemoteFetch): Result<FetchedPackage, TypedValidationError> {
  // The fallback context names the fetched package, which is enough where no two values have to be
  // shown side by side.
  const refuse = (
    field: string,
    code: TypedValidationError['code'],
    context: TypedValidationError['context'] = { packageId: pkg.id },
  ) => Result.failure(typedValidationError({ field, code, context }))
  if (pkg.id !== expectedId) {
    return refuse('packageId', 'remotePackage.fetchIdMismatch', { packageId: expectedId, fetchedPackageId: pkg.id })
  }
  // Exact equality, not a range check: the fetched package has to carry the very version that was
  // resolved before the fetch.
  if (pkg.version !== version) {
    const context = { packageId: pkg.id, fetchedVersion: pkg.version, version }
    return refuse('version', 'remotePackage.fetchVersionMismatch', context)
  }
  if (!PackageSource.equals(pkg.source, requested)) return refuse('source', 'remotePackage.fetchSourceMismatch')
  // The lock entry has to describe this very package, or the project would be saved with a pin for
  // something else. An integrity of spaces only counts as none, because it is trimmed before the
  // comparison.
  const isPinned =
    lockEntry.packageId === pkg.id &&
    lockEntry.sourceKind === pkg.source.kind &&
    lockEntry.version === pkg.version &&
    lockEntry.integrity.trim() !== ''
  if (!isPinned) return refuse('integrity', 'remotePackage.fetchLockMismatch')
  // Shares its code with the refusal above; the field tells them apart, "integrity" there and
  // "source" here.
  return lockRecordsRequestedArtifact(requested, lockEntry)
    ? Result.success({ package: pkg, lockEntry })
    : refuse('source', 'remotePackage.fetchLockMismatch')
}

type Reconciliation = {
  readonly project: Project
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly fetched: FetchedPackage
  /**
   * "add" keeps what is installed or refuses, "reinstall" also replaces a copy from another remote
   * source, "changeVersion" replaces only a copy from the same source.
   */
  readonly mode: 'add' | 'reinstall' | 'changeVersion'
  /**
   * Only serves to work out the removals that a refusal reports; no range is checked against it
   * here.
   */
  readonly requestedRange?: string | undefined
}

/** The project with the fetched package. What "add" finds installed is used, or refused; the other modes replace it. */
export function reconcileRemotePackage(reconciliation: Reconciliation): Result<Project, ApplicationError> {
  const { project, lockEntries, fetched, mode, requestedRange } = reconciliation
  const { package: pkg, lockEntry } = fetched
  const installed = project.getPackage(pkg.id)
  // With nothing installed, the mode and the old pins play no part.
  if (installed === undefined) return withInstalledCopy(project, pkg)
  // A package that is not remote is not replaced in any mode. If shop is installed from npm and
  // fetched from GitHub, "reinstall" goes on, while "add" and "changeVersion" are refused.
  const isReplaceable =
    PackageSource.isRemote(installed.source) &&
    (mode === 'reinstall' || PackageSource.equals(installed.source, pkg.source))
  if (!isReplaceable) {
    const context = { packageId: pkg.id, sourceKind: installed.source.kind }
    const removals = installedPackageRemovals({ project, installed, lockEntries, requestedRange })
    return Result.failure(
      refuseForInstalled({ field: 'source', code: 'remotePackage.reuseSourceConflict', context }, removals),
    )
  }
  if (mode === 'add') return reuseFetchedRemotePackage({ project, lockEntries, fetched, installed })
  // Version and pin both have to agree before the project is handed back untouched, as one version
  // can be pinned with different contents. A second pin for the id also rules this out, and
  // "reinstall" puts the copy in again even when nothing differs.
  const [pin, ...others] = pinsOf(lockEntries, pkg.id)
  const isUnchanged =
    mode === 'changeVersion' &&
    installed.version === pkg.version &&
    others.length === 0 &&
    pin !== undefined &&
    ProjectLockEntry.equals(pin, lockEntry)
  return isUnchanged ? Result.success(project) : withInstalledCopy(project, pkg)
}

/**
 * Returns all pins of the id, not just one, so that callers can notice duplicates.
 */
const pinsOf = (lockEntries: readonly ProjectLockEntry[], id: PackageId): readonly ProjectLockEntry[] =>
  lockEntries.filter(({ packageId }) => packageId === id)

type Reuse = Omit<Reconciliation, 'mode' | 'requestedRange'> & { readonly installed: Package }

/** Uses the installed package, when it is the very one that was fetched. */
function reuseFetchedRemotePackage({
  project,
  lockEntries,
  fetched: { package: pkg, lockEntry },
  installed,
}: Reuse): Result<Project, ApplicationError> {
  const packageId = installed.id
  const removals = installedPackageRemovals({ project, installed, lockEntries })
  const field = 'lockEntries'
  const [pin, ...others] = pinsOf(lockEntries, packageId)
  // Without a pin nothing shows which release the installed copy is, so it is refused even if its
  // version equals the fetched one.
  if (pin === undefined) {
    return Result.failure(typedValidationError({ field, code: 'remotePackage.lockMissing', context: { packageId } }))
  }
  if (others.length > 0) {
    const pins = [pin, ...others]
    // Singles out the pins that fit the installed source. With pins at "shop" and "old-shop" and
    // the package installed from "shop", `lockedLocation` is "shop, old-shop" and
    // `reusableLocation` is "shop".
    const reusable = pins.filter((entry) => ProjectLockEntry.matchesRemoteSource(entry, installed.source))
    const context = {
      packageId,
      lockedLocation: locationsOf(pins),
      ...(reusable.length > 0 && { reusableLocation: locationsOf(reusable) }),
    }
    // When some pin fits the installed source, only the context of the removals goes into the
    // refusal; otherwise they are passed on whole.
    const release = reusable.length > 0 ? { context: removals.context } : removals
    return Result.failure(refuseForInstalled({ field, code: 'remotePackage.lockDuplicate', context }, release))
  }
  const conflict = (context: TypedValidationError['context']) =>
    Result.failure(refuseForInstalled({ field, code: 'remotePackage.lockConflict', context }, removals))
  // The order picks the refusal: other coordinates first, then another version, then any other
  // difference between the pins. Comparing the versions after the pins would report another
  // release as a general lock conflict, or miss it when the pins happen to agree.
  if (!ProjectLockEntry.sameCoordinates(pin, lockEntry)) return conflict({ packageId })
  if (installed.version !== pkg.version) return versionConflict(installed, pkg.version)
  return ProjectLockEntry.equals(pin, lockEntry)
    ? Result.success(project)
    : conflict({ packageId, lockedVersion: installed.version })
}

const locationsOf = (entries: readonly ProjectLockEntry[]): string =>
  entries.map(ProjectLockEntry.locationLabel).join(', ')

/**
 * `version` is the one that clashes with the installed version: the fetched one during reuse, the
 * pinned one in `checkInstalledPackageSatisfies`.
 */
const versionConflict = ({ id, version: existingVersion }: Package, version: string) =>
  Result.failure(
    typedValidationError({
      field: 'version',
      code: 'remotePackage.reuseVersionConflict',
      context: { packageId: id, existingVersion, version },
    }),
  )

type RequestForInstalled = {
  readonly project: Project
  readonly targetPackageId: PackageId
  readonly installed: Package
  readonly pin: ProjectLockEntry
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly source: RemotePackageLocator
  readonly versionRange: string | undefined
}

/** Refuses a request that asks for another release than the installed one: a project holds one release of a package. */
export function checkInstalledPackageSatisfies({
  project,
  targetPackageId,
  installed,
  pin,
  lockEntries,
  source,
  versionRange,
}: RequestForInstalled): Result<Package, TypedValidationError> {
  const { id: dependencyPackageId, version: installedVersion } = installed
  const code = 'remotePackage.installedPackageUnsatisfied'
  const commitSha = source.kind === 'github' ? source.commitSha : undefined
  const installedCommit = pin.sourceKind === 'github' ? pin.commitSha : undefined
  // A request without a commit takes whatever commit is pinned. The comparison is exact, so the
  // caller has to bring the commit into the case that pins use.
  if (commitSha !== undefined && commitSha !== installedCommit) {
    const removals = installedPackageRemovals({ project, installed, lockEntries })
    // The pin is not a GitHub one, so there is no installed commit to report, and the refusal is
    // about the lock entry instead of the commit.
    if (installedCommit === undefined) {
      const context = { packageId: dependencyPackageId }
      return Result.failure(
        refuseForInstalled({ field: 'lockEntries', code: 'remotePackage.lockConflict', context }, removals),
      )
    }
    const context = { package: targetPackageId, dependencyPackageId, commitSha, installedVersion, installedCommit }
    return Result.failure(refuseForInstalled({ field: 'commitSha', code, context }, removals))
  }
  // Without a range every installed version will do. For "^2.0.0" and an installed 1.0.0 the
  // request is refused, without any removals attached.
  if (versionRange !== undefined && !versionRangeAdmits(versionRange, installedVersion)) {
    const context = { package: targetPackageId, dependencyPackageId, versionRange, installedVersion }
    return Result.failure(typedValidationError({ field: 'versionRange', code, context }))
  }
  // A pin of another version than the installed one cannot vouch for it, even when commit and
  // range are met.
  return pin.version === installedVersion ? Result.success(installed) : versionConflict(installed, pin.version)
}
