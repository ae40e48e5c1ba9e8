import { DeployUiErrorCode, MAX_TEMPLATE_LENGTH, type StackEvent } from '#core/contract/backend.ts'
import { type AdapterErrorOptions, DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import { adapterErrorCode } from './stack-status-watch.ts'

/** State of a package whose deployment failed. */
export type FailedDeployState<E = DisplayError> = {
  readonly status: 'failed'
  readonly error: E
  readonly failureEvents: readonly StackEvent[]
  readonly eventsTruncated: boolean
}

const NO_EVENTS: readonly StackEvent[] = []

export function failedDeployState<E>(
  error: E,
  failureEvents: readonly StackEvent[] = NO_EVENTS,
  eventsTruncated = false,
): FailedDeployState<E> {
  return { status: 'failed', error, failureEvents, eventsTruncated }
}

/** Says of a template that the host did not accept that it is too large, if that is why. */
export function refuseOversizedTemplate<T>(
  result: Result<T, DisplayError>,
  { yaml }: { readonly yaml: string },
): Result<T, DisplayError> {
  if (result.kind === 'success' || adapterErrorCode(result.error) !== 'IPC_PAYLOAD_TOO_LARGE') return result
  const { length } = yaml
  const limit = MAX_TEMPLATE_LENGTH
  if (length <= limit) return result
  const message = `The deploy template is ${length} characters, more than the ${limit} characters one request can send`
  return Result.failure(
    DisplayError.adapter(DeployUiErrorCode.TemplateTooLarge, message, {
      params: { length, limit },
      labelParams: { repair: { kind: 'message', messageKey: 'validation:adapters.kvx.templateTooLargeRepair' } },
      ...detailsOf(result.error),
    }),
  )
}

function detailsOf(error: DisplayError): Pick<AdapterErrorOptions, 'details'> {
  const plain = DisplayError.unwrap(error)
  return plain.kind === 'adapterError' && plain.details !== undefined ? { details: plain.details } : {}
}
