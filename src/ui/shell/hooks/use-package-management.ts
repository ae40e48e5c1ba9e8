import { useMemo } from 'react'
import {
  changePackageId,
  changePackageMetadata,
  createPackage,
  removePackage,
  removePackageDependency,
} from '#core/editing/packages/package-commands.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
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
  /** The form that asks for them shows the error. */
  updatePackageMetadata(update: { readonly name?: string; readonly version?: string }): Edited<undefined>
}

type Edited<Value> = Result<Value, DisplayError>

/** Edits of the open project's packages as wholes; the last two are for the package named here. */
export const usePackageManagement = (packageId?: PackageId): PackageManagement =>
  useMemo(() => packageManagementOf(packageId), [packageId])

export const packageManagementOf = (ownId?: PackageId): PackageManagement => ({
  createPackage: (input, { silentOnFailure: silent = false } = {}) =>
    reportCommand(executeProjectCommand(createPackage(input)), { silent }),

  removePackage: (packageId) => reportCommand(executeProjectCommand(removePackage(packageId))),

  renameLocalPackage: ({ packageId, nextPackageId }, { silentOnFailure: silent = false } = {}) =>
    reportCommand(executeProjectCommand(changePackageId(packageId, nextPackageId)), { silent }),

  removeDependency: (dependencyPackageId) => runPackageCommand(ownId, removePackageDependency(dependencyPackageId)),

  updatePackageMetadata: (update) => runPackageCommand(ownId, changePackageMetadata(update), { silent: true }),
})
