import { useCallback } from 'react'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { showError, showSuccess } from '#ui/kit/notices/toasts.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { executePackageCommand } from '#ui/shell/workspace/package-commands.ts'
import { type ShownRefusal, StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

export type CommandOptions = {
  /** The caller shows the error itself. */
  readonly silent?: boolean
  readonly successMessage?: LateText
}

type RunPackageCommand = <Value>(
  command: PackageCommand<Value, ShownRefusal>,
  options?: CommandOptions,
) => Result<Value, DisplayError>

/** Edits one package of the open project; the same function until the package is another one. */
export const usePackageCommand = (packageId: PackageId | undefined): RunPackageCommand =>
  useCallback((command, options) => runPackageCommand(packageId, command, options), [packageId])

export const runPackageCommand = <Value>(
  packageId: PackageId | undefined,
  command: PackageCommand<Value, ShownRefusal>,
  options?: CommandOptions,
): Result<Value, DisplayError> =>
  reportCommand(packageId === undefined ? noPackage() : executePackageCommand(packageId, command), options)

const noPackage = () =>
  Result.failure(activeTab()?._project ? StoreMutationError.noPackageSelected : StoreMutationError.projectNotLoaded)

/** Tells the user how a command went, as far as the caller does not. */
export function reportCommand<Value>(
  outcome: Result<Value, ShownRefusal | StoreMutationError>,
  { silent = false, successMessage }: CommandOptions = {},
): Result<Value, DisplayError> {
  const shown = Result.mapError(outcome, StoreMutationError.mapCommandFailure)
  if (shown.kind === 'failure' && !silent) showError(shown.error)
  if (shown.kind === 'success' && successMessage !== undefined) showSuccess(successMessage)
  return shown
}
