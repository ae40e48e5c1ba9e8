import { readFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { errorCode } from './error-code.ts'

/** Names the computer's start, also for those in containers. Only Linux has such a name. */
export const COMPUTER_START = computerStart()

type ProcessTrace = {
  /** When the process was at work, in milliseconds since 1970. */
  readonly seenAt: number
  /** The name of the computer's start at that time, where it is known. */
  readonly computerStart?: string | undefined
}

/** Whether this computer runs the process that had the id then, be it somebody else's. */
export const isRunningProcess = (id: number, trace: ProcessTrace): boolean => !isFromBeforeStart(trace) && isRunning(id)

/** Each start of the computer gives the numbers anew. A clock that is put right tells less than the name of a start. */
function isFromBeforeStart({ seenAt, computerStart }: ProcessTrace): boolean {
  if (computerStart !== undefined && COMPUTER_START !== undefined) return computerStart !== COMPUTER_START
  try {
    return seenAt < Date.now() - uptime() * 1000
  } catch {
    return false
  }
}

function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch (error) {
    return errorCode(error) !== 'ESRCH'
  }
}

function computerStart(): string | undefined {
  try {
    return readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
  } catch {
    return undefined
  }
}
