import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** A project after packages left it. */
export type ReducedProject = {
  readonly project: Project
  /** In ordinal order. */
  readonly removedPackageIds: readonly PackageId[]
}

/** The packages that opening the project brings in, from its own folder and from elsewhere. */
export function packagesOpeningReaches(project: Project): ReadonlySet<PackageId> {
  const persisted = project.packages
    .toArray()
    .filter(({ source }) => PackageSource.isPersistedInProjectDirectory(source))
    .map(({ id }) => id)
  // Nothing that was fetched may bring in a folder of this computer: folders are followed first, from the project alone.
  const withFolders = reachedOver(project, persisted, (dependency, dependent, pkg) => {
    const isSibling = dependency.source.kind === 'project' && dependent.source.kind === 'localFile'
    return pkg.source.kind === 'localFile' && (dependency.source.kind === 'localFile' || isSibling)
  })
  return reachedOver(
    project,
    withFolders,
    (dependency, _, pkg) => PackageDependency.isRemote(dependency) && PackageSource.isRemote(pkg.source),
  )
}

function reachedOver(
  project: Project,
  start: Iterable<PackageId>,
  isFollowed: (dependency: PackageDependency, dependent: Package, pkg: Package) => boolean,
): ReadonlySet<PackageId> {
  const reached = new Set(start)
  // The loop also visits what it adds.
  for (const id of reached) {
    const dependent = project.getPackage(id)
    if (dependent === undefined) continue
    for (const dependency of dependent.dependencies) {
      const pkg = project.getPackage(dependency.packageId)
      if (pkg !== undefined && isFollowed(dependency, dependent, pkg)) reached.add(pkg.id)
    }
  }
  return reached
}

/** Takes out what the project reached before an edit and does not reach any more. */
export function withUnreachedPackagesRemoved(before: Project, after: Project): ReducedProject {
  const reached = packagesOpeningReaches(after)
  const unreached = Array.from(packagesOpeningReaches(before)).filter(
    (id) => after.packages.has(id) && !reached.has(id),
  )
  return withPackagesRemoved(after, unreached)
}

export function withPackagesRemoved(project: Project, ids: Iterable<PackageId>): ReducedProject {
  const removedPackageIds = Array.from(ids).sort(compareIdentifierOrdinal)
  const reduced = removedPackageIds.reduce(
    (rest, id) => Result.unwrapInvariant(rest.withRemovedPackage(id), 'a package the project has can be removed'),
    project,
  )
  return { project: reduced, removedPackageIds }
}

/** The remote packages of a project, loaded and asked for. */
type LoadedRemoteClosure = {
  readonly loadedRemotePackageIds: ReadonlySet<PackageId>
  /** While a package is missing, nobody knows which others it would bring in. */
  readonly hasUnloadedDependencies: boolean
}

export function collectLoadedRemoteClosure(project: Project): LoadedRemoteClosure {
  const remotes = project.packages.toArray().filter(({ source }) => PackageSource.isRemote(source))
  return {
    loadedRemotePackageIds: new Set(remotes.map(({ id }) => id)),
    hasUnloadedDependencies: project.dependencyGraph.findMissingDependencies().length > 0,
  }
}
