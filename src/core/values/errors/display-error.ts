import type { TextKey } from '#core/messages/text-key.ts'
import type { ApplicationError, MessageContext, TaggedRecord } from './application-error.ts'
import type { Diagnostic } from './diagnostic-result.ts'
import { errorText } from './error-text.ts'
import {
  type CaughtIpcRejection,
  type DirectoryCapabilityKind,
  type DirectoryRefusal,
  directoryRefusalOf,
  type HostObstacle,
  hostObstacleOf,
  isIpcRejection,
  isIpcRejectionCode,
} from './ipc-rejection.ts'

/** An error as the window shows it. */
export type DisplayError = PlainDisplayError | DiagnosedError

export type PlainDisplayError = ApplicationError | AdapterError | StepRefusal

/** A failure outside the domain core, worded by its code. */
export type AdapterError = AdapterErrorOptions & {
  readonly kind: 'adapterError'
  readonly code: string
  /** English, for the console and where the code has no text. */
  readonly message: string
}

export type AdapterErrorOptions = {
  readonly params?: MessageContext
  /** Parameters that are texts themselves; they take the other parameters. */
  readonly labelParams?: Readonly<Record<string, LabelParam>>
  readonly details?: readonly unknown[] | Readonly<Record<string, unknown>>
  readonly cause?: ApplicationError
}

export type LabelParam = { readonly kind: 'message'; readonly messageKey: TextKey }

/** A whole step was refused, and each refused row or cell is still named. */
export type StepRefusal<StepDiagnostic = TaggedRecord> = {
  readonly kind: 'allRefused'
  readonly scope: 'step'
  /** The step had exactly one item. */
  readonly single: boolean
  readonly diagnostics: readonly StepDiagnostic[]
}

/** An error with the diagnostics that were gathered on the way to it. */
type DiagnosedError = {
  readonly kind: 'diagnosedError'
  readonly error: PlainDisplayError
  readonly diagnostics: readonly Diagnostic[]
}

export const ADAPTER_ERROR_CODES = {
  PACKAGE_NOT_FOUND: 'PACKAGE_NOT_FOUND',
  packageNotLoaded: 'PACKAGE_NOT_LOADED',
  unexpected_error: 'UNEXPECTED_ERROR',
  appCloseEnded: 'APP_CLOSE_ENDED',
  appCloseUnanswered: 'APP_CLOSE_UNANSWERED',
  appCloseUncancelled: 'APP_CLOSE_UNCANCELLED',
  projectNotLoaded: 'PROJECT_NOT_LOADED',
  staleProjectOperation: 'PROJECT_OPERATION_STALE',
  projectNotOpened: 'PROJECT_NOT_OPENED',
  hostContractBroken: 'HOST_CONTRACT_BROKEN',
  clipboardNotWritten: 'CLIPBOARD_NOT_WRITTEN',
  typeNotFound: 'TYPE_NOT_FOUND',
  invalidTypeUrl: 'INVALID_DOMAIN_TYPE_URL',
  resourceNotFound: 'RESOURCE_NOT_FOUND',
  invalidResourceUrl: 'INVALID_RESOURCE_URL',
  transformNotFound: 'TRANSFORM_NOT_FOUND',
  invalidTransformUrl: 'INVALID_TRANSFORM_URL',
  uiComponentNotFound: 'UI_COMPONENT_NOT_FOUND',
  invalidUiComponentUrl: 'INVALID_UI_COMPONENT_URL',
} as const

/** Codes for what the user has to mend on the computer. */
export const HOST_OBSTACLE_CODES = {
  noDialogProgram: 'NO_DIALOG_PROGRAM',
  unreadableFile: 'UNREADABLE_FILE',
} as const satisfies Readonly<Record<HostObstacle['kind'], string>>

/** Codes for edits of rows that were made in part, or that the selection does not allow. */
export const ROW_EDIT_CODES = {
  partialInsert: 'PARTIAL_ROW_INSERT',
  partialClear: 'PARTIAL_CELL_CLEAR',
  partialPaste: 'PARTIAL_CELL_PASTE',
  staleSelection: 'STALE_ROW_SELECTION',
  hiddenRow: 'ROW_SUPPRESSED',
  disputedRow: 'ROW_CONFLICT_UNCONFIRMED',
  foreignRow: 'DELETE_REQUIRES_AUTHORED_ROWS',
} as const

