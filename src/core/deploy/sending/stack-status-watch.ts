import { DeployUiErrorCode, type StackEvent, type StackEventListing } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { Result } from '#core/values/result.ts'
import { classifyStackStatus, isFailureEvent } from './stack-status.ts'

/** One stack of the backend, as far as watching it needs. */
export type StackStatusPort = {
  getStackStatus(): Promise<Result<{ readonly status: string }, DisplayError>>
  describeEvents(): Promise<Result<StackEventListing, DisplayError>>
}

/** Time as the caller's process gives it. */
export type WatchClock = {
  /** Milliseconds that only ever grow. */
  now(): number
  /** Calls back once, after the given milliseconds; the function returned prevents it. */
  startTimer(milliseconds: number, onElapsed: () => void): () => void
}

export type StackPollProgress = { readonly kind: 'progress'; readonly status: string }

export type StackSettlement =
  | { readonly kind: 'settled'; readonly status: string; readonly isSuccess: true }
  | {
      readonly kind: 'settled'
      readonly status: string
      readonly isSuccess: false
      readonly failureEvents: readonly StackEvent[]
      /** The stack has more events than were read. */
      readonly eventsTruncated: boolean
    }

export type StackPollEnd =
  | StackSettlement
  | { readonly kind: 'error' | 'authExpired'; readonly error: DisplayError }
  | { readonly kind: 'timeout'; readonly maxDurationMs: number }
  | { readonly kind: 'cancelled' }

/** Any number of `progress` outcomes, then exactly one of the others. */
export type StackPollOutcome = StackPollProgress | StackPollEnd

type StackRead = StackPollOutcome | { readonly kind: 'needsRollbackCollection'; readonly status: string }

type StackPollOptions = {
  readonly clock: WatchClock
  readonly maxDurationMs?: number
}

const FIRST_INTERVAL_MS = 1_000
const MAX_INTERVAL_MS = 15_000
const DEFAULT_MAX_DURATION_MS = 600_000

const EXPIRED_SIGN_IN_CODES: ReadonlySet<string | undefined> = new Set(['AUTH_EXPIRED', 'PROJECT_TOKEN_EXPIRED'])

/** Reads the status of a stack, less and less often, until it settles or there is a reason to stop. */
export async function* pollStackStatus(
  port: StackStatusPort,
  signal: AbortSignal,
  { clock, maxDurationMs = DEFAULT_MAX_DURATION_MS }: StackPollOptions,
): AsyncGenerator<StackPollOutcome, void, void> {
  const limits: WatchLimits = { clock, signal, maxDurationMs, deadline: clock.now() + maxDurationMs }
  for (let interval = FIRST_INTERVAL_MS; ; interval = Math.min(interval * 2, MAX_INTERVAL_MS)) {
    const read = await withinLimits(limits, () => readStackStatusOnce(port))
    if (read.kind === 'needsRollbackCollection') {
      const collected = await withinLimits(limits, () => collectRollbackFailure(port, read.status))
      // That the stack failed is known; only its events came too late.
      yield collected.kind === 'timeout' ? failedSettlement(read.status) : collected
      return
    }
    yield read
    if (read.kind !== 'progress') return
    const timeLeft = limits.deadline - clock.now()
    if (timeLeft > 0 && !signal.aborted) await startPause(limits, Math.min(interval, timeLeft)).ended
  }
}

export async function readStackStatusOnce(port: StackStatusPort): Promise<StackRead> {
  const read = await port.getStackStatus()
  if (read.kind === 'failure') {
    return { kind: isSignInExpired(read.error) ? 'authExpired' : 'error', error: read.error }
  }
  const { status } = read.value
  const statusClass = classifyStackStatus(status)
  switch (statusClass) {
    case 'succeeded':
      return { kind: 'settled', status, isSuccess: true }
    case 'needsRollbackCollection':
      return { kind: 'needsRollbackCollection', status }
    case 'failed':
      return failedSettlement(status)
    case 'empty':
      return {
        kind: 'error',
        error: DisplayError.adapter(DeployUiErrorCode.StackStatusEmpty, 'Stack status is empty'),
      }
    case 'inProgress':
      return { kind: 'progress', status }
    default:
      return assertNever(statusClass)
  }
}

export const isSignInExpired = (error: DisplayError): boolean => EXPIRED_SIGN_IN_CODES.has(adapterErrorCode(error))

/** Code of an error that an adapter reported; the domain core's errors have none. */
export function adapterErrorCode(error: DisplayError): string | undefined {
  const plain = DisplayError.unwrap(error)
  return plain.kind === 'adapterError' ? plain.code : undefined
}

/** A stack that rolled back has failed, whether or not its events can be read. */
async function collectRollbackFailure(port: StackStatusPort, status: string): Promise<StackSettlement> {
  const listing = await port.describeEvents()
  if (listing.kind === 'failure') return failedSettlement(status)
  const { events, truncated } = listing.value
  return failedSettlement(status, events.filter(isFailureEvent), truncated)
}

function failedSettlement(
  status: string,
  failureEvents: readonly StackEvent[] = [],
  eventsTruncated = false,
): StackSettlement {
  return { kind: 'settled', status, isSuccess: false, failureEvents, eventsTruncated }
}

type WatchLimits = {
  readonly clock: WatchClock
  readonly signal: AbortSignal
  readonly maxDurationMs: number
  readonly deadline: number
}

type LimitReached = Extract<StackPollEnd, { kind: 'timeout' | 'cancelled' }>

function reachedLimit({ clock, signal, maxDurationMs, deadline }: WatchLimits): LimitReached | undefined {
  if (signal.aborted) return { kind: 'cancelled' }
  return clock.now() >= deadline ? { kind: 'timeout', maxDurationMs } : undefined
}

/** Answer of a port call, unless a limit is reached first. A call that is left behind may go on; nobody hears it. */
async function withinLimits<Answer>(limits: WatchLimits, call: () => Promise<Answer>): Promise<Answer | LimitReached> {
  const reachedBefore = reachedLimit(limits)
  if (reachedBefore !== undefined) return reachedBefore
  const { clock, signal, maxDurationMs, deadline } = limits
  const timeLeft = startPause(limits, Math.ceil(deadline - clock.now()))
  try {
    const limitReached = timeLeft.ended.then(
      (): LimitReached => (signal.aborted ? { kind: 'cancelled' } : { kind: 'timeout', maxDurationMs }),
    )
    const first = await Promise.race([call(), limitReached])
    return reachedLimit(limits) ?? first
  } finally {
    timeLeft.end()
  }
}

type Pause = {
  readonly ended: Promise<void>
  end(): void
}

/** Ends after the time, when the caller aborts, or by hand, and leaves neither a timer nor a listener. */
function startPause({ clock, signal }: WatchLimits, milliseconds: number): Pause {
  const { promise, resolve } = Promise.withResolvers<void>()
  const end = (): void => {
    stopTimer()
    signal.removeEventListener('abort', end)
    resolve()
  }
  const stopTimer = clock.startTimer(milliseconds, end)
  signal.addEventListener('abort', end, { once: true })
  return { ended: promise, end }
}
