import { changeRemotePackage, type RemoteUpdateRequest } from '#core/editing/packages/remote-change.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type AdditionOptions, runAddition } from '#ui/pages/packages/add/run-addition.ts'
import { mapDiagnosticInstallResult, mapUpdateDependencyResult } from '#ui/shell/registry/dependency-change-result.ts'

/** A dependency that comes from the registry or from GitHub. */
type RemoteDependency = {
  /** Declares it. */
  readonly ownerId: PackageId
  readonly packageId: PackageId
}

type DependencyUpdate = RemoteDependency & Pick<RemoteUpdateRequest, 'knownDefaultBranchHead'>

/** Takes the newest version that the declaration admits. */
export const updateDependency = ({ ownerId, ...update }: DependencyUpdate) =>
  runAddition({ kind: 'present', packageId: ownerId }, {}, async ({ before, ...context }) =>
    Result.map(
      mapUpdateDependencyResult(
        before,
        context.lockEntries,
        await changeRemotePackage({ kind: 'update', ...context, ...update }),
      ),
      (change) => ({ ...change, installedPackageId: update.packageId }),
    ),
  )

/** Declares other versions, and takes the newest one of them. Without a range any will do. */
export const changeDependencyRange = (
  { ownerId, packageId }: RemoteDependency,
  versionRange: string | undefined,
  options: AdditionOptions,
) =>
  runAddition({ kind: 'present', packageId: ownerId }, options, async ({ before, ...context }) =>
    mapDiagnosticInstallResult(
      before,
      context.lockEntries,
      await changeRemotePackage({ kind: 'changeRange', ...context, packageId, versionRange }),
      ({ installedPackageId }) => ({ installedPackageId }),
    ),
  )

/** Puts the package that is declared into the place of one from elsewhere. */
export const reinstallDependency = (
  { ownerId, packageId }: RemoteDependency,
  wanted: { readonly source: RemotePackageLocator; readonly versionRange?: string | undefined },
  options: AdditionOptions,
) =>
  runAddition({ kind: 'present', packageId: ownerId }, options, async ({ before, ...context }) =>
    mapDiagnosticInstallResult(
      before,
      context.lockEntries,
      await changeRemotePackage({ kind: 'reinstall', ...context, ...wanted, packageId }),
      ({ installedPackageId }) => ({ installedPackageId }),
    ),
  )
