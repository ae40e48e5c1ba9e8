/*
 * Turns an error into a headline with detail lines, or into one joined line, in the language of
 * the translator given. errorWordingIn binds the translator and the names once, and its error
 * methods lead to displayParts, which chooses the path by the error's kind. An adapter error finds
 * its text through its code, a diagnosed error is unwrapped and worded again, a refused step
 * gathers the reasons of its items, and the rest goes to applicationErrorParts. A code without a
 * text is shown together with what the error carries, so a new code still yields a message.
 */
import type { BackendFailureCode, DeployUiErrorCode } from '#core/contract/backend.ts'
import { kvxFailureReasonLines } from '#core/messages/deploy/backend-result.ts'
import { createFindingNames, type FindingNames } from '#core/messages/findings/finding-names.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { isApplicationError, type MessageContext, type TaggedRecord } from '#core/values/errors/application-error.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import {
  ADAPTER_ERROR_CODES,
  type AdapterError,
  type DIRECTORY_REFUSAL_CODES,
  type DisplayError,
  type HOST_OBSTACLE_CODES,
  type ROW_EDIT_CODES,
} from '#core/values/errors/display-error.ts'
import type { DirectoryCapabilityKind, DirectoryRefusal, IpcRejectionCode } from '#core/values/errors/ipc-rejection.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { applicationErrorParts, type ErrorParts, lineOf } from './application-error-texts.ts'
import { isProjectAdapterCode, PROJECT_ADAPTER_MESSAGE_KEYS, type ProjectAdapterCode } from './project-adapter.ts'
import { carriedLines } from './unlocalized-error.ts'

/** Turns errors into what the user reads, in the language of its translations. */
export interface ErrorWording {
  /** What the things are called that errors name. */
  readonly names: FindingNames
  /**
   * Headline and details joined, for places that take a single line, such as "The project files
   * could not be read or written. Disk full."
   */
  errorLine(error: DisplayError): string
  /**
   * For callers that lay out the details themselves. The details may be empty; the headline then
   * says it all.
   */
  errorParts(error: DisplayError): { readonly headline: string; readonly details: readonly string[] }
  /** The same, as alerts and toasts take it. */
  errorAlert(error: DisplayError): { readonly description: string; readonly items: readonly string[] }
  /**
   * Words a diagnostic that stands on its own, outside an error.
   */
  diagnostic(diagnostic: Diagnostic): string
}

/**
 * Errors without a text of their own are shown by their code and what they carry. Without `names` the things of a
 * project are called as the errors call them.
 */
export function errorWordingIn({
  translations: t,
  names = createFindingNames(t),
}: {
  readonly translations: Translate
  readonly names?: FindingNames
}): ErrorWording {
  // displayParts takes its translator from names, while diagnostic below uses t. Names that a
  // caller passes in must therefore be made with the same translations, or errors and diagnostics
  // come out in different languages.
  const errorParts = (error: DisplayError): ErrorParts => displayParts(error, names)
  return {
    names,
    errorLine: (error) => lineOf(errorParts(error), names),
    errorParts,
    // Calls errorParts through the closure and not through this, so the methods still work when
    // they are taken out of the object, as the tests do.
    errorAlert(error) {
      const { headline, details } = errorParts(error)
      return { description: headline, items: details }
    },
    diagnostic: (diagnostic) => diagnosticLine(t, diagnostic),
  }
}

/** Codes of failures outside the domain core that have a text. */
type WordedCode =
  | Exclude<(typeof ADAPTER_ERROR_CODES)[keyof typeof ADAPTER_ERROR_CODES], ProjectAdapterCode>
  | (typeof HOST_OBSTACLE_CODES)[keyof typeof HOST_OBSTACLE_CODES]
  | (typeof ROW_EDIT_CODES)[keyof typeof ROW_EDIT_CODES]
  | (typeof DIRECTORY_REFUSAL_CODES)[DirectoryCapabilityKind][DirectoryRefusal]
  | Extract<(typeof DeployUiErrorCode)[keyof typeof DeployUiErrorCode], string>
  | BackendFailureCode
  | IpcRejectionCode

/**
 * Paths below validation:adapters, so NETWORK leads to validation:adapters.kvx.network. As a
 * Record over WordedCode the table must have an entry for each code of the union: a code added
 * there does not compile until it has a text here. UNKNOWN and DEPLOY_UNKNOWN share one text on
 * purpose of the table, so their lines cannot be told apart.
 */
