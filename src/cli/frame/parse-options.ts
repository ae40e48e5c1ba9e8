/*
 * Sorts a command's arguments into positional ones, options with a value, repeated options and
 * flags, as its spec declares them. It takes them from a queue one by one, and an option may take
 * the next entry as its value. The first mistake ends the reading with a usage failure.
 */
import { Result } from '#core/values/result.ts'
import type { CliOptionSpec, ParsedOptions } from './cli-command.ts'
import { CliFailure } from './cli-result.ts'

/** Reads the arguments after the command's words and stops at the first that the command does not take. */
export function parseOptions(args: readonly string[], spec: CliOptionSpec): Result<ParsedOptions, CliFailure> {
  const { valued = [], refused = [], repeated = [], boolean = [] } = spec
  const positional: string[] = []
  const options = new Map<string, string>()
  const repeatedOptions = new Map<string, string[]>()
  const flags = new Set<string>()
  // A copy, since shift would otherwise empty the caller's array.
  const queue = [...args]

  for (let argument = queue.shift(); argument !== undefined; argument = queue.shift()) {
    if (argument === '-h' && boolean.includes('help')) {
      flags.add('help')
      continue
    }
    // Anything else with a single dash, such as -x, is positional too.
    if (!argument.startsWith('--')) {
      positional.push(argument)
      continue
    }
    // Only the first equals sign divides: --set=a=b gives the name "set" and the value "a=b".
    const equals = argument.indexOf('=')
    const name = argument.slice(2, equals < 0 ? undefined : equals)
    const inlineValue = equals < 0 ? undefined : argument.slice(equals + 1)
    if (boolean.includes(name)) {
      if (inlineValue !== undefined)
        return usageFailure('CLI_OPTION_UNEXPECTED_VALUE', `--${name} does not take a value`)
      flags.add(name)
      continue
    }
    const isRepeated = repeated.includes(name)
    // Refused names pass here and still consume a value, but the message below does not list them.
    if (!isRepeated && !valued.includes(name) && !refused.includes(name)) {
      const known = [...valued, ...repeated, ...boolean].map((each) => `--${each}`).join(', ')
      return usageFailure(
        'CLI_UNKNOWN_OPTION',
        `Unknown option: --${name}. This command takes ${known}; --help says what each does`,
      )
    }
    // A following entry that starts with -- is left in the queue and the value counts as missing;
    // such a value has to be written inline, as in --name=--x. An inline empty text is a value.
    const value = inlineValue ?? (queue[0]?.startsWith('--') ? undefined : queue.shift())
    if (value === undefined) return usageFailure('CLI_OPTION_MISSING_VALUE', `--${name} requires a value`)
    // Repeated options keep all their values in order; for the others the last one wins.
    if (isRepeated) repeatedOptions.set(name, [...(repeatedOptions.get(name) ?? []), value])
    else options.set(name, value)
  }
  return Result.success({ positional, options, repeatedOptions, flags })
}

const usageFailure = (code: string, message: string) => Result.failure(CliFailure.usage(code, message))
