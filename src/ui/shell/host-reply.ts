import type { MessageLocalization, MessageTexts } from '#core/contract/project-channels.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'
import {
  ADAPTER_ERROR_CODES,
  type AdapterError,
  DisplayError,
  ipcRejectionError,
  type PlainDisplayError,
} from '#core/values/errors/display-error.ts'
import { type DirectoryCapabilityKind, isIpcRejection } from '#core/values/errors/ipc-rejection.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

/** An answer of the host that is not as agreed; nothing of it is used. `part` names in English what was wrong. */
export const hostContractBroken = (part: string, found?: unknown): AdapterError =>
  DisplayError.adapter(
    ADAPTER_ERROR_CODES.hostContractBroken,
    `Unexpected answer of the host: ${part}${found === undefined ? '' : ` (${formatUnknownDetail(found)})`}`,
  )

/** The same as the outcome of a request. */
export const brokenReply = (part: string, found?: unknown) => DiagnosticResult.failure(hostContractBroken(part, found))

/** A request that the host rejected. `directory` says for what the folder had been picked that the request names. */
export const hostFailure = (thrown: unknown, directory?: DirectoryCapabilityKind): PlainDisplayError =>
  isIpcRejection(thrown) ? ipcRejectionError(thrown, directory) : DisplayError.unwrap(DisplayError.fromUnknown(thrown))

export const isMessageTexts = (value: unknown): value is MessageTexts =>
  isPlainObject(value) && Object.values(value).every((text) => typeof text === 'string')

/** A key that has no text in this window falls back to the English message beside it. */
export const isTextKey = (value: unknown): value is TextKey =>
  typeof value === 'string' && /^(?:common|dialogs|pages|validation):./.test(value)

export const isTextList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string')

export const isMessageLocalization = (value: unknown): value is MessageLocalization =>
  isPlainObject(value) && isTextKey(value.messageKey) && isMessageTexts(value.params)

const SEVERITIES: Readonly<Record<Diagnostic['severity'], true>> = { error: true, warning: true, info: true }

const isDiagnostic = (value: unknown): value is Diagnostic =>
  isPlainObject(value) &&
  typeof value.code === 'string' &&
  typeof value.message === 'string' &&
  typeof value.severity === 'string' &&
  Object.hasOwn(SEVERITIES, value.severity) &&
  (value.messageKey === undefined || isTextKey(value.messageKey)) &&
  (value.metadata === undefined || isMessageTexts(value.metadata))

/** Nothing for a list that holds anything else. */
export const fromIpcDiagnostics = (value: unknown): readonly Diagnostic[] | undefined =>
  Array.isArray(value) && value.every(isDiagnostic) ? value : undefined
