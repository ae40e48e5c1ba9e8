import type { CliCommand, CliCommandGroup, CliHost, OptionSection, ParsedOptions } from '#cli/frame/cli-command.ts'
import type { CliOutcome } from '#cli/frame/cli-result.ts'
import {
  CONNECTION_OPTION_SPEC,
  CONNECTION_OPTIONS,
  type ConnectionOptions,
  readConnectionOptions,
  secretOnCommandLine,
} from '#cli/frame/connection/connection-options.ts'
import { PROJECT_OPTION_SPEC, PROJECT_OPTIONS } from '#cli/frame/project/project-options.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import { Result } from '#core/values/result.ts'
import { DSL_COMMANDS } from './dsl-commands.ts'
import { PROJECT_COMMANDS } from './project-commands.ts'
import { DEFAULT_TIMEOUT_SECONDS } from './stack-options.ts'

type ConnectedRun = (connection: ConnectionOptions, parsed: ParsedOptions, host: CliHost) => Promise<CliOutcome>

type ConnectedCommand = {
  readonly valued?: readonly string[]
  /** The option for which an argument alone was meant; the first of `valued` unless this says otherwise. */
  readonly subjectOf?: (parsed: ParsedOptions) => string | undefined
  readonly repeated?: readonly string[]
  readonly boolean?: readonly string[]
  readonly help: readonly string[]
  /** Besides those of the connection. */
  readonly sharedOptions?: readonly OptionSection[]
  readonly run: ConnectedRun
}

/** Commands that write for Unity. What a command does is loaded when it runs. */
const CODE_COMMANDS: CliCommandGroup = {
  'code generate': {
    spec: { ...PROJECT_OPTION_SPEC, valued: ['out', ...PROJECT_OPTION_SPEC.valued] },
    help: [
      'Writes the C# of all packages into a Unity project, and deletes what was generated earlier and is not any more.',
      '--out <path>               the directory of the Unity project',
    ],
    sharedOptions: [PROJECT_OPTIONS],
    run: async (parsed, host) => (await import('./code-generate.ts')).codeGenerateCommand(parsed, host),
  },

  'code environment': connected({
    valued: ['out'],
    help: [
      'Lets the game in a Unity project sign in to KVX: writes its client ID and secret, which KVX gives.',
      '--out <path>               the directory of the Unity project',
    ],
    run: async (connectionOptions, { options }, host) => {
      const { codeEnvironmentCommand } = await import('./code-environment.ts')
      return codeEnvironmentCommand(connectionOptions, options.get('out'), host)
    },
  }),
}

/** Commands that talk to the backend. What a command does is loaded when it runs. */
const BACKEND_COMMANDS: CliCommandGroup = {
  'deploy generate': {
    spec: { ...PROJECT_OPTION_SPEC, valued: ['out', ...PROJECT_OPTION_SPEC.valued] },
    help: [
      'Writes the deploy template of each package, or none when one cannot be built.',
      '--out <path>               the directory that takes the templates',
    ],
    sharedOptions: [PROJECT_OPTIONS],
    run: async (parsed, host) => (await import('./deploy-generate.ts')).deployGenerateCommand(parsed, host),
  },

  'deploy send': connected({
    valued: ['template', 'package', 'stack', 'timeout', ...PROJECT_OPTION_SPEC.valued],
    subjectOf({ positional: [argument = ''], options }) {
      if (options.has('template') || options.has('package')) return undefined
      return /\.ya?ml$/i.test(argument) ? 'template' : 'package'
    },
    repeated: PROJECT_OPTION_SPEC.repeated,
    sharedOptions: [PROJECT_OPTIONS],
    help: [
      'Sends a deploy template as a stack and waits until the stack has settled. KVX deletes what the stack has and the',
      'template no longer holds, with the data of the players in it.',
      '--package <id>             a package of the project, whose template is built and sent',
      '--template <path>          or a template file',
      '--stack <name>             the stack, created if there is none (default: the name of the package)',
      `--timeout <seconds>        how long to wait (default: ${DEFAULT_TIMEOUT_SECONDS})`,
    ],
    run: async (connectionOptions, parsed, host) => {
      const { deploySendCommand } = await import('./deploy-send.ts')
      return deploySendCommand({ parsed, connectionOptions, host })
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
export const COMMAND_GROUPS: readonly CliCommandGroup[] = [
  PROJECT_COMMANDS,
  CODE_COMMANDS,
  BACKEND_COMMANDS,
  DSL_COMMANDS,
]

function connected({
  valued = [],
  subjectOf = () => valued[0],
  repeated = [],
  boolean = [],
  help,
  sharedOptions = [],
  run,
}: ConnectedCommand): CliCommand {
  return {
    spec: {
      valued: [...valued, ...CONNECTION_OPTION_SPEC.valued],
      refused: CONNECTION_OPTION_SPEC.refused,
      repeated,
      boolean,
    },
    help,
    sharedOptions: [...sharedOptions, CONNECTION_OPTIONS],
    async run(parsed, host) {
      // In this order: an argument that is not expected may be the rest of a password.
      const subject = subjectOf(parsed)
      const subjects = subject === undefined ? [] : [subject]
      const refusal = secretOnCommandLine(parsed) ?? unexpectedArgument(parsed, ...subjects)
      if (refusal !== undefined) return Result.failure(refusal)
      const options = readConnectionOptions(parsed)
      return options.kind === 'failure' ? options : run(options.value, parsed, host)
    },
  }
}
