import type { BackendFailureCode } from '#core/contract/backend.ts'
import { isRecord } from './answer-json.ts'
import { type AnswerFault, type FailureDetail, isTransportFailure, type TransportFailure } from './transport-failure.ts'

/** Whose operation failed: sign-in and account, deploy service or project service. */
export type ServiceKind = 'account' | 'deploy' | 'project'

export type BackendFailure = {
  readonly kind: 'backendFailure'
  readonly code: BackendFailureCode
  /** English; the window words the code instead. */
  readonly message: string
  readonly details?: readonly FailureDetail[]
  readonly retryAfterSeconds?: number
  /** Nothing was sent, because this computer does not trust the certificate of whoever answers. */
  readonly isUntrusted?: true
}

const MESSAGES: Readonly<Record<BackendFailureCode, string>> = {
  REQUEST_REJECTED: 'KVX rejected the request',
  AUTH_EXPIRED: 'The KVX authentication session expired',
  PROJECT_TOKEN_EXPIRED: 'The KVX project token expired',
  PERMISSION_DENIED: 'KVX did not permit the signed-in account to do this',
  NOT_FOUND: 'The requested KVX resource was not found',
  TIMEOUT: 'KVX did not answer in time',
  NETWORK: 'KVX could not be reached',
  ANSWER_UNREADABLE: 'The answer cannot be used',
  CONFLICT: 'The KVX resource already exists',
  RATE_LIMITED: 'KVX is limiting the rate of requests',
  SERVICE_UNAVAILABLE: 'KVX could not process the request',
  UNKNOWN: 'The KVX request failed',
  OTP_REQUIRED: 'Additional authentication is required',
  AUTH_FAILED: 'Authentication failed',
}

const FAULT_MESSAGES: Readonly<Record<AnswerFault, string>> = {
  tooLarge: 'The answer of KVX is too large',
  cutOff: 'The answer of KVX was cut off',
  notJson: 'Something other than KVX answered: the answer is no JSON',
}

/** Failure with the message of its code and whatever the transport learned about it. */
export function backendFailure(code: BackendFailureCode, cause?: unknown): BackendFailure {
  const learned: Partial<Pick<BackendFailure, 'details' | 'retryAfterSeconds' | 'isUntrusted'>> = isTransportFailure(
    cause,
  )
    ? {
        details: cause.details,
        ...(cause.kind === 'network' && cause.isUntrusted && { isUntrusted: true }),
        ...(cause.kind === 'response' &&
          cause.retryAfterSeconds !== undefined && { retryAfterSeconds: cause.retryAfterSeconds }),
      }
    : {}
  const isUnreadable = isTransportFailure(cause) && cause.kind === 'unreadable'
  return {
    kind: 'backendFailure',
    code,
    message: isUnreadable ? FAULT_MESSAGES[cause.fault] : MESSAGES[code],
    ...learned,
  }
}

export function isBackendFailure(failure: unknown): failure is BackendFailure {
  return isRecord(failure) && failure.kind === 'backendFailure'
}

export function classifyBackendFailure(failure: unknown, kind: ServiceKind): BackendFailure {
  if (isBackendFailure(failure)) return failure
  if (isTransportFailure(failure) && failure.kind !== 'response') return backendFailure(CODES[failure.kind], failure)
  const status = statusOf(failure)
  if (status !== undefined) return classifyBackendStatus(failure, status, kind)
  const text = failureText(failure)
  if (kind === 'account' && saysNotFound(text)) return backendFailure('NOT_FOUND', failure)
  if (text.includes('already exist')) return backendFailure('CONFLICT', failure)
  return backendFailure('UNKNOWN', failure)
}

function classifyBackendStatus(failure: unknown, status: number, kind: ServiceKind): BackendFailure {
  return backendFailure(codeOfStatus(failure, status, kind), failure)
}

/** Recognises a missing one-time code and refused credentials besides what any request can meet. */
export function classifySignInFailure(failure: unknown): BackendFailure {
  if (isBackendFailure(failure)) return failure
  const status = statusOf(failure)
  const isAboutSignIn = status === undefined ? !isTransportFailure(failure) : !isAboutService(status)
  if (!isAboutSignIn) return classifyBackendFailure(failure, 'account')
  const text = failureText(failure)
  if (containsAny(text, ['otp', 'mfa', 'two-factor'])) return backendFailure('OTP_REQUIRED', failure)
  const refused =
    status === 401 ||
    status === 403 ||
    (status === 400
      ? containsAny(text, ['authentication', 'credential', 'password', 'email'])
      : containsAny(text, ['invalid', 'incorrect', 'authentication']))
  return refused ? backendFailure('AUTH_FAILED', failure) : classifyBackendFailure(failure, 'account')
}

/** Of requests without an answer that says anything. */
const CODES: Readonly<Record<Exclude<TransportFailure['kind'], 'response'>, BackendFailureCode>> = {
  timeout: 'TIMEOUT',
  network: 'NETWORK',
  unreadable: 'ANSWER_UNREADABLE',
}

function codeOfStatus(failure: unknown, status: number, kind: ServiceKind): BackendFailureCode {
  switch (status) {
    case 400:
      return 'REQUEST_REJECTED'
    case 401:
      return kind === 'account' ? 'AUTH_EXPIRED' : 'PROJECT_TOKEN_EXPIRED'
    case 403:
      return 'PERMISSION_DENIED'
    case 404:
      return kind === 'account' || isMissingResource(failure) ? 'NOT_FOUND' : 'UNKNOWN'
    case 408:
    case 504:
      return 'TIMEOUT'
    case 409:
      return 'CONFLICT'
    case 429:
      return 'RATE_LIMITED'
    default:
      return isServerError(status) ? 'SERVICE_UNAVAILABLE' : 'UNKNOWN'
  }
}

/**
 * A missing resource is reported in the service's own error form. A bare 404 comes from whatever answers at a wrong
 * address, and must not pass for a stack that can be created or has been deleted.
 */
function isMissingResource(failure: unknown): boolean {
  return (isTransportFailure(failure) && failure.details.length > 0) || saysNotFound(failureText(failure))
}

function isAboutService(status: number): boolean {
  return status === 429 || status === 408 || isServerError(status)
}

function isServerError(status: number): boolean {
  return status >= 500 && status <= 599
}

function statusOf(failure: unknown): number | undefined {
  return isRecord(failure) && typeof failure.statusCode === 'number' ? failure.statusCode : undefined
}

/**
 * Words of a failure in lower case. Names in camel case are taken apart first: "notPermitted" says nothing of an OTP.
 */
function failureText(failure: unknown): string {
  const text = isTransportFailure(failure)
    ? failure.details.map(({ component, message, code = '' }) => `${component} ${message} ${code}`).join('\n')
    : failure instanceof Error
      ? failure.message
      : String(failure)
  return text.replace(/([a-z])([A-Z])/g, '$1 $2').toLowerCase()
}

function saysNotFound(text: string): boolean {
  return containsAny(text, ['not found', 'does not exist'])
}

function containsAny(text: string, words: readonly string[]): boolean {
  return words.some((word) => text.includes(word))
}
