import { packageLoadFailure } from '#core/editing/packages/dependency-change.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import { type DisplayError, ipcRejectionError } from '#core/values/errors/display-error.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { type DirectoryRefusal, directoryRefusalOf, isIpcRejection } from '#core/values/errors/ipc-rejection.ts'

const LOAD_TEXTS = 'validation:adapters.packageManagement.load'

const SELECTED_FOLDER_REFUSAL_KEYS: Readonly<Record<DirectoryRefusal, TextBelow<typeof LOAD_TEXTS>>> = {
  failed: 'directoryFailed',
  missing: 'directoryMissing',
  moved: 'readRootChanged',
  unreadable: 'directoryUnreadable',
}

/** Why a package could not be read from the chosen folder, from what the request threw. */
export function packageLoadThrew(error: unknown): DisplayError {
  const refusal = isIpcRejection(error) ? directoryRefusalOf(error) : undefined
  if (isIpcRejection(error) && refusal === undefined) return ipcRejectionError(error)
  const key = refusal === undefined ? 'unexpected' : SELECTED_FOLDER_REFUSAL_KEYS[refusal]
  const message = isIpcRejection(error) ? error.message : errorText(error)
  const localization = { messageKey: `${LOAD_TEXTS}.${key}`, params: {} } as const
  return packageLoadFailure([{ kind: 'internal', message, localization }])
}
