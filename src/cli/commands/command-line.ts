import type { CliHost, CliIo } from '#cli/frame/cli-command.ts'
import { reportCommandCrash, runCli } from '#cli/frame/run-cli.ts'
import { APP_VERSION, COMMAND_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'
import { COMMAND_GROUPS } from './command-table.ts'

const IO: CliIo = {
  out: (text) => process.stdout.write(`${text}\n`),
  err: (text) => process.stderr.write(`${text}\n`),
}

/** Ctrl+C, and what a build server sends to a job that is cancelled. */
const INTERRUPTIONS = ['SIGINT', 'SIGTERM'] as const

const HOST: CliHost = {
  async interruptible(work) {
    const interruption = new AbortController()
    const interrupt = (): void => interruption.abort()
    // Once: the next signal ends the process, as it does without a listener.
    for (const signal of INTERRUPTIONS) process.once(signal, interrupt)
    try {
      return await work(interruption.signal)
    } finally {
      for (const signal of INTERRUPTIONS) process.off(signal, interrupt)
    }
  },
}

/** Runs this process as the command-line tool and ends it. */
export async function runCommandLine(args: readonly string[]): Promise<void> {
  let outputError: unknown
  process.stdout.on('error', (error) => {
    outputError ??= error
  })
  // Progress that nobody reads any more must not end the command.
  process.stderr.on('error', () => {})

  /** Does not wait for requests that were left behind, but for the output to be written. */
  async function end(status: number): Promise<void> {
    for (const stream of [process.stdout, process.stderr]) await new Promise((resolve) => stream.write('', resolve))
    // A reader that has seen enough, such as "head", is no failure.
    if (outputError === undefined || errorCode(outputError) === 'EPIPE') process.exit(status)
    IO.err(`The output could not be written: ${errorText(outputError)}`)
    process.exit(1)
  }

  process.once('uncaughtException', (error) => end(reportCommandCrash(error, args, COMMAND_NAME, IO)))
  const program = { name: COMMAND_NAME, version: APP_VERSION, groups: COMMAND_GROUPS, host: HOST }
  await end(await runCli(program, args, IO))
}
