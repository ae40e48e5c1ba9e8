import type { FlatBackendReply } from '#core/contract/backend.ts'
import type { Translate } from '#core/messages/translator.ts'
import { DisplayError, ipcRejectionError } from '#core/values/errors/display-error.ts'
import { isIpcRejection } from '#core/values/errors/ipc-rejection.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'
import { Result } from '#core/values/result.ts'

/** What a request to the backend has brought; a failure carries what the backend objects to, and how long to wait. */
export async function fromKvxIpcPromise<T>(request: Promise<FlatBackendReply<T>>): Promise<Result<T, DisplayError>> {
  try {
    const reply = await request
    if (reply.success) return Result.success(reply.data)
    const { code, message, params, reasons, retryAfterSeconds: seconds } = reply.error
    return Result.failure(
      DisplayError.adapter(code, message, {
        ...(reasons && { details: reasons }),
        ...((params || seconds !== undefined) && { params: { ...params, ...(seconds !== undefined && { seconds }) } }),
      }),
    )
  } catch (error) {
    if (isIpcRejection(error)) return Result.failure(ipcRejectionError(error))
    throw error
  }
}

/** What the backend objects to, in its own words. */
export function kvxFailureReasonLines(t: Translate, error: DisplayError): readonly string[] {
  const inner = DisplayError.unwrap(error)
  if (inner.kind !== 'adapterError' || !Array.isArray(inner.details)) return []
  return inner.details.flatMap((detail: unknown) => {
    if (!isPlainObject(detail)) return []
    const { component, message } = detail
    if (typeof component !== 'string' || typeof message !== 'string') return []
    return [
      t('validation:adapters.kvx.reason', {
        component: shownForeignText(component),
        message: shownForeignText(message),
      }),
    ]
  })
}
