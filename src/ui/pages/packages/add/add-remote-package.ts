/*
 * Hands runAddition the work of adding a remote package: changeRemotePackage makes the change, and
 * mapDiagnosticInstallResult turns its result into an outcome. The project from before and the
 * lock entries go to that mapping as well, because the change is described against them. Of the
 * result's own values, only installedPackageId is picked out for the outcome.
 */
import { changeRemotePackage } from '#core/editing/packages/remote-change.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import { mapDiagnosticInstallResult } from '#ui/shell/registry/dependency-change-result.ts'
import { type AdditionOptions, type AdditionOutcome, runAddition } from './run-addition.ts'
import type { TargetPackage } from './target-package.ts'

export type RemoteAddition = {
  readonly source: RemotePackageLocator
  /** The newest version unless given. */
  readonly versionRange?: string | undefined
  readonly target: TargetPackage
}

/** Adds a package from the registry or from GitHub, with all that it needs. */
export const addRemotePackage = (
  { source, versionRange, target }: RemoteAddition,
  options: AdditionOptions,
): Promise<AdditionOutcome> =>
  runAddition(target, options, async ({ before, ...context }) =>
    mapDiagnosticInstallResult(
      before,
      context.lockEntries,
      await changeRemotePackage({ kind: 'add', ...context, source, versionRange }),
      ({ installedPackageId }) => ({ installedPackageId }),
    ),
  )
