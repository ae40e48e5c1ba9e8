/*
 * Turns a display error into a headline with detail lines, from which the one-line and alert forms
 * are derived. displayParts chooses the route by kind: a diagnosed error is unwrapped recursively,
 * an adapter error is looked up by code in ADAPTER_KEYS, and an application error goes through
 * wordedParts. An adapter code or application error kind without a text ends at
 * validation:errorWithoutText, with the code in the headline and the carried values as details.
 * The translator is passed down as an argument, so the tables hold keys and no text.
 */
import { type BackendFailureCode, DeployUiErrorCode } from '#core/contract/backend.ts'
import type { ApplicationError, MessageContext } from '#core/values/errors/application-error.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import {
  ADAPTER_ERROR_CODES,
  type AdapterError,
  DIRECTORY_REFUSAL_CODES,
  type DisplayError,
  HOST_OBSTACLE_CODES,
} from '#core/values/errors/display-error.ts'
import type { IpcRejectionCode } from '#core/values/errors/ipc-rejection.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { notFound } from './labels.ts'
import { joinSentences } from './name-list.ts'
import { formatRestoreFailures } from './restore-failure.ts'
import type { Translate } from './translator.ts'
import { carriedLines, unlocalizedErrorParts } from './unlocalized-error.ts'

/** Turns errors into what the user reads, in the language of its translations. */
export interface ErrorWording {
  errorLine(error: DisplayError): string
  errorParts(error: DisplayError): { readonly headline: string; readonly details: readonly string[] }
  /** The same, as alerts and toasts take it. */
  errorAlert(error: DisplayError): { readonly description: string; readonly items: readonly string[] }
  diagnostic(diagnostic: Diagnostic): string
}

/** Errors without a text of their own are shown by their code and what they carry. */
export function errorWordingIn({ translations: t }: { readonly translations: Translate }): ErrorWording {
  // The returned functions share this closure instead of calling each other through "this", so a
  // caller can destructure errorLine alone, and the line and the alert are built from the same
  // parts.
  const errorParts = (error: DisplayError): Parts => displayParts(t, error)
  return {
    errorLine: (error) => lineOf(t, errorParts(error)),
    errorParts,
    errorAlert(error) {
      const { headline, details } = errorParts(error)
      return { description: headline, items: details }
    },
    diagnostic: (diagnostic) => diagnosticLine(t, diagnostic),
  }
}

type Parts = { readonly headline: string; readonly details: readonly string[] }

const lineOf = (t: Translate, { headline, details }: Parts): string => joinSentences(t, [headline, ...details])

/**
 * The Record type asks for a key per rejection code, so a code added to IpcRejectionCode does not
 * compile until it is given one here.
 */
const IPC_KEYS: Readonly<Record<IpcRejectionCode, string>> = {
  IPC_INTERNAL_ERROR: 'internalError',
  IPC_INVALID_PAYLOAD: 'invalidPayload',
  IPC_PAYLOAD_TOO_LARGE: 'payloadTooLarge',
  IPC_PERMISSION_DENIED: 'permissionDenied',
  IPC_NAVIGATION_INTERRUPTED: 'navigationInterrupted',
}

/**
 * Complete over BackendFailureCode in the same way. The keys land below "kvx", so TIMEOUT is
 * worded by validation:adapters.kvx.timeout.
 */
const BACKEND_KEYS: Readonly<Record<BackendFailureCode, string>> = {
  REQUEST_REJECTED: 'requestRejected',
  AUTH_EXPIRED: 'authExpired',
  PROJECT_TOKEN_EXPIRED: 'projectTokenExpired',
  PERMISSION_DENIED: 'permissionDenied',
  NOT_FOUND: 'notFound',
  TIMEOUT: 'timeout',
  NETWORK: 'network',
  CONFLICT: 'conflict',
  RATE_LIMITED: 'rateLimited',
  SERVICE_UNAVAILABLE: 'serviceUnavailable',
  UNKNOWN: 'unknown',
  OTP_REQUIRED: 'otpRequired',
  AUTH_FAILED: 'authFailed',
}

/**
 * Pairs each code with its prefixed key: "ipc" and IPC_PERMISSION_DENIED give
 * ["IPC_PERMISSION_DENIED", "ipc.permissionDenied"]. The pairs are spread into one Map, where a
 * code that occurs twice would keep the later key without any notice.
 */
const keysBelow = (prefix: string, keys: Readonly<Record<string, string>>): readonly [string, string][] =>
  Object.entries(keys).map(([code, key]) => [code, `${prefix}.${key}`])

/** Message keys below "validation:adapters" by adapter code. */
const ADAPTER_KEYS: ReadonlyMap<string, string> = new Map([
  [ADAPTER_ERROR_CODES.PACKAGE_NOT_FOUND, 'packageNotFound'],
  [ADAPTER_ERROR_CODES.unexpected_error, 'unexpectedError'],
  [DeployUiErrorCode.Unknown, 'kvx.unknown'],
  [DeployUiErrorCode.StackStatusEmpty, 'kvx.stackStatusEmpty'],
  [DeployUiErrorCode.TemplateTooLarge, 'kvx.templateTooLarge'],
  ...keysBelow('ipc', IPC_KEYS),
  ...keysBelow('kvx', BACKEND_KEYS),
  ...Object.entries(HOST_OBSTACLE_CODES).map(([kind, code]): [string, string] => [code, `obstacle.${kind}`]),
  ...Object.entries(DIRECTORY_REFUSAL_CODES).flatMap(([kind, codes]) =>
    Object.entries(codes).map(([refusal, code]): [string, string] => [code, `directory.${kind}.${refusal}`]),
  ),
])

