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

/** Texts are taken as typed. An error of one of them has its name as `field`, and the form that asks for them shows it. */
type PackageManagement = {
  createPackage(input: { readonly packageId: string; readonly name: string }): Edited<PackageId>
  /** Gives the ids of all packages that went; the others had been there for this one alone. */
  removePackage(packageId: PackageId): Edited<readonly PackageId[]>
  renameLocalPackage(input: { readonly packageId: PackageId; readonly nextPackageId: string }): Edited<PackageId>
  /** Gives the ids of the packages that went along. */
  removeDependency(dependencyPackageId: PackageId): Edited<readonly PackageId[]>
  updatePackageMetadata(update: { readonly name?: string; readonly version?: string }): Edited<undefined>
}

type Edited<Value> = Result<Value, DisplayError>

/** Edits of the open project's packages as wholes; the last two are for the package named here. */
export const usePackageManagement = (packageId?: PackageId): PackageManagement =>
  useMemo(() => packageManagementOf(packageId), [packageId])

export const packageManagementOf = (ownId?: PackageId): PackageManagement => ({
  createPackage: (input) => reportCommand(executeProjectCommand(createPackage(input)), { silent: true }),

  removePackage: (packageId) => reportCommand(executeProjectCommand(removePackage(packageId))),

  renameLocalPackage: ({ packageId, nextPackageId }) =>
    reportCommand(executeProjectCommand(changePackageId(packageId, nextPackageId)), { silent: true }),

  removeDependency: (dependencyPackageId) => runPackageCommand(ownId, removePackageDependency(dependencyPackageId)),

  updatePackageMetadata: (update) => runPackageCommand(ownId, changePackageMetadata(update), { silent: true }),
})