const TEXT_OF_CODE: Readonly<Record<WordedCode, TextBelow<'validation:adapters'>>> = {
  PACKAGE_NOT_FOUND: 'packageNotFound',
  PACKAGE_NOT_LOADED: 'packageNotLoaded',
  UNEXPECTED_ERROR: 'unexpectedError',
  APP_CLOSE_ENDED: 'appClose.ended',
  APP_CLOSE_UNANSWERED: 'appClose.unanswered',
  APP_CLOSE_UNCANCELLED: 'appClose.uncancelled',
  PROJECT_NOT_LOADED: 'projectNotLoaded',
  PROJECT_NOT_OPENED: 'projectNotOpened',
  HOST_CONTRACT_BROKEN: 'hostContractBroken',
  CLIPBOARD_NOT_WRITTEN: 'clipboardNotWritten',
  TYPE_NOT_FOUND: 'typeNotFound',
  INVALID_DOMAIN_TYPE_URL: 'invalidTypeUrl',
  RESOURCE_NOT_FOUND: 'resourceNotFound',
  INVALID_RESOURCE_URL: 'invalidResourceUrl',
  TRANSFORM_NOT_FOUND: 'transformNotFound',
  INVALID_TRANSFORM_URL: 'invalidTransformUrl',
  UI_COMPONENT_NOT_FOUND: 'uiComponentNotFound',
  INVALID_UI_COMPONENT_URL: 'invalidUiComponentUrl',

  PARTIAL_ROW_INSERT: 'rowEdit.partialInsert',
  PARTIAL_CELL_CLEAR: 'rowEdit.partialClear',
  PARTIAL_CELL_PASTE: 'rowEdit.partialPaste',
  STALE_ROW_SELECTION: 'rowEdit.staleSelection',
  ROW_SUPPRESSED: 'rowEdit.hiddenRow',
  ROW_CONFLICT_UNCONFIRMED: 'rowEdit.disputedRow',
  DELETE_REQUIRES_AUTHORED_ROWS: 'rowEdit.foreignRow',

  NO_DIALOG_PROGRAM: 'obstacle.noDialogProgram',
  UNREADABLE_FILE: 'obstacle.unreadableFile',

  IPC_INTERNAL_ERROR: 'ipc.internalError',
  IPC_INVALID_PAYLOAD: 'ipc.invalidPayload',
  IPC_PAYLOAD_TOO_LARGE: 'ipc.payloadTooLarge',
  IPC_PERMISSION_DENIED: 'ipc.permissionDenied',
  IPC_NAVIGATION_INTERRUPTED: 'ipc.navigationInterrupted',

  REQUEST_REJECTED: 'kvx.requestRejected',
  AUTH_EXPIRED: 'kvx.authExpired',
  PROJECT_TOKEN_EXPIRED: 'kvx.projectTokenExpired',
  PERMISSION_DENIED: 'kvx.permissionDenied',
  NOT_FOUND: 'kvx.notFound',
  TIMEOUT: 'kvx.timeout',
  NETWORK: 'kvx.network',
  ANSWER_UNREADABLE: 'kvx.answerUnreadable',
  CONFLICT: 'kvx.conflict',
  RATE_LIMITED: 'kvx.rateLimited',
  SERVICE_UNAVAILABLE: 'kvx.serviceUnavailable',
  UNKNOWN: 'kvx.unknown',
  OTP_REQUIRED: 'kvx.otpRequired',
  AUTH_FAILED: 'kvx.authFailed',
  DEPLOY_UNKNOWN: 'kvx.unknown',
  DEPLOY_STACK_STATUS_EMPTY: 'kvx.stackStatusEmpty',
  DEPLOY_TEMPLATE_TOO_LARGE: 'kvx.templateTooLarge',
  DEPLOY_STACK_FAILED: 'kvx.stackFailed',
  DEPLOY_STACK_HALF_CHANGED: 'kvx.stackHalfChanged',
  DEPLOY_STACK_DELETED: 'kvx.stackDeleted',
  DEPLOY_STACK_BUSY: 'kvx.stackBusy',
  DEPLOY_STACK_UNSETTLED: 'kvx.stackUnsettled',
  DEPLOY_REGION_REQUIRED: 'kvx.regionRequired',
  DEPLOY_REGION_INVALID: 'kvx.regionInvalid',
  DEPLOY_REGION_UNREACHABLE: 'kvx.regionUnreachable',
  DEPLOY_CERTIFICATE_UNTRUSTED: 'kvx.certificateUntrusted',
  DEPLOY_REGION_NOT_IN_PROJECT: 'kvx.regionNotInProject',
  DEPLOY_ENDPOINT_MISSING: 'kvx.endpointMissing',
  DEPLOY_ENDPOINT_INVALID: 'kvx.endpointInvalid',
  DEPLOY_SETTINGS_UNREADABLE: 'kvx.settingsUnreadable',
  DEPLOY_SETTINGS_UNWRITABLE: 'kvx.settingsUnwritable',

  EXPORT_DIRECTORY_MOVED: 'directory.export.moved',
  EXPORT_DIRECTORY_MISSING: 'directory.export.missing',
  EXPORT_DIRECTORY_UNREADABLE: 'directory.export.unreadable',
  EXPORT_DIRECTORY_FAILED: 'directory.export.failed',
  LOCAL_PACKAGE_DIRECTORY_MOVED: 'directory.localPackage.moved',
  LOCAL_PACKAGE_DIRECTORY_MISSING: 'directory.localPackage.missing',
  LOCAL_PACKAGE_DIRECTORY_UNREADABLE: 'directory.localPackage.unreadable',
  LOCAL_PACKAGE_DIRECTORY_FAILED: 'directory.localPackage.failed',
  PROJECT_DIRECTORY_MOVED: 'directory.project.moved',
  PROJECT_DIRECTORY_MISSING: 'directory.project.missing',
  PROJECT_DIRECTORY_UNREADABLE: 'directory.project.unreadable',
  PROJECT_DIRECTORY_FAILED: 'directory.project.failed',
  PARENT_DIRECTORY_MOVED: 'directory.parent.moved',
  PARENT_DIRECTORY_MISSING: 'directory.parent.missing',
  PARENT_DIRECTORY_UNREADABLE: 'directory.parent.unreadable',
  PARENT_DIRECTORY_FAILED: 'directory.parent.failed',
}

