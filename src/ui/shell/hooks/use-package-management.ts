import { useMemo } from 'react'
import { renameLocal } from '#core/editing/packages/package-commands.ts'
import { checkPersistedPackageDirectoryName } from '#core/editing/packages/package-directory-name.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { Package } from '#core/model/packages/package.ts'
import { remove, removeDependency } from '#core/model/project/edits/project-package-edits.ts'
import type { ReducedProject } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { type MappableError, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { executeProjectCommand } from '#ui/shell/workspace/package-commands.ts'
import { reportCommand, runPackageCommand } from './use-package-command.ts'

type ReportOptions = { readonly silentOnFailure?: boolean }

/** Texts are taken as typed. An error of one of them has its name as `field`. */
type PackageManagement = {
  createPackage(
    input: { readonly packageId: string; readonly name: string },
    options?: ReportOptions,
  ): Edited<PackageId>
  /** Gives the ids of all packages that went; the others had been there for this one alone. */
  removePackage(packageId: PackageId): Edited<readonly PackageId[]>
  renameLocalPackage(
    input: { readonly packageId: PackageId; readonly nextPackageId: string },
    options?: ReportOptions,
  ): Edited<PackageId>
  /** Gives the ids of the packages that went along. */
  removeDependency(dependencyPackageId: PackageId): Edited<readonly PackageId[]>
  updatePackageMetadata(update: { readonly name?: string; readonly version?: string }): Edited<undefined>
}

type Edited<Value> = Result<Value, DisplayError>

/** Edits of the open project's packages as wholes; the last two are for the package named here. */
export const usePackageManagement = (packageId?: PackageId): PackageManagement =>
  useMemo(() => packageManagementOf(packageId), [packageId])

export const packageManagementOf = (ownId?: PackageId): PackageManagement => ({
  createPackage(input, { silentOnFailure: silent = false } = {}) {
    const named = Result.combine({
      packageId: () => atField('packageId', PackageId.create(input.packageId.trim())),
      name: () => atField('name', PackageName.create(input.name.trim())),
    })
    const created = Result.flatMap(named, ({ packageId, name }) =>
      executeProjectCommand(({ project }) =>
        Result.map(withNewPackage(project, packageId, name), (edited) => ({ project: edited, result: packageId })),
      ),
    )
    return reportCommand(created, { silent })
  },

  removePackage: (packageId) =>
    reportCommand(executeProjectCommand(({ project }) => Result.map(remove({ project, packageId }), reduction))),

  renameLocalPackage({ packageId, nextPackageId }, { silentOnFailure: silent = false } = {}) {
    const renamed = Result.flatMap(atField('packageId', PackageId.create(nextPackageId.trim())), (newId) =>
      executeProjectCommand(({ project }) =>
        Result.map(Result.mapError(renameLocal(project, packageId, newId), atIdField), (edited) => ({
          project: edited,
          result: newId,
          rename: { oldId: packageId, newId },
        })),
      ),
    )
    return reportCommand(renamed, { silent })
  },

  removeDependency: (dependencyPackageId) =>
    runPackageCommand(ownId, ({ project, pkg }) =>
      Result.map(removeDependency({ project, packageId: pkg.id, dependencyPackageId }), reduction),
    ),

  /** The form that asks for them shows the error. */
  updatePackageMetadata: ({ name, version }) =>
    runPackageCommand(
      ownId,
      ({ pkg }) => {
        const values = Result.combine({
          pkg: () => editablePackageFromPackage(pkg),
          name: () =>
            name === undefined ? Result.success(pkg.name) : atField('name', PackageName.create(name.trim())),
        })
        const edited = Result.flatMap(values, ({ pkg: editable, name: newName }) =>
          atField('version', EditablePackage.updateMetadata(editable, { name: newName, version })),
        )
        return Result.map(edited, (edit) => ({ edit, result: undefined }))
      },
      { silent: true },
    ),
})

export const withNewPackage = (project: Project, id: PackageId, name: PackageName): Result<Project, ApplicationError> =>
  Result.flatMap(atField('packageId', project.withAddedPackage(Package.createLocal(id, name))), (edited) =>
    Result.map(checkPersistedPackageDirectoryName(project, id), () => edited),
  )

const reduction = ({ project, removedPackageIds: result }: ReducedProject) => ({ project, result })

/** Unless the package itself is gone or cannot be edited, another id may do. */
const atIdField = (error: ApplicationError): ApplicationError =>
  error.kind === 'validationError' ? { ...error, field: 'packageId' } : error

const atField = <Value>(field: string, result: Result<Value, MappableError>): Result<Value, ApplicationError> =>
  Result.mapError(result, (error) => ({ ...toApplicationError(error), field }))
