import { findPackageJSON } from 'node:module'
import { dirname, join } from 'node:path'
import type { CliHost, CliIo } from '#cli/frame/cli-command.ts'
import { runCli } from '#cli/frame/run-cli.ts'
import { APP_NAME, APP_VERSION, COMMAND_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'
import { COMMAND_GROUPS } from './command-table.ts'

const IO: CliIo = {
  out: (text) => process.stdout.write(`${text}\n`),
  err: (text) => process.stderr.write(`${text}\n`),
  isTerminal: process.stdout.isTTY === true,
}

/** Ctrl+C, what a build server sends to a job that is cancelled, and a terminal that is closed. */
const INTERRUPTIONS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

/** How long interrupted work may hold the process once the command has reported. */
const PATIENCE_MS = 1000

/**
 * Runs this process as the command-line tool. The process ends by itself as soon as nothing is under way: process.exit
 * can wait for ever for a thread of the JavaScript engine that needs this one.
 */
export async function runCommandLine(args: readonly string[]): Promise<void> {
  let outputError: unknown
  process.stdout.on('error', (error) => {
    outputError ??= error
  })
  // Progress that nobody reads any more must not end the command.
  process.stderr.on('error', () => {})

  const interruption = new AbortController()
  const crash = Promise.withResolvers<never>()
  // Once the command has reported, nobody waits for a crash of what it left behind.
  crash.promise.catch(() => {})
  process.on('uncaughtException', (error) => {
    crash.reject(error)
    interruption.abort()
  })

  // Sent for Ctrl+C by the process that "npm start" puts around this one. A terminal has told this one already.
  process.on('SIGUSR2', () => {
    if (!interruption.signal.aborted) process.kill(process.pid, 'SIGINT')
  })

  const host = createHost(interruption)
  const program = { name: COMMAND_NAME, version: APP_VERSION, groups: COMMAND_GROUPS, host, crash: crash.promise }
  const status = await runCli(program, args, IO)

  for (const stream of [process.stdout, process.stderr]) await new Promise((resolve) => stream.write('', resolve))
  // A reader that has seen enough, such as "head", is no failure.
  const isWritten = outputError === undefined || errorCode(outputError) === 'EPIPE'
  if (!isWritten) IO.err(`The output could not be written: ${errorText(outputError)}`)
  process.exitCode = isWritten ? status : 1

  // Some work cannot be called back, such as the wait for a pipe that nobody writes to.
  if (interruption.signal.aborted) setTimeout(() => process.kill(process.pid, 'SIGKILL'), PATIENCE_MS).unref()
}

function createHost(interruption: AbortController): CliHost {
  const packageFile = findPackageJSON(import.meta.url)
  if (packageFile === undefined) throw new Error('The program is not in its folder')
  const applicationRoot = dirname(packageFile)
  return {
    applicationRoot,
    defaultCatalogsDir: join(applicationRoot, 'catalog'),
    defaultCatalogsRemedy: `Install ${APP_NAME} again, then run the command again`,

    async interruptible(work) {
      const interrupt = (signal: NodeJS.Signals): void => {
        if (interruption.signal.aborted) {
          // Whoever cannot wait ends the process now, as without a listener, but for its lock files.
          stopListening()
          process.emit('exit', 1)
          process.kill(process.pid, signal)
        }
        interruption.abort()
      }
      const stopListening = (): void => {
        for (const signal of INTERRUPTIONS) process.off(signal, interrupt)
      }
      for (const signal of INTERRUPTIONS) process.on(signal, interrupt)
      try {
        return await work(interruption.signal)
      } finally {
        stopListening()
      }
    },
  }
}
