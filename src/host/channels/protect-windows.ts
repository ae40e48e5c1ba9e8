import { randomUUID } from 'node:crypto'
import { describeThrown } from './describe-thrown.ts'

/**
 * Windows may hold unsaved work, which would end with the process. From now on an error that nobody caught is only
 * logged, and a signal to end asks the windows first.
 */
export function protectWindows(askToQuit: () => Promise<boolean>, log: (line: string) => void = console.error): void {
  // Who has closed the terminal reads no log: a line that cannot be written would be an error to log, for ever.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  // Rejections that nobody handled come here, too.
  process.on('uncaughtException', (error) => {
    log(`[Program] An error that nobody caught, report ${randomUUID()}: ${describeThrown(error)}`)
  })
  // "npm start" passes Ctrl+C on as SIGUSR2.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGUSR2'] as const) process.on(signal, () => void askToQuit())
}
