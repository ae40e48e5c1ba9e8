import {
  EditablePackage,
  editablePackageFromPackage,
  validateEditableTargetPackage,
} from '#core/model/packages/editable-package.ts'
import { Package } from '#core/model/packages/package.ts'
import { checkPersistedPackageDirectoryName } from '#core/model/persistence/package-directory-name.ts'
import type { PackageCommand, ProjectCommand } from '#core/model/project/edits/package-command.ts'
import { remove, removeDependency } from '#core/model/project/edits/project-package-edits.ts'
import {
  packageRenameRefusalToApplicationError,
  renameLocalPackage,
  updateProjectPackage,
} from '#core/model/project/edits/project-revisions.ts'
import { type ImportSource, importSourceRefusalToApplicationError } from '#core/model/project/import-source.ts'
import type { ReducedProject } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { type MappableError, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** Adds a package of the project's own, when there is a folder for it. */
export const withNewPackage = (project: Project, pkg: Package): Result<Project, ApplicationError> =>
  Result.flatMap(atField('packageId', project.withAddedPackage(pkg)), (edited) =>
    Result.map(checkPersistedPackageDirectoryName(project, pkg.id), () => edited),
  )

/** Commands take texts as typed. An error of one of them has its name as `field`. */
export const createPackage =
  (typed: { readonly packageId: string; readonly name: string }): ProjectCommand<PackageId, ApplicationError> =>
  ({ project }) => {
    const named = Result.combine({
      packageId: () => atField('packageId', PackageId.create(typed.packageId.trim())),
      name: () => atField('name', PackageName.create(typed.name.trim())),
    })
    return Result.flatMap(named, ({ packageId, name }) =>
      Result.map(withNewPackage(project, Package.createLocal(packageId, name)), (edited) => ({
        project: edited,
        result: packageId,
      })),
    )
  }

/** Absent texts stay. */
export const changePackageMetadata =
  (typed: { readonly name?: string; readonly version?: string }): PackageCommand<undefined, ApplicationError> =>
  ({ pkg }) => {
    const values = Result.combine({
      editable: () => Result.mapError(editablePackageFromPackage(pkg), toApplicationError),
      name: () =>
        typed.name === undefined ? Result.success(pkg.name) : atField('name', PackageName.create(typed.name.trim())),
    })
    const edited = Result.flatMap(values, ({ editable, name }) =>
      atField('version', EditablePackage.updateMetadata(editable, { name, version: typed.version })),
    )
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }

export const changePackageId =
  (packageId: PackageId, typedId: string): ProjectCommand<PackageId, ApplicationError> =>
  ({ project }) =>
    Result.flatMap(atField('packageId', PackageId.create(typedId.trim())), (newId) =>
      Result.map(Result.mapError(renameLocal(project, packageId, newId), atIdField), (edited) => ({
        project: edited,
        result: newId,
        rename: { oldId: packageId, newId },
      })),
    )

/** Gives the ids of all packages that went; the others had been there for this one alone. */
export const removePackage =
  (packageId: PackageId): ProjectCommand<readonly PackageId[], MappableError> =>
  ({ project }) =>
    Result.map(remove({ project, packageId }), reduction)

/** Gives the ids of the packages that went along. */
export const removePackageDependency =
  (dependencyPackageId: PackageId): PackageCommand<readonly PackageId[], MappableError> =>
  ({ project, pkg }) =>
    Result.map(removeDependency({ project, packageId: pkg.id, dependencyPackageId }), reduction)

const reduction = ({ project, removedPackageIds: result }: ReducedProject) => ({ project, result })

const atField = <Value>(field: string, result: Result<Value, MappableError>): Result<Value, ApplicationError> =>
  Result.mapError(result, (error) => ({ ...toApplicationError(error), field }))

/** Unless the package itself is gone or cannot be edited, another id may do. */
const atIdField = (error: ApplicationError): ApplicationError =>
  error.kind === 'validationError' ? { ...error, field: 'packageId' } : error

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
