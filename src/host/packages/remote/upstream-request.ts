import type { InstallField, RegistryFailure, RegistryFailureReason } from '#core/contract/registry-failure.ts'
import { APP_VERSION, COMMAND_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { type Failure, Result } from '#core/values/result.ts'
import { type GuardedFetchRequest, isAbortCaused, RemoteFetchRefusal } from './guarded-fetch.ts'
import { type AnswerHead, BodyTooLarge, type BufferedAnswer } from './pinned-request.ts'

export type Transport = (request: GuardedFetchRequest) => Promise<BufferedAnswer>

type UpstreamRequest<T> = {
  /** Begins the messages of its failures. */
  readonly label: string
  /** What is missing when the source says "not found". */
  readonly subject: { readonly registry: 'npm' | 'github'; readonly name: string }
  readonly request: GuardedFetchRequest
  /** Throws when the answer does not read as expected. */
  read(answer: BufferedAnswer): T
  readonly describeTransportError?: (error: string) => string
  readonly describeReadError?: (error: string) => string
}

type UpstreamGet = {
  readonly url: URL
  readonly accept: string
  readonly maxBytes: number
  readonly timeoutMs?: number
  readonly signal: AbortSignal
}

const REQUEST_TIMEOUT_MS = 30_000
/** For archives, which take as long as the line is slow. */
export const ARCHIVE_TIMEOUT_MS = 5 * 60_000

/** A request that stays with the host it is sent to. GitHub answers no program that does not name itself. */
export const upstreamGet = ({
  url,
  accept,
  maxBytes,
  timeoutMs = REQUEST_TIMEOUT_MS,
  signal,
}: UpstreamGet): GuardedFetchRequest => ({
  rawUrl: url.href,
  allowedHosts: [url.hostname],
  maxBytes,
  // Without the second, a server may pack its answer as it likes.
  requestHeaders: { accept, 'accept-encoding': 'identity', 'user-agent': `${COMMAND_NAME}/${APP_VERSION}` },
  requestTimeoutMs: timeoutMs,
  signal,
})

export async function requestUpstream<T>(
  transport: Transport,
  upstream: UpstreamRequest<T>,
): Promise<Result<T, RegistryFailure>> {
  const { label, request, read } = upstream
  const describe = (error: string) => `${label} failed: ${error}`
  const { describeTransportError = describe, describeReadError = describe } = upstream
  let answer: BufferedAnswer
  try {
    answer = await transport(request)
  } catch (thrown) {
    return registryFailure(describeTransportError(errorText(thrown)), reasonOfThrown(thrown, request.signal))
  }
  if (!answer.response.ok) return failureOfStatus(upstream, answer.response)
  try {
    return Result.success(read(answer))
  } catch (thrown) {
    return registryFailure(describeReadError(errorText(thrown)), { kind: 'upstreamInvalid' })
  }
}

export const readText = ({ body }: BufferedAnswer): string => new TextDecoder().decode(body)

export const readJson = (answer: BufferedAnswer): unknown => JSON.parse(readText(answer))

/** Without a reason where a source broke its protocol. */
export const registryFailure = (message: string, reason?: RegistryFailureReason): Failure<RegistryFailure> =>
  Result.failure(reason === undefined ? { message } : { message, reason })

export const invalidInput = (field: InstallField, value: string, message: string): Failure<RegistryFailure> =>
  registryFailure(message, { kind: 'invalidInput', field, value })

/** Tells a host that gave no answer from one whose answer was not taken. */
export function reasonOfThrown(thrown: unknown, callersSignal: AbortSignal): RegistryFailureReason {
  if (isAbortCaused(thrown)) return { kind: callersSignal.aborted ? 'cancelled' : 'timedOut' }
  const isAnswered =
    thrown instanceof BodyTooLarge || (thrown instanceof RemoteFetchRefusal && thrown.kind === 'badRedirect')
  return { kind: isAnswered ? 'upstreamInvalid' : 'unreachable' }
}

function failureOfStatus<T>(
  { label, subject }: UpstreamRequest<T>,
  { status, headers }: AnswerHead,
): Failure<RegistryFailure> {
  if (status === 429 || (status === 403 && isRateLimit(headers))) {
    const resetAt = retryAfterToIso(headers, Date.now())
    const reason = { kind: 'rateLimited', ...(resetAt !== undefined && { resetAt }) } as const
    return registryFailure(`${label} was refused: too many requests`, reason)
  }
  if (status === 404) {
    const what = subject.registry === 'github' ? 'GitHub repository' : 'Package'
    return registryFailure(`${what} not found: ${subject.name}`, { kind: 'packageNotFound', ...subject })
  }
  return registryFailure(`${label} failed with status ${status}`, { kind: 'httpStatus', status })
}

/** GitHub says "forbidden" to callers who have used up their requests. */
const isRateLimit = (headers: Headers) =>
  headers.get('x-ratelimit-remaining')?.trim() === '0' || headers.has('retry-after')

/** When a source that refused for too many requests will answer again. */
export function retryAfterToIso(headers: Headers, now: number): string | undefined {
  const retryAfter = headers.get('retry-after')?.trim() ?? ''
  const reset = headers.get('x-ratelimit-reset')?.trim() ?? ''
  return (
    isoTime(isDigits(retryAfter) ? now + Number(retryAfter) * 1000 : Date.parse(retryAfter)) ??
    isoTime(isDigits(reset) ? Number(reset) * 1000 : Number.NaN)
  )
}

const isDigits = (text: string) => /^\d+$/.test(text)

function isoTime(time: number): string | undefined {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString()
}