function displayParts(t: Translate, error: DisplayError): Parts {
  switch (error.kind) {
    // The wrapped error keeps its headline, and its details stay ahead of the diagnostics: one
    // detail and two diagnostics give three lines in that order.
    case 'diagnosedError': {
      const { headline, details } = displayParts(t, error.error)
      return {
        headline,
        details: [...details, ...error.diagnostics.map((diagnostic) => diagnosticLine(t, diagnostic))],
      }
    }
    case 'adapterError':
      return adapterParts(t, error)
    // The details are the bare kinds of the diagnostics, not their messages. Repeated kinds are
    // kept, so the count in the headline equals the number of details.
    case 'allRefused':
      return {
        headline: t('validation:stepRefused', { count: error.diagnostics.length }),
        details: error.diagnostics.map(({ kind }) => kind),
      }
    // What remains after the cases above must be an ApplicationError for this call to compile, so
    // a new display kind outside that union needs a case of its own.
    default:
      return applicationErrorParts(t, error)
  }
}

function adapterParts(t: Translate, error: AdapterError): Parts {
  const key = ADAPTER_KEYS.get(error.code)
  const details = detailLines(t, error.details)
  if (key === undefined) {
    // Without a text, the reader gets the raw material: the error's message first, then its
    // parameters, then the lines made from its details.
    const carried = [error.message, ...carriedLines(error.params, error.code), ...details]
    return {
      headline: t('validation:errorWithoutText', { code: error.code }),
      details: carried.filter((line) => line !== ''),
    }
  }
  // The label texts are spread last, so a label replaces a plain parameter of the same name.
  const headline = t(`validation:adapters.${key}`, { ...error.params, ...labelTexts(t, error.labelParams) })
  // Only the error's own message tells one unexpected error from another.
  const isUnexpected = error.code === ADAPTER_ERROR_CODES.unexpected_error && error.message !== ''
  // For other codes that have a text, the error's own message is left out, since the headline
  // already says what happened.
  return { headline, details: isUnexpected ? [error.message, ...details] : details }
}

/** Label parameters of the kind "message" hold the key of a text. */
const labelTexts = (t: Translate, labels: MessageContext = {}): MessageContext =>
  Object.fromEntries(
    Object.entries(labels).flatMap(([name, label]) =>
      isPlainObject(label) && typeof label.messageKey === 'string' ? [[name, t(label.messageKey)]] : [],
    ),
  )

/** What the backend objects to, or the number under which the host has noted the failure. */
function detailLines(t: Translate, details: AdapterError['details']): readonly string[] {
  if (details === undefined) return []
  // A plain object yields at most one line, and only when its requestId is a string; other members
  // are ignored.
  if (isPlainObject(details)) {
    const { requestId } = details
    return typeof requestId === 'string' ? [t('validation:adapters.requestId', { requestId })] : []
  }
  if (!Array.isArray(details)) return []
  // Entries are checked one by one because their type is unknown here. One without a string
  // component or message is skipped and the rest still appear: three entries with one malformed
  // give two lines.
  return details.flatMap((detail: unknown) => {
    if (!isPlainObject(detail)) return []
    const { component, message } = detail
    if (typeof component !== 'string' || typeof message !== 'string') return []
    return [t('validation:adapters.kvx.reason', { component, message })]
  })
}

/**
 * Gives a result for any application error, whereas wordedParts may return undefined. Callers that
 * must show something use this one.
 */
function applicationErrorParts(t: Translate, error: ApplicationError): Parts {
  const worded = wordedParts(t, error)
  if (worded !== undefined) return worded
  const { code, carried } = unlocalizedErrorParts(error)
  return { headline: t('validation:errorWithoutText', { code }), details: carried }
}

/** Nothing for the kinds that have no text yet. */
function wordedParts(t: Translate, error: ApplicationError): Parts | undefined {
  switch (error.kind) {
    case 'notFound':
      return { headline: notFound(t, error), details: [] }
    case 'restoreFailed': {
      // Both members are optional on the error, so the defaults let the formatter work with an
      // empty list and a zero count.
      const { restores = [], unchained = { files: [], unnamed: 0 } } = error
      // Calls wordedParts and not applicationErrorParts, so that a refusal without a text reaches
      // the formatter as undefined instead of as a line with a code.
      const { headline, causes } = formatRestoreFailures(t, restores, unchained, (refusal) => {
        const parts = wordedParts(t, refusal)
        return parts && [parts.headline, ...parts.details]
      })
      return { headline, details: causes }
    }
    case 'structuralProblems':
      // Each problem goes through the variant with the fallback, so one without a text still gets
      // its line and the count matches the list.
      return {
        headline: t('validation:applicationError.severalProblems', { count: error.errors.length }),
        details: error.errors.map((problem) => lineOf(t, applicationErrorParts(t, problem))),
      }
    case 'serializationError':
    case 'storageError':
    case 'registryError':
      // The kind is part of the message key: storageError reads
      // validation:applicationError.storageError. Renaming a kind therefore means renaming its key
      // in the locale files.
      return { headline: t(`validation:applicationError.${error.kind}`), details: [error.message] }
    default:
      return undefined
  }
}

/**
 * A diagnostic without a key shows its message untranslated. With a key, the message goes along as
 * defaultValue, set after the metadata so that an entry of that name cannot replace it.
 */
const diagnosticLine = (t: Translate, { messageKey, message, metadata }: Diagnostic): string =>
  messageKey === undefined ? message : t(messageKey, { ...metadata, defaultValue: message })
