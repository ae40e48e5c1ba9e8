import { redactText } from '#core/catalog/values/without-secrets.ts'
import type { BackendFailureReason } from '#core/contract/backend.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'
import { errorCode } from '#host/files/error-code.ts'
import { isRecord } from './answer-json.ts'

/** One problem that the backend names in an error answer. */
export type FailureDetail = BackendFailureReason & { readonly code?: string }

/** What a failed request throws. The text of the underlying error is dropped: it may hold headers and URLs. */
export type TransportFailure =
  | {
      readonly origin: 'kvx-http'
      readonly kind: 'timeout' | 'network'
      readonly details: readonly FailureDetail[]
      /** Somebody answers whose certificate this computer does not trust. Nothing was sent there. */
      readonly isUntrusted?: true
    }
  | {
      readonly origin: 'kvx-http'
      readonly kind: 'unreadable'
      readonly fault: AnswerFault
      readonly details: readonly FailureDetail[]
    }
  | {
      readonly origin: 'kvx-http'
      readonly kind: 'response'
      readonly statusCode: number
      readonly details: readonly FailureDetail[]
      readonly retryAfterSeconds?: number
    }

/** What keeps an answer that has come from being read. */
export type AnswerFault = 'tooLarge' | 'cutOff' | 'notJson'

export class UnreadableAnswer extends Error {
  readonly fault: AnswerFault

  constructor(fault: AnswerFault, cause?: unknown) {
    super(`The answer cannot be read: ${fault}`, { cause })
    this.fault = fault
  }
}

/** A complete answer whose status is no success. */
export class ErrorAnswer extends Error {
  readonly statusCode: number
  readonly retryAfter: string | undefined
  /** The decoded body; absent when it is not JSON. */
  readonly body: unknown

  constructor(answer: { statusCode: number; retryAfter: string | undefined; body: unknown }) {
    super(`The backend answered with status ${answer.statusCode}`)
    this.statusCode = answer.statusCode
    this.retryAfter = answer.retryAfter
    this.body = answer.body
  }
}

/** Codes by which Node.js tells what is wrong with a certificate. */
const CERTIFICATE_FAULT =
  /^(?:CERT_|DEPTH_ZERO_|SELF_SIGNED_|UNABLE_TO_GET_ISSUER_|UNABLE_TO_VERIFY_|ERR_TLS_CERT_|HOSTNAME_MISMATCH)/

/** Entries of an error answer that are looked at; a longer list says nothing more to a reader. */
const MAX_DETAIL_ENTRIES = 20

export function transportFailure(error: unknown, timedOut: boolean, redactions: readonly string[]): TransportFailure {
  if (timedOut) return { origin: 'kvx-http', kind: 'timeout', details: [] }
  if (error instanceof UnreadableAnswer) {
    return { origin: 'kvx-http', kind: 'unreadable', fault: error.fault, details: [] }
  }
  if (!(error instanceof ErrorAnswer)) {
    const isUntrusted = CERTIFICATE_FAULT.test(errorCode(error) ?? '')
    return { origin: 'kvx-http', kind: 'network', details: [], ...(isUntrusted && { isUntrusted }) }
  }
  const retryAfterSeconds = retryAfterSecondsOf(error.retryAfter)
  return {
    origin: 'kvx-http',
    kind: 'response',
    statusCode: error.statusCode,
    details: parseFailureDetails(error.body, redactions),
    ...(retryAfterSeconds !== undefined && { retryAfterSeconds }),
  }
}

export function isTransportFailure(failure: unknown): failure is TransportFailure {
  return isRecord(failure) && failure.origin === 'kvx-http'
}

/** An error answer holds its problems as JSON text in its member "message". */
export function parseFailureDetails(body: unknown, redactions: readonly string[]): readonly FailureDetail[] {
  if (!isRecord(body) || typeof body.message !== 'string') return []
  const entries = parseJson(body.message)
  if (!Array.isArray(entries)) return []
  const shown = (text: string): string => shownForeignText(redactText(text, redactions))
  return entries.slice(0, MAX_DETAIL_ENTRIES).flatMap((entry: unknown) => {
    if (!isRecord(entry) || typeof entry.component !== 'string' || typeof entry.message !== 'string') return []
    return {
      component: shown(entry.component),
      message: shown(entry.message),
      ...(typeof entry.code === 'string' && { code: shown(entry.code) }),
    }
  })
}

/** Nobody counts the seconds of more than an hour. */
const MAX_RETRY_SECONDS = 3600

/** Whole seconds that are worth telling; the date form of the header is left out. */
export function retryAfterSecondsOf(header: string | undefined): number | undefined {
  if (header === undefined || !/^\d+$/.test(header.trim())) return undefined
  const seconds = Number(header)
  return seconds >= 1 && seconds <= MAX_RETRY_SECONDS ? seconds : undefined
}
