import type { CliCommand, CliCommandGroup, CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import {
  CONNECTION_HELP,
  CONNECTION_OPTION_SPEC,
  type ConnectionOptions,
  readConnectionOptions,
} from '#cli/frame/connection/connection-options.ts'
import { Result } from '#core/values/result.ts'
import { DEFAULT_TIMEOUT_SECONDS } from './stack-options.ts'

type ConnectedRun = (connection: ConnectionOptions, parsed: ParsedOptions, host: CliHost) => Promise<CliOutcome>

type ConnectedCommand = {
  readonly valued?: readonly string[]
  readonly boolean?: readonly string[]
  readonly help: readonly string[]
  readonly run: ConnectedRun
}

/** Commands that talk to the backend. What a command does is loaded when it runs. */
const BACKEND_COMMANDS: CliCommandGroup = {
  'deploy send': connected({
    valued: ['template', 'stack', 'timeout'],
    help: [
      'Sends a deploy template as a stack and waits until the stack has settled.',
      '--template <path>          the template file',
      '--stack <name>             the stack, created if there is none',
      `--timeout <seconds>        how long to wait (default: ${DEFAULT_TIMEOUT_SECONDS})`,
    ],
    run: async (connectionOptions, { options }, host) => {
      const { deploySendCommand } = await import('./deploy-send.ts')
      return deploySendCommand({
        templateOption: options.get('template'),
        stackOption: options.get('stack'),
        timeoutOption: options.get('timeout'),
        connectionOptions,
        host,
      })
    },
  }),

  'stack list': connected({
    help: ['Lists the stacks of a project and region.'],
    run: async (connectionOptions, _, host) => {
      const { stackListCommand } = await import('./stack-commands.ts')
      return stackListCommand(connectionOptions, host)
    },
  }),

  'stack status': connected({
    valued: ['stack'],
    help: ['Prints the status of a stack.', '--stack <name>             the stack'],
    run: async (connectionOptions, { options }, host) => {
      const { stackStatusCommand } = await import('./stack-commands.ts')
      return stackStatusCommand(connectionOptions, options.get('stack'), host)
    },
  }),

  'stack outputs': connected({
    valued: ['stack', 'output'],
    help: [
      'Prints what a stack publishes.',
      '--stack <name>             the stack',
      '--output <name>            only the output of this name',
    ],
    run: async (connectionOptions, { options }, host) => {
      const { stackOutputsCommand } = await import('./stack-commands.ts')
      return stackOutputsCommand(connectionOptions, options.get('stack'), options.get('output'), host)
    },
  }),

  'stack delete': connected({
    valued: ['stack', 'timeout'],
    boolean: ['force'],
    help: [
      'Deletes a stack with its resources and waits until it is gone.',
      '--stack <name>             the stack',
      '--force                    delete it even if it is the default stack',
      `--timeout <seconds>        how long to wait (default: ${DEFAULT_TIMEOUT_SECONDS})`,
    ],
    run: async (connectionOptions, { options, flags }, host) => {
      const { stackDeleteCommand } = await import('./stack-commands.ts')
      return stackDeleteCommand({
        stackOption: options.get('stack'),
        force: flags.has('force'),
        timeoutOption: options.get('timeout'),
        connectionOptions,
        host,
      })
    },
  }),
}

/** In the order of the usage text. */
export const COMMAND_GROUPS: readonly CliCommandGroup[] = [BACKEND_COMMANDS]

function connected({ valued = [], boolean = [], help, run }: ConnectedCommand): CliCommand {
  return {
    spec: {
      valued: [...valued, ...CONNECTION_OPTION_SPEC.valued],
      refused: CONNECTION_OPTION_SPEC.refused,
      boolean,
    },
    help: [...help, ...CONNECTION_HELP],
    async run(parsed, host) {
      // First of all: the argument that is not expected may be the rest of a password.
      const options = readConnectionOptions(parsed)
      if (options.kind === 'failure') return options
      const [unexpected] = parsed.positional
      if (unexpected !== undefined) {
        const remedy = unexpected.startsWith('-')
          ? 'Options begin with two dashes; --help lists them'
          : 'Put a value that holds blanks between quotes'
        const message = `Unexpected argument: ${unexpected}. ${remedy}`
        return Result.failure(CliFailure.usage('CLI_UNEXPECTED_ARGUMENT', message))
      }
      return run(options.value, parsed, host)
    },
  }
}
