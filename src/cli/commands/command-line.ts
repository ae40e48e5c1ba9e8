import type { CliHost, CliIo } from '#cli/frame/cli-command.ts'
import { errorCode, errorText } from '#cli/frame/error-text.ts'
import { reportCommandCrash, runCli } from '#cli/frame/run-cli.ts'
import { APP_VERSION, COMMAND_NAME } from '#core/values/app-identity.ts'
import { COMMAND_GROUPS } from './command-table.ts'

const IO: CliIo = {
  out: (text) => process.stdout.write(`${text}\n`),
  err: (text) => process.stderr.write(`${text}\n`),
}

const HOST: CliHost = {
  async interruptible(work) {
    const interruption = new AbortController()
    const interrupt = (): void => interruption.abort()
    // Once: the next Ctrl+C ends the process, as it does without a listener.
    process.once('SIGINT', interrupt)
    try {
      return await work(interruption.signal)
    } finally {
      process.off('SIGINT', interrupt)
    }
  },
}

/** Runs this process as the command-line tool and ends it. */
export async function runCommandLine(args: readonly string[]): Promise<void> {
  let outputError: unknown
  process.stdout.on('error', (error) => {
    outputError ??= error
  })

  /** Does not wait for requests that were left behind, but for the output to be written. */
  async function end(status: number): Promise<void> {
    await new Promise((resolve) => process.stdout.write('', resolve))
    // A reader that has seen enough, such as "head", is no failure.
    if (outputError === undefined || errorCode(outputError) === 'EPIPE') process.exit(status)
    IO.err(`The output could not be written: ${errorText(outputError)}`)
    process.exit(1)
  }

  process.once('uncaughtException', (error) => end(reportCommandCrash(error, args, COMMAND_NAME, IO)))
  const program = { name: COMMAND_NAME, version: APP_VERSION, groups: COMMAND_GROUPS, host: HOST }
  await end(await runCli(program, args, IO))
}
