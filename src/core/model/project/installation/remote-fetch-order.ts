import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import {
  type GitHubPackageSource,
  type NpmPackageSource,
  PackageSource,
} from '#core/model/package-sources/package-source.ts'
import { gitHubLocator, type RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { packagesOpeningReaches } from './opening-reach.ts'

export type RemoteDependency = PackageDependency & { readonly source: NpmPackageSource | GitHubPackageSource }

/** A declaration whose package has yet to be fetched. */
export type FetchableDependency = { readonly dependentId: PackageId; readonly dependency: RemoteDependency }

type EarlierProject = {
  readonly before: Project
  /** What opening it reached. */
  readonly reachedBefore: ReadonlySet<PackageId>
}

/** Whether the project lacked the package for the same declaration already, so that an edit must not fetch it. */
function wasRemoteDependencyAlreadyMissing(
  { before, reachedBefore }: EarlierProject,
  { dependentId, dependency }: FetchableDependency,
  hasPin: boolean,
): boolean {
  if (!reachedBefore.has(dependentId) || before.packages.has(dependency.packageId)) return false
  const earlier = before.getPackage(dependentId)?.dependencies.get(dependency.packageId)
  if (earlier === undefined || !PackageDependency.isRemote(earlier)) return false
  const isSameDeclaration =
    PackageSource.equals(earlier.source, dependency.source) && earlier.versionRange === dependency.versionRange
  return hasPin || isSameDeclaration
}

/** The next package to fetch after an edit; nothing when the project lacks none that the edit asks for. */
export function nextFetchableRemoteDependency(
  project: Project,
  earlier: EarlierProject,
  lockByPackageId: ReadonlyMap<PackageId, ProjectLockEntry>,
): FetchableDependency | undefined {
  const reached = packagesOpeningReaches(project)
  return project.dependencyGraph
    .findMissingDependencies()
    .flatMap(({ dependentId, dependency }) =>
      reached.has(dependentId) && isRemoteDependency(dependency) ? [{ dependentId, dependency }] : [],
    )
    .find(
      (missing) =>
        !wasRemoteDependencyAlreadyMissing(earlier, missing, lockByPackageId.has(missing.dependency.packageId)),
    )
}

const isRemoteDependency = (dependency: PackageDependency): dependency is RemoteDependency =>
  PackageDependency.isRemote(dependency)

/** What the fetch of a missing dependency asked for: its pin, or else its declaration. */
export function requestedRemoteLocatorFor(
  { source }: RemoteDependency,
  pin: ProjectLockEntry | undefined,
  fetched: ProjectLockEntry,
): RemotePackageLocator {
  if (pin !== undefined) return ProjectLockEntry.toRemoteLocator(pin)
  if (source.kind === 'npm') return source
  const subdirectory = fetched.sourceKind === 'github' ? fetched.subdirectory : undefined
  return gitHubLocator({ ...source, subdirectory })
}
