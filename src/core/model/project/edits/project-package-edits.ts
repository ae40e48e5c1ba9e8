import { EditablePackage, validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { type DependencyDeletion, declarationsBringingIn } from '#core/model/project/installation/installed-release.ts'
import {
  type ReducedProject,
  withPackagesRemoved,
  withUnreachedPackagesRemoved,
} from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type ProjectEditRefusal, updateProjectPackage } from './project-revisions.ts'

/** Packages that stay and cannot be edited need the package. */
export type KeptByReadOnlyPackages = {
  readonly kind: 'keptByReadOnlyPackages'
  readonly packageIds: readonly PackageId[]
}

export function editProjectPackage<Refusal>(
  project: Project,
  packageId: PackageId,
  edit: (pkg: EditablePackage) => Result<Package, Refusal>,
): Result<Project, Refusal | ProjectEditRefusal> {
  const pkg = validateEditableTargetPackage(project, packageId)
  if (pkg.kind === 'failure') return pkg
  const edited = edit(pkg.value)
  return edited.kind === 'failure' ? edited : updateProjectPackage(project, packageId, edited.value)
}

/** Takes a declaration out of a package, and out of the project what only that declaration brought in. */
export const removeDependency = ({
  project,
  packageId,
  dependencyPackageId,
}: {
  readonly project: Project
  readonly packageId: PackageId
  readonly dependencyPackageId: PackageId
}): Result<ReducedProject, ProjectEditRefusal> =>
  Result.map(
    editProjectPackage(project, packageId, (pkg) => EditablePackage.removeDependency(pkg, dependencyPackageId)),
    (after) => withUnneededPackagesRemoved(project, after),
  )

/**
 * Takes a package out of the project. When it came from elsewhere, the declarations that would bring it back with the
 * next opening go along; those on a package of the user's own stay and name a missing one.
 */
export function remove({
  project,
  packageId,
}: {
  readonly project: Project
  readonly packageId: PackageId
}): Result<ReducedProject, ProjectEditRefusal | KeptByReadOnlyPackages> {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return Result.failure(CoreError.notFound('Package', packageId))
  const released = pkg.isEditable ? Result.success(project) : withoutEditableDeclarations(project, packageId)
  if (released.kind === 'failure') return released
  const without = withPackagesRemoved(released.value, [packageId])
  const reduced = withUnneededPackagesRemoved(project, without.project)
  const keepers = reduced.project.dependencyGraph.getDirectDependents(packageId).filter(({ isEditable }) => !isEditable)
  if (keepers.length > 0) {
    return Result.failure({ kind: 'keptByReadOnlyPackages', packageIds: keepers.map(({ id }) => id) })
  }
  return Result.success(inOrdinalOrder(reduced.project, [packageId, ...reduced.removedPackageIds]))
}

/** The declarations that can be taken back so that a package which cannot be edited leaves the project. */
export function readOnlyDependencyRoutes(project: Project, packageId: PackageId): readonly DependencyDeletion[] {
  const isReadOnly = project.getPackage(packageId)?.isEditable === false
  return isReadOnly ? declarationsBringingIn(project, packageId, ({ isEditable }) => isEditable) : []
}

const withoutEditableDeclarations = (project: Project, packageId: PackageId): Result<Project, ProjectEditRefusal> =>
  project.dependencyGraph
    .getDirectDependents(packageId)
    .filter(({ isEditable }) => isEditable)
    .reduce<Result<Project, ProjectEditRefusal>>(
      (edited, { id }) =>
        Result.flatMap(edited, (current) =>
          editProjectPackage(current, id, (pkg) => EditablePackage.removeDependency(pkg, packageId)),
        ),
      Result.success(project),
    )

/** A feature package lies in the project folder, so that opening reaches it even when nobody uses it any more. */
function withUnneededPackagesRemoved(before: Project, after: Project): ReducedProject {
  const usedBefore = reachedFromEditable(before)
  const usedAfter = reachedFromEditable(after)
  const unusedFeatures = after.packages
    .toArray()
    .filter(({ id, source }) => source.kind === 'bundled' && usedBefore.has(id) && !usedAfter.has(id))
    .map(({ id }) => id)
  const withoutFeatures = withPackagesRemoved(after, unusedFeatures)
  const reduced = withUnreachedPackagesRemoved(before, withoutFeatures.project)
  return inOrdinalOrder(reduced.project, [...unusedFeatures, ...reduced.removedPackageIds])
}

const inOrdinalOrder = (project: Project, removedPackageIds: readonly PackageId[]): ReducedProject => ({
  project,
  removedPackageIds: removedPackageIds.toSorted(compareIdentifierOrdinal),
})

const reachedFromEditable = (project: Project): ReadonlySet<PackageId> =>
  new Set(
    project.packages
      .toArray()
      .filter(({ isEditable }) => isEditable)
      .flatMap((pkg) => project.dependencyGraph.getDependencyClosurePackages(pkg))
      .map(({ id }) => id),
  )
