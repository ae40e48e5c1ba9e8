import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { removeDependency } from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { ReducedProject } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageDeletionImpact, packageDeletionImpacts } from './package-impact.ts'
import { concernedPackageIds } from './revisions.ts'

export type DependencyDeletionImpact = {
  /** The package that loses the dependency, then those that build on it. */
  readonly packages: readonly PackageDeletionImpact[]
  /** They leave the project, since nothing needs them any more. */
  readonly removedPackages: readonly PackageRef[]
}

type DeletedDependency = {
  readonly project: Project
  readonly catalog: Catalog
  readonly packageId: PackageId
  readonly firstHopPackageId: PackageId
}

export const analyzeProjectDependencyDeletionImpact = ({
  project,
  catalog,
  packageId,
  firstHopPackageId,
}: DeletedDependency): Result<DependencyDeletionImpact, ProjectEditRefusal> =>
  Result.map(removeDependency({ project, packageId, dependencyPackageId: firstHopPackageId }), (reduced) =>
    dependencyDeletionImpact({ project, catalog, packageId }, reduced),
  )

/** For a dependency that is taken back already. */
export const dependencyDeletionImpact = (
  { project: before, catalog, packageId }: Omit<DeletedDependency, 'firstHopPackageId'>,
  { project: after, removedPackageIds }: ReducedProject,
): DependencyDeletionImpact => ({
  packages: packageDeletionImpacts({ before, after, catalog }, concernedPackageIds(before, packageId)),
  removedPackages: removedPackageIds.map((id) => before.packageRef(id)),
})
