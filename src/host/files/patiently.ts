import { errorCode } from './error-code.ts'

/** The way in which Windows refuses what a virus scanner or an editor holds for a moment. */
export const isHeldFile = (error: unknown): boolean => ['EPERM', 'EACCES', 'EBUSY'].includes(errorCode(error) ?? '')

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