/** Codes for a picked directory that no longer is what it was, by what it had been picked for. */
export const DIRECTORY_REFUSAL_CODES = {
  export: {
    moved: 'EXPORT_DIRECTORY_MOVED',
    missing: 'EXPORT_DIRECTORY_MISSING',
    unreadable: 'EXPORT_DIRECTORY_UNREADABLE',
    failed: 'EXPORT_DIRECTORY_FAILED',
  },
  localPackage: {
    moved: 'LOCAL_PACKAGE_DIRECTORY_MOVED',
    missing: 'LOCAL_PACKAGE_DIRECTORY_MISSING',
    unreadable: 'LOCAL_PACKAGE_DIRECTORY_UNREADABLE',
    failed: 'LOCAL_PACKAGE_DIRECTORY_FAILED',
  },
  project: {
    moved: 'PROJECT_DIRECTORY_MOVED',
    missing: 'PROJECT_DIRECTORY_MISSING',
    unreadable: 'PROJECT_DIRECTORY_UNREADABLE',
    failed: 'PROJECT_DIRECTORY_FAILED',
  },
  parent: {
    moved: 'PARENT_DIRECTORY_MOVED',
    missing: 'PARENT_DIRECTORY_MISSING',
    unreadable: 'PARENT_DIRECTORY_UNREADABLE',
    failed: 'PARENT_DIRECTORY_FAILED',
  },
} as const satisfies Readonly<Record<DirectoryCapabilityKind, Readonly<Record<DirectoryRefusal, string>>>>

export const DisplayError = {
  adapter: (code: string, message: string, options: AdapterErrorOptions = {}): AdapterError => ({
    kind: 'adapterError',
    code,
    message,
    ...options,
  }),

  withDiagnostics: (error: PlainDisplayError, diagnostics: readonly Diagnostic[]): DisplayError =>
    diagnostics.length === 0 ? error : { kind: 'diagnosedError', error, diagnostics },

  /** The record under a display error, without its diagnostics. */
  unwrap: (error: DisplayError): PlainDisplayError => (error.kind === 'diagnosedError' ? error.error : error),

  applicationError(error: DisplayError): ApplicationError | undefined {
    const inner = DisplayError.unwrap(error)
    if (inner.kind === 'allRefused') return undefined
    return inner.kind === 'adapterError' ? inner.cause : inner
  },

  fromUnknown(thrown: unknown): DisplayError {
    if (isIpcRejection(thrown)) return ipcRejectionError(thrown)
    return DisplayError.adapter(ADAPTER_ERROR_CODES.unexpected_error, errorText(thrown))
  },

  fromClipboardCopyError: (thrown: unknown): DisplayError =>
    DisplayError.adapter(ADAPTER_ERROR_CODES.clipboardNotWritten, errorText(thrown)),
}

/** `directory` says for what the directory had been picked that the request names. */
export function ipcRejectionError(rejection: CaughtIpcRejection, directory?: DirectoryCapabilityKind): AdapterError {
  const { message, requestId } = rejection
  const obstacle = hostObstacleOf(rejection)
  if (obstacle !== undefined) {
    const { kind, ...params } = obstacle
    return DisplayError.adapter(HOST_OBSTACLE_CODES[kind], message, { params })
  }
  const details = typeof requestId === 'string' ? { details: { requestId } } : {}
  return DisplayError.adapter(rejectionCode(rejection, directory), message, details)
}

function rejectionCode(rejection: CaughtIpcRejection, directory: DirectoryCapabilityKind | undefined): string {
  const refusal = directoryRefusalOf(rejection)
  if (directory !== undefined && refusal !== undefined) return DIRECTORY_REFUSAL_CODES[directory][refusal]
  // The bridge itself rejects answers that are not as agreed.
  const isOurs = isIpcRejectionCode(rejection.code) || rejection.code === ADAPTER_ERROR_CODES.hostContractBroken
  return isOurs ? rejection.code : ADAPTER_ERROR_CODES.unexpected_error
}
