import type { ParsedOptions } from './cli-command.ts'
import { CliFailure } from './cli-result.ts'
import { optionText } from './shell-word.ts'

/**
 * Refusal of the first argument that belongs to no option, for commands that take none. The subjects are the options
 * that say what the command is about: the argument was meant for the first that is missing.
 */
export function unexpectedArgument(
  { positional, options }: Pick<ParsedOptions, 'positional' | 'options'>,
  ...subjects: readonly string[]
): CliFailure | undefined {
  const [argument] = positional
  if (argument === undefined) return undefined
  const missing = subjects.find((subject) => !options.has(subject))
  const message = `Unexpected argument: ${argument}. ${remedyFor(argument, missing)}`
  return CliFailure.usage('CLI_UNEXPECTED_ARGUMENT', message)
}

/** What a subject is where its option does not say it. */
const NOUNS: ReadonlyMap<string, string> = new Map([
  ['dir', 'project directory'],
  ['out', 'output directory'],
])

function remedyFor(argument: string, missing: string | undefined): string {
  if (argument.startsWith('-')) return 'Options begin with two dashes; --help lists them'
  if (missing === undefined) return 'Put a value that holds blanks between quotes'
  return `Pass the ${NOUNS.get(missing) ?? missing} as ${optionText(missing, argument)}`
}
