import type { FlatBackendReply } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { isIpcRejection } from '#core/values/errors/ipc-rejection.ts'
import { Result } from '#core/values/result.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'

/** What a backend operation of the host came to. Nothing but a fault of the program is thrown. */
export async function fromKvxIpcPromise<Data>(
  asked: Promise<FlatBackendReply<Data>>,
): Promise<Result<Data, DisplayError>> {
  try {
    const reply = await asked
    if (reply.success) return Result.success(reply.data)
    const { code, message, params, reasons } = reply.error
    return Result.failure(
      DisplayError.adapter(code, message, { ...(params && { params }), ...(reasons && { details: reasons }) }),
    )
  } catch (thrown) {
    if (isIpcRejection(thrown)) return Result.failure(hostFailure(thrown))
    throw thrown
  }
}
