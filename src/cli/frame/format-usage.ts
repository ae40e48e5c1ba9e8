/*
 * Builds the help text from the registered commands, narrowed to the words given.
 */
import { APP_NAME } from '#core/values/app-identity.ts'
import type { CliCommand, CliProgram } from './cli-command.ts'

/** Usage of all commands, of a group such as "stack", or of the one command whose words are given. */
export function formatUsage(
  { name }: Pick<CliProgram, 'name'>,
  commands: ReadonlyMap<string, Pick<CliCommand, 'help' | 'sharedOptions'>>,
  words?: string,
): string {
  // The blank after the words keeps a group apart from names that merely begin alike: "stack"
  // takes in "stack list" but not "stacks".
  const described = [...commands].filter(
    ([each]) => words === undefined || each === words || each.startsWith(`${words} `),
  )
  // The set drops repeats by identity, so a section is printed once only if its commands share the
  // same object.
  const sections = new Set(described.flatMap(([, { sharedOptions = [] }]) => sharedOptions))
  const isCommand = words !== undefined && commands.has(words)
  return [
    [name, words, isCommand ? undefined : '<command>'].filter((part) => part !== undefined).join(' '),
    '',
    ...described.flatMap(([each, { help }]) => [`  ${each}`, ...help.map((line) => `      ${line}`)]),
    '',
    ...[...sections].flatMap(({ title, lines }) => [`${title}:`, ...lines.map((line) => `  ${line}`), '']),
    'Global options:',
    '  --json          emit one JSON document on stdout',
    "  --help          show this message; after a command, that command's alone",
    ...(words === undefined ? [`  --version       print ${APP_NAME}'s version`] : []),
  ].join('\n')
}
