import { type EditablePackage, validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import {
  packageRenameRefusalToApplicationError,
  renameLocalPackage,
  updateProjectPackage,
} from '#core/model/project/edits/project-revisions.ts'
import { type ImportSource, importSourceRefusalToApplicationError } from '#core/model/project/import-source.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { checkPersistedPackageDirectoryName } from './package-directory-name.ts'

/** A refusal of the edit itself comes back as it is. */
export function editPackageInProject<Refusal>(
  project: Project,
  packageId: PackageId,
  edit: (pkg: EditablePackage) => Result<Package, Refusal>,
): Result<Project, Refusal | ApplicationError> {
  const pkg = validateEditableTargetPackage(project, packageId)
  if (pkg.kind === 'failure') return Result.failure(toApplicationError(pkg.error))
  const edited = edit(pkg.value)
  if (edited.kind === 'failure') return edited
  return Result.mapError(updateProjectPackage(project, packageId, edited.value), toApplicationError)
}

/** Gives a package of the project another id, when there is a folder for it. */
export function renameLocal(
  project: Project,
  packageId: PackageId,
  nextPackageId: PackageId,
): Result<Project, ApplicationError> {
  const pkg = validateEditableTargetPackage(project, packageId)
  if (pkg.kind === 'failure') return Result.failure(toApplicationError(pkg.error))
  if (packageId === nextPackageId) return Result.success(project)
  const directory = checkPersistedPackageDirectoryName(project, nextPackageId, packageId)
  if (directory.kind === 'failure') return directory
  return Result.mapError(renameLocalPackage(project, packageId, nextPackageId), packageRenameRefusalToApplicationError)
}

type EnteredImportSource = {
  readonly project: Project
  readonly pkg: Package
  /** As they were entered. */
  readonly sourcePackageId: string
  readonly sourceTypeId: string
}

export const resolveImportSourceForPackage = ({
  project,
  pkg,
  sourcePackageId,
  sourceTypeId,
}: EnteredImportSource): Result<ImportSource, ApplicationError> =>
  Result.mapError(
    project.dependencyGraph.resolveImportSource(pkg, sourcePackageId, sourceTypeId),
    importSourceRefusalToApplicationError,
  )