/**
 * Codes arrive as plain strings that the table may not hold. Only own keys count, so an inherited
 * name such as constructor is not looked up as a text.
 */
const isWordedCode = (code: string): code is WordedCode => Object.hasOwn(TEXT_OF_CODE, code)

/**
 * The table of project folders holds complete keys, this file's table only what follows the
 * prefix. DIRECTORY_NAME_EMPTY gives validation:adapters.project.directoryNameRefused.empty as it
 * stands, and TIMEOUT is completed to validation:adapters.kvx.timeout. With undefined,
 * adapterParts turns to its fallback.
 */
function textKeyOf(code: string): TextKey | undefined {
  if (isProjectAdapterCode(code)) return PROJECT_ADAPTER_MESSAGE_KEYS[code]
  return isWordedCode(code) ? `validation:adapters.${TEXT_OF_CODE[code]}` : undefined
}

/** Only the error's own message tells one such error from another. */
const CODES_WITH_MESSAGE: readonly string[] = [
  ADAPTER_ERROR_CODES.unexpected_error,
  ADAPTER_ERROR_CODES.hostContractBroken,
]

/**
 * Calls itself for the error inside a diagnosed one. The inner headline stays, and the diagnostics
 * are added after the inner details.
 */
function displayParts(error: DisplayError, names: FindingNames): ErrorParts {
  const { t } = names
  switch (error.kind) {
    case 'diagnosedError': {
      const { headline, details } = displayParts(error.error, names)
      // Warnings are kept out of the comparison below, but they still get lines of their own.
      const problems = error.diagnostics.filter(({ severity }) => severity === 'error')
      // What a message joins in English, the diagnostics say in the user's language.
      const joined = joinMessages(problems.map(({ message }) => message))
      const lines = error.diagnostics.map((diagnostic) => diagnosticLine(t, diagnostic))
      // A detail goes only if it equals the joined messages exactly. If the errors say A and B,
      // the detail that joins both is replaced by one line for each, while an unrelated "Disk
      // full" stays.
      return { headline, details: [...details.filter((detail) => detail !== joined), ...lines] }
    }
    case 'adapterError':
      return adapterParts(t, error)
    // The headline counts the items before equal lines are merged: three items, two of them with
    // the same reason, give a count of 3 and two details. The set keeps the order in which the
    // reasons first appear.
    case 'allRefused':
      return {
        headline: t('validation:stepRefused', { count: error.diagnostics.length }),
        details: [...new Set(error.diagnostics.flatMap((diagnostic) => refusedItemLines(diagnostic, names)))],
      }
    default:
      return applicationErrorParts(error, names)
  }
}

