import { setTimeout } from 'node:timers/promises'
import { errorCode } from './error-code.ts'

/** The way in which Windows refuses what a virus scanner or an editor holds for a moment. */
const isHeldFile = (error: unknown): boolean => ['EPERM', 'EACCES', 'EBUSY'].includes(errorCode(error) ?? '')

/** Whether somebody else holds the file or folder. Elsewhere these refusals mean what they say. */
export const isHeldOnWindows = (error: unknown): boolean => process.platform === 'win32' && isHeldFile(error)

const HELD_MS = 1000
const RETRY_MS = 20

/** For a rename. Blocks while it waits: nothing else of this process may meet a folder that is half swapped. */
export function patiently(move: () => void): void {
  for (let waited = 0; ; waited += RETRY_MS) {
    try {
      move()
      return
    } catch (error) {
      if (waited >= HELD_MS || !isHeldFile(error)) throw error
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_MS)
  }
}

/** The same for a file that stands alone: the host goes on meanwhile. */
export async function patientlyBeside(move: () => Promise<void>): Promise<void> {
  for (let waited = 0; ; waited += RETRY_MS) {
    try {
      return await move()
    } catch (error) {
      if (waited >= HELD_MS || !isHeldFile(error)) throw error
    }
    await setTimeout(RETRY_MS)
  }
}
