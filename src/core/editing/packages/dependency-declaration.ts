/*
 * Adds declared dependencies to packages of a project. `attachDependencyToTargetPackage` writes
 * the declaration and gives back the edited project; `addProjectDependency` wraps it as a command
 * for a dependency that the project already holds, and accepts the result only if it closes no new
 * circle. Neither of them fetches a package.
 */
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { refuseNewDependencyCycle } from './install-refusals.ts'
import { editPackageInProject } from './package-commands.ts'

/** Lets a package of the project declare the dependency, in the place of an earlier declaration. */
export function attachDependencyToTargetPackage(
  project: Project,
  targetPackageId: PackageId,
  dependency: PackageDependency,
): Result<Project, ApplicationError> {
  // A target that is not in the project also gives undefined here; the edit below then deals with
  // it.
  const declared = project.getPackage(targetPackageId)?.dependencies.get(dependency.packageId)
  const isDeclared =
    declared !== undefined &&
    PackageDependency.declarationKey(declared) === PackageDependency.declarationKey(dependency)
  // The same project object comes back, so declaring a dependency twice is no edit.
  if (isDeclared) return Result.success(project)
  return editPackageInProject(project, targetPackageId, (pkg) =>
    Result.mapError(EditablePackage.upsertDependency(pkg, dependency), toApplicationError),
  )
}

/** The project folder keeps a feature package, where those that depend on it expect it. */
export const declaredSourceOf = (source: PackageSource): PackageSource =>
  source.kind === 'bundled' ? PackageSource.project() : source

/** Lets a package use another one that the project has. */
export const addProjectDependency =
  (dependencyPackageId: PackageId): PackageCommand<undefined, ApplicationError> =>
  ({ project, pkg }) => {
    // The package has to be in the project because its source is what gets declared.
    const used = project.getPackage(dependencyPackageId)
    if (used === undefined) return Result.failure(ApplicationError.notFound('Package', dependencyPackageId))
    // No range is declared, so the declaration sets no limit to the version of the package.
    const declared = PackageDependency.unranged(dependencyPackageId, declaredSourceOf(used.source))
    // The circle can only be seen once the dependency is declared. The check therefore compares
    // the project before and after, and a refusal drops the edited one.
    return Result.flatMap(attachDependencyToTargetPackage(project, pkg.id, declared), (edited) =>
      Result.map(refuseNewDependencyCycle(project, edited, { packageId: pkg.id, dependencyPackageId }), (accepted) => ({
        project: accepted,
        result: undefined,
      })),
    )
  }
