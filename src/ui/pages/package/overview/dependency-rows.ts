import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Package } from '#core/model/packages/package.ts'
import { declaredRangesNotMet, type UnmetRange } from '#core/model/project/installation/declared-ranges.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { reasonForMissing } from '#ui/shell/workspace/folder-condition.ts'
import type { DependencyLoadFailure, TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'

/** A dependency of the shown package, as its page lists it. */
export type DependencyRow = {
  readonly packageId: PackageId
  readonly versionRange: string | undefined
  /** Of what the project has, or will fetch. */
  readonly version: string | undefined
  readonly origin: PackageSource['kind']
  /** Other versions can be fetched. */
  readonly isRemote: boolean
  /** Declared in place of the package of this id that the project has from elsewhere. */
  readonly reinstallSource: RemotePackageLocator | undefined
  readonly problem: DependencyProblem | undefined
}

export type DependencyProblem =
  /** With the reason, when somebody has tried to load it. */
  | { readonly kind: 'missing'; readonly failure: DependencyLoadFailure | undefined }
  | { readonly kind: 'outsideRange'; readonly unmet: UnmetRange }

/** The other packages of the project that the shown one can use: two cannot use each other. */
export const usablePackages = (project: Project, pkg: Package): readonly Package[] =>
  project.packages
    .toArray()
    .filter((other) => !pkg.dependencies.has(other.id) && !project.dependencyGraph.closureIncludes(other, pkg.id))

export function dependencyRows(
  pkg: Package,
  { _project: project, lockEntries, dependencyLoadFailures }: TabSnapshot,
): readonly DependencyRow[] {
  if (project === null) return []
  const unmetRanges = declaredRangesNotMet(project, pkg.id)
  return pkg.dependencies.toArray().map((dependency) => {
    const { packageId, source, versionRange } = dependency
    const installed = project.getPackage(packageId)
    const pin = ProjectLock.entryOf(lockEntries, packageId)
    // A pin from elsewhere says nothing of what will be fetched.
    const isPinned = pin !== undefined && ProjectLockEntry.matchesRemoteSource(pin, source)
    const unmet = unmetRanges.find((range) => range.dependency.packageId === packageId)
    const failure = reasonForMissing(packageId, dependencyLoadFailures)
    // A package of the project itself is never replaced.
    const isFromElsewhere =
      installed !== undefined &&
      PackageSource.isRemote(installed.source) &&
      !PackageSource.equals(installed.source, source)
    return {
      packageId,
      versionRange,
      version: installed?.version ?? (isPinned ? pin?.version : undefined),
      origin: installed?.source.kind ?? source.kind,
      isRemote: PackageDependency.isRemote(dependency),
      reinstallSource: isFromElsewhere && PackageSource.isRemote(source) ? source : undefined,
      problem: installed === undefined ? { kind: 'missing', failure } : unmet && { kind: 'outsideRange', unmet },
    }
  })
}
