import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { editPackageInProject } from './package-commands.ts'

/** Lets a package of the project declare the dependency, in the place of an earlier declaration. */
export function attachDependencyToTargetPackage(
  project: Project,
  targetPackageId: PackageId,
  dependency: PackageDependency,
): Result<Project, ApplicationError> {
  const declared = project.getPackage(targetPackageId)?.dependencies.get(dependency.packageId)
  const isDeclared =
    declared !== undefined &&
    PackageDependency.declarationKey(declared) === PackageDependency.declarationKey(dependency)
  if (isDeclared) return Result.success(project)
  return editPackageInProject(project, targetPackageId, (pkg) =>
    Result.mapError(EditablePackage.upsertDependency(pkg, dependency), toApplicationError),
  )
}
