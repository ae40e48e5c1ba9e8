import type { BackendFailureCode } from '#core/contract/backend.ts'
import { adapterErrorCode, type StackStatusPort, type WatchClock } from './stack-status-watch.ts'

/** Troubles that usually pass. They say nothing about the stack. */
const PASSING_CODES: ReadonlySet<string | undefined> = new Set([
  'NETWORK',
  'TIMEOUT',
  'RATE_LIMITED',
  'SERVICE_UNAVAILABLE',
] satisfies readonly BackendFailureCode[])

type Patience = {
  readonly clock: WatchClock
  /** Ends the patience. */
  readonly signal: AbortSignal
  readonly repeats: number
  readonly pauseMs: number
}

/** Asks again where only the way to the backend is disturbed. */
export function patientStatusPort(port: StackStatusPort, { clock, signal, ...patience }: Patience): StackStatusPort {
  return {
    describeEvents: port.describeEvents,
    async getStackStatus() {
      for (let repeats = 0; ; repeats += 1) {
        const read = await port.getStackStatus()
        const isPassing = read.kind === 'failure' && PASSING_CODES.has(adapterErrorCode(read.error))
        if (!isPassing || repeats === patience.repeats || signal.aborted) return read
        await new Promise<void>((resolve) => clock.startTimer(patience.pauseMs, resolve))
      }
    },
  }
}
