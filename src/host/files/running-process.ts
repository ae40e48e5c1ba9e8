import { errorCode } from './error-code.ts'

/** Whether this computer runs a process with the id, be it somebody else's. */
export function isRunningProcess(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch (error) {
    return errorCode(error) !== 'ESRCH'
  }
}
