/**
 * How a command runs. `src/main.ts cli` loads the table of commands and then only the command that was named. It gives
 * back a result, which is printed as lines or as one JSON document and chooses the exit status. The process then ends
 * by itself, so a command closes what it has opened. A command on a project (`cli/frame/project`) loads it once, edits
 * the value and saves it at most once, over nothing that others have written since.
 */

import { errorText } from '#core/values/errors/error-text.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'
import { Result } from '#core/values/result.ts'
import type { CliCommand, CliIo, CliOptionSpec, CliProgram } from './cli-command.ts'
import { CliFailure, type CliOutcome } from './cli-result.ts'
import { formatUsage } from './format-usage.ts'
import { parseOptions } from './parse-options.ts'
import { reportFailure, reportOutcome } from './report-result.ts'

type Commands = ReadonlyMap<string, CliCommand>

const GLOBAL_FLAGS = ['json', 'help']

/** How they are written before a command's words. */
const GLOBAL_ARGUMENTS: ReadonlySet<string> = new Set(['--json', '--help', '-h'])

const WITHOUT_COMMAND: CliOptionSpec = withGlobalFlags({ boolean: ['version'] })

/** The usage text goes to the error stream; whoever asked for a document gets one all the same. */
const HELP_GIVEN: CliOutcome = Result.success({ data: {}, diagnostics: [], lines: [] })

/** Runs one command line and gives the exit status. */
export async function runCli(program: CliProgram, args: readonly string[], io: CliIo): Promise<number> {
  const commands: Commands = new Map(program.groups.flatMap((group) => Object.entries(group)))
  const { words, rest } = splitCommandWords(args)
  const command = commands.get(words)
  if (command === undefined) return runWithoutCommand(program, commands, { words, rest }, io)

  const inJson = isJsonMode(rest)
  const parsed = parseOptions(rest, withGlobalFlags(command.spec))
  if (parsed.kind === 'failure') return reportFailure(parsed.error, inJson, io)
  if (parsed.value.flags.has('help')) {
    io.err(formatUsage(program, commands, words))
    return reportOutcome(HELP_GIVEN, inJson, io)
  }
  try {
    const run = command.run(parsed.value, program.host)
    return reportOutcome(await (program.crash === undefined ? run : Promise.race([run, program.crash])), inJson, io)
  } catch (error) {
    return reportCommandCrash(error, rest, program.name, io)
  }
}

/** Reports an exception that a command did not expect. */
function reportCommandCrash(error: unknown, rest: readonly string[], toolName: string, io: CliIo): number {
  if (error instanceof Error && 'syscall' in error && error.syscall === 'uv_cwd') {
    const message =
      'The directory in which the command was started is gone: change to one that exists, then run the command again'
    return reportFailure(CliFailure.usage('CLI_WORKING_DIRECTORY_GONE', message), isJsonMode(rest), io)
  }
  const text = errorText(error)
  const message =
    `The command failed unexpectedly: ${text}. This is a case the CLI does not handle, which no option or project ` +
    'change is known to fix; if running the command again fails the same way, report this message to the maintainers ' +
    `of ${toolName}`
  return reportFailure(CliFailure.operation('CLI_COMMAND_FAILED', message, text), isJsonMode(rest), io)
}

function runWithoutCommand(
  program: CliProgram,
  commands: Commands,
  { words, rest }: SplitArguments,
  io: CliIo,
): number {
  const inJson = isJsonMode(rest)
  const parsed = parseOptions(rest, WITHOUT_COMMAND)
  const flags = parsed.kind === 'success' ? parsed.value.flags : new Set<string>()
  if (words === '' && flags.has('version')) {
    const { version } = program
    return reportOutcome(Result.success({ data: { version }, diagnostics: [], lines: [version] }), inJson, io)
  }
  const [firstWord = ''] = words.split(' ')
  const group = [...commands.keys()].some((each) => each.startsWith(`${firstWord} `)) ? firstWord : undefined
  const isHelp = flags.has('help')
  if (isHelp || words === '') io.err(formatUsage(program, commands, group))
  if (isHelp) return reportOutcome(HELP_GIVEN, inJson, io)
  const message = words === '' ? 'No command given' : unknownCommand(program, commands, words, group)
  return reportFailure(CliFailure.usage('CLI_UNKNOWN_COMMAND', message), inJson, io)
}

function unknownCommand({ name }: CliProgram, commands: Commands, words: string, group: string | undefined): string {
  const nearest = nearestName(words, commands.keys())
  const question = nearest === undefined ? '' : ` Did you mean ${nearest}?`
  const list = group === undefined ? `${name} --help lists all commands` : `${name} ${group} --help lists its commands`
  return `Unknown command: ${words}.${question} ${list}`
}

type SplitArguments = { readonly words: string; readonly rest: readonly string[] }

/** Every command has two words. Only global flags may stand before them. */
function splitCommandWords(args: readonly string[]): SplitArguments {
  const firstWord = args.findIndex((argument) => !GLOBAL_ARGUMENTS.has(argument))
  const begin = firstWord < 0 ? args.length : firstWord
  const firstOption = args.findIndex((argument, index) => index >= begin && argument.startsWith('-'))
  const end = Math.min(begin + 2, firstOption < 0 ? args.length : firstOption)
  return { words: args.slice(begin, end).join(' '), rest: [...args.slice(0, begin), ...args.slice(end)] }
}

/** Asked of the bare arguments, so that a command line that cannot be parsed is answered in the form it asked for. */
function isJsonMode(rest: readonly string[]): boolean {
  return rest.includes('--json')
}

function withGlobalFlags(spec: CliOptionSpec): CliOptionSpec {
  return { ...spec, boolean: [...(spec.boolean ?? []), ...GLOBAL_FLAGS] }
}