/** Each row or cell of a refused step has an error of its own. */
function refusedItemLines({ error }: TaggedRecord, names: FindingNames): readonly string[] {
  // The headline and details of an item are joined here, so that an item adds at most one line to
  // the list.
  if (isApplicationError(error)) return [lineOf(applicationErrorParts(error, names), names)]
  // This refusal is no application error and is known by its kind alone. An item of neither shape
  // adds no line, though the headline has counted it.
  const isOvertaken = isPlainObject(error) && error.kind === 'cellChangedBeforeClear'
  return isOvertaken ? [names.t('validation:applicationError.cellChangedBeforeClear')] : []
}

function adapterParts(t: Translate, error: AdapterError): ErrorParts {
  // Worked out before the headline, because variantOf must know whether the backend gave any
  // reasons.
  const details = detailLines(t, error)
  const textKey = textKeyOf(error.code)
  if (textKey === undefined) {
    // Without a text the raw material is shown: the message, the params, then the details. Empty
    // lines are dropped, so an error without a message does not begin with a blank one.
    const carried = [error.message, ...carriedLines(error.params, error.code), ...details]
    return {
      headline: t('validation:errorWithoutText', { code: error.code }),
      details: carried.filter((line) => line !== ''),
    }
  }
  // Later parts win. A context or count from variantOf replaces a param of that name, and a
  // translated label replaces both.
  const headline = t(textKey, { ...error.params, ...variantOf(error, details), ...labelTexts(t, error) })
  // An empty message is skipped, as it would add a blank detail.
  const saysMessage = CODES_WITH_MESSAGE.includes(error.code) && error.message !== ''
  return { headline, details: saysMessage ? [error.message, ...details] : details }
}

/**
 * Where the backend says how long to wait, people read it instead of "a moment". Where it says nothing at all, nobody is
 * asked to correct what it reports. An address that the form asks for needs no file in which to look for it.
 */
function variantOf({ code, params = {} }: AdapterError, reasons: readonly string[]): MessageContext {
  const { seconds, address } = params
  // A waiting time comes before the other variants, whatever the code is. With 30 seconds the text
  // for "retryAfter" gets a count of 30; a value that is not a number is ignored.
  if (typeof seconds === 'number') return { context: 'retryAfter', count: seconds }
  if (code === 'DEPLOY_REGION_UNREACHABLE' && address !== undefined) return { context: 'askedFor' }
  // Any other error keeps the words of the mode in which people are.
  return code === 'REQUEST_REJECTED' && reasons.length === 0 ? { context: 'withoutReasons' } : {}
}

/**
 * Labels are texts that stand inside the headline, such as the repair for a template that is too
 * large. They are translated with the params of the error, so they can show its values, and keep
 * their names as parameters of the headline.
 */
const labelTexts = (t: Translate, { labelParams = {}, params }: AdapterError): MessageContext =>
  Object.fromEntries(Object.entries(labelParams).map(([name, { messageKey }]) => [name, t(messageKey, params)]))

/** What the backend objects to, or the number under which the host has noted the failure. */
function detailLines(t: Translate, error: AdapterError): readonly string[] {
  const { details } = error
  // A plain object is searched for the number of the request, and without a string there it gives
  // no line. Whatever else stands in details, a list or nothing, is left to the reasons of the
  // backend.
  if (!isPlainObject(details)) return kvxFailureReasonLines(t, error)
  const { requestId } = details
  return typeof requestId === 'string' ? [t('validation:adapters.requestId', { requestId })] : []
}

/**
 * The message goes along as the text to use when the key has none. It comes after the metadata, so
 * an entry called defaultValue there cannot replace it.
 */
const diagnosticLine = (t: Translate, { messageKey, message, metadata }: Diagnostic): string =>
  messageKey === undefined ? message : t(messageKey, { ...metadata, defaultValue: message })

/** What was noticed on the way to a result, worded. */
export const warningMessages = (t: Translate, diagnostics: readonly Diagnostic[]): readonly string[] =>
  diagnostics.map((diagnostic) => diagnosticLine(t, diagnostic))
