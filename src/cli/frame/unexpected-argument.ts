import type { ParsedOptions } from './cli-command.ts'
import { CliFailure } from './cli-result.ts'

/**
 * Refusal of the first argument that belongs to no option, for commands that take none. The subject is the option that
 * says what the command is about: where it is missing, the argument was meant for it.
 */
export function unexpectedArgument(
  { positional, options }: Pick<ParsedOptions, 'positional' | 'options'>,
  subject?: string,
): CliFailure | undefined {
  const [argument] = positional
  if (argument === undefined) return undefined
  const message = `Unexpected argument: ${argument}. ${remedyFor(argument, options, subject)}`
  return CliFailure.usage('CLI_UNEXPECTED_ARGUMENT', message)
}

function remedyFor(argument: string, options: ParsedOptions['options'], subject: string | undefined): string {
  if (argument.startsWith('-')) return 'Options begin with two dashes; --help lists them'
  if (subject === undefined || options.has(subject)) return 'Put a value that holds blanks between quotes'
  return `Pass the ${subject} as --${subject} ${/\s/.test(argument) ? `"${argument}"` : argument}`
}
