import { getEventListeners } from 'node:events'
import { expect, test } from 'vitest'
import type { StackEvent, StackEventListing } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import { pollStackStatus, type StackPollOutcome, type StackStatusPort, type WatchClock } from './stack-status-watch.ts'

const FAILED: StackEvent = { type: 'CREATE_FAILED', resourceName: 'Namespace', message: 'exists' }
const STARTED: StackEvent = { type: 'CREATE_PROCESSING', resourceName: 'Namespace', message: '' }

/** Time that jumps to the next timer as soon as nothing else is left to do. */
function createClock() {
  let time = 0
  const timers = new Map<symbol, { at: number; onElapsed: () => void }>()
  const pauses: number[] = []
  const clock: WatchClock = {
    now: () => time,
    startTimer(milliseconds, onElapsed) {
      const id = Symbol()
      timers.set(id, { at: time + milliseconds, onElapsed })
      pauses.push(milliseconds)
      return () => timers.delete(id)
    },
  }
  const elapse = async (milliseconds: number): Promise<void> => {
    const { promise, resolve } = Promise.withResolvers<void>()
    clock.startTimer(milliseconds, resolve)
    pauses.pop()
    await promise
  }
  const jump = (): void => {
    const next = [...timers].sort(([, a], [, b]) => a.at - b.at)[0]
    if (next === undefined) return
    timers.delete(next[0])
    time = next[1].at
    next[1].onElapsed()
  }
  return { clock, elapse, jump, pauses, timers }
}

type Watched = {
  readonly statuses: readonly (string | DisplayError)[]
  readonly maxDurationMs?: number
  /** How long each status read takes. */
  readonly readMs?: number
  readonly abortAt?: number
  readonly events?: StackEventListing | DisplayError
  readonly eventsMs?: number
}

/** Runs one watch to its end. A stack keeps the last of its statuses. */
async function watch({ statuses, maxDurationMs, readMs = 0, abortAt, events, eventsMs = 0 }: Watched) {
  const { clock, elapse, jump, pauses, timers } = createClock()
  const controller = new AbortController()
  if (abortAt === 0) controller.abort()
  else if (abortAt !== undefined) elapse(abortAt).then(() => controller.abort())
  let reads = 0
  const port: StackStatusPort = {
    async getStackStatus() {
      const status = statuses[Math.min(reads, statuses.length - 1)] ?? ''
      reads += 1
      if (readMs > 0) await elapse(readMs)
      return typeof status === 'string' ? Result.success({ status }) : Result.failure(status)
    },
    async describeEvents() {
      if (eventsMs > 0) await elapse(eventsMs)
      if (events === undefined || 'kind' in events) return Result.failure(events ?? DisplayError.adapter('UNKNOWN', ''))
      return Result.success(events)
    },
  }
  const outcomes: StackPollOutcome[] = []
  let running = true
  const run = (async () => {
    for await (const outcome of pollStackStatus(port, controller.signal, { clock, maxDurationMs })) {
      outcomes.push(outcome)
    }
  })().finally(() => {
    running = false
  })
  while (running) {
    await new Promise(setImmediate)
    if (running) jump()
  }
  await run
  return {
    outcomes,
    end: outcomes.at(-1),
    reads,
    pauses,
    now: clock.now(),
    listeners: getEventListeners(controller.signal, 'abort').length,
    timers: timers.size,
  }
}

const settledFailure = (status: string, failureEvents: readonly StackEvent[] = [], eventsTruncated = false) => ({
  kind: 'settled',
  status,
  isSuccess: false,
  failureEvents,
  eventsTruncated,
})

const expired = DisplayError.adapter('PROJECT_TOKEN_EXPIRED', 'expired')
const unreachable = DisplayError.adapter('NETWORK', 'unreachable')
const rolledBack = ['ROLLBACK_COMPLETE']

test.each<[string, Watched, object]>([
  [
    'a created stack',
    { statuses: ['CREATE_COMPLETE'] },
    { kind: 'settled', status: 'CREATE_COMPLETE', isSuccess: true },
  ],
  ['a stack deleted meanwhile', { statuses: ['DELETE_COMPLETE'] }, settledFailure('DELETE_COMPLETE')],
  [
    'a rollback, with its failure events only',
    { statuses: rolledBack, events: { events: [STARTED, FAILED], truncated: true } },
    settledFailure('ROLLBACK_COMPLETE', [FAILED], true),
  ],
  [
    'a rollback whose events cannot be read',
    { statuses: rolledBack, events: unreachable },
    settledFailure('ROLLBACK_COMPLETE'),
  ],
  [
    'a rollback whose events come after the deadline',
    { statuses: rolledBack, events: { events: [FAILED], truncated: false }, eventsMs: 100, maxDurationMs: 50 },
    settledFailure('ROLLBACK_COMPLETE'),
  ],
  [
    'an abort while the events of a rollback are read',
    { statuses: rolledBack, events: { events: [FAILED], truncated: false }, eventsMs: 100, abortAt: 50 },
    { kind: 'cancelled' },
  ],
  ['an expired sign-in', { statuses: [expired] }, { kind: 'authExpired', error: expired }],
  ['another failed read', { statuses: [unreachable] }, { kind: 'error', error: unreachable }],
  [
    'an empty status',
    { statuses: [''] },
    { kind: 'error', error: DisplayError.adapter('DEPLOY_STACK_STATUS_EMPTY', 'Stack status is empty') },
  ],
  [
    'an answer after the deadline',
    { statuses: ['CREATE_COMPLETE'], readMs: 100, maxDurationMs: 50 },
    { kind: 'timeout', maxDurationMs: 50 },
  ],
  ['an abort during a read', { statuses: ['CREATE_COMPLETE'], readMs: 100, abortAt: 50 }, { kind: 'cancelled' }],
  [
    'an abort between two reads',
    { statuses: ['CREATE_PROCESSING', 'CREATE_COMPLETE'], abortAt: 500 },
    { kind: 'cancelled' },
  ],
])('%s ends the watch', async (_, watched, expected) => {
  const { end, listeners } = await watch(watched)
  expect(end).toEqual(expected)
  expect(listeners).toBe(0)
})

test.each<[string, Partial<Watched>, object]>([
  ['has fired before the start', { abortAt: 0, maxDurationMs: 0 }, { kind: 'cancelled' }],
  ['leaves no time', { maxDurationMs: 0 }, { kind: 'timeout', maxDurationMs: 0 }],
])('a limit that %s prevents every read', async (_, limits, expected) => {
  const { outcomes, reads } = await watch({ statuses: ['CREATE_COMPLETE'], ...limits })
  expect({ outcomes, reads }).toEqual({ outcomes: [expected], reads: 0 })
})

test('the waits double up to a cap, and the last one ends at the deadline', async () => {
  const { outcomes, pauses, now, listeners, timers } = await watch({
    statuses: ['CREATE_PROCESSING'],
    maxDurationMs: 50_000,
  })
  // Each read starts a timer of its own for the time left; every second timer is a wait.
  expect(pauses.filter((_, index) => index % 2 === 1)).toEqual([1000, 2000, 4000, 8000, 15_000, 15_000, 5000])
  expect(outcomes).toHaveLength(8)
  expect(outcomes.at(-1)).toEqual({ kind: 'timeout', maxDurationMs: 50_000 })
  expect({ now, listeners, timers }).toEqual({ now: 50_000, listeners: 0, timers: 0 })
})
