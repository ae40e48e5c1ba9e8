import { APP_NAME } from '#core/values/app-identity.ts'
import type { CliCommand, CliProgram } from './cli-command.ts'

/** Usage of all commands, or of the one whose words are given. */
export function formatUsage(
  { name }: Pick<CliProgram, 'name'>,
  commands: ReadonlyMap<string, Pick<CliCommand, 'help'>>,
  words?: string,
): string {
  const described = [...commands].filter(([each]) => words === undefined || each === words)
  return [
    `${name} ${words ?? '<command>'}`,
    '',
    ...described.flatMap(([each, { help }]) => [`  ${each}`, ...help.map((line) => `      ${line}`)]),
    '',
    'Global options:',
    '  --json          emit one JSON document on stdout',
    "  --help          show this message; after a command, that command's alone",
    ...(words === undefined ? [`  --version       print ${APP_NAME}'s version`] : []),
  ].join('\n')
}
