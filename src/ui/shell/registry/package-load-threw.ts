import { packageLoadFailure } from '#core/editing/packages/dependency-change.ts'
import { type DisplayError, ipcRejectionError } from '#core/values/errors/display-error.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { directoryRefusalOf, isIpcRejection } from '#core/values/errors/ipc-rejection.ts'

/** Why a package could not be read from the chosen folder, from what the request threw. */
export function packageLoadThrew(error: unknown): DisplayError {
  const refusal = isIpcRejection(error) ? directoryRefusalOf(error) : undefined
  if (isIpcRejection(error) && refusal === undefined) return ipcRejectionError(error)
  const messageKey =
    refusal === undefined
      ? 'validation:adapters.packageManagement.load.unexpected'
      : (`validation:adapters.directory.localPackage.${refusal}` as const)
  const message = isIpcRejection(error) ? error.message : errorText(error)
  return packageLoadFailure([{ kind: 'internal', message, localization: { messageKey, params: {} } }])
}
