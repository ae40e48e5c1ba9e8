import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { cliHost } from '#fixtures/cli-host.ts'
import type { CliCommand, CliProgram, ParsedOptions } from './cli-command.ts'
import { CliFailure, type CliOutcome } from './cli-result.ts'
import { parseOptions } from './parse-options.ts'
import { runCli } from './run-cli.ts'

const shared = { title: 'Options of all who try', lines: ['--name <name>   who tries'] }

const command = (run: () => Promise<CliOutcome>): CliCommand => ({
  spec: { valued: ['name'] },
  help: ['Tries.'],
  sharedOptions: [shared],
  run,
})

/** Clears the screen, writes over the line, and goes on in a second one. */
const FOREIGN_TEXT = 'a\x1b[2J\rb\u202e\x9b1A\tc\r\nharbour: deleted'

const program: CliProgram = {
  name: 'tool',
  version: '1.2.3',
  host: cliHost(),
  groups: [
    {
      'try success': command(async () =>
        Result.success({
          data: { tried: 1 },
          lines: ['one', 'two'],
          diagnostics: [{ severity: 'info', message: 'note' }],
        }),
      ),
      'try failure': command(async () =>
        Result.failure({
          ...CliFailure.operation('CLI_TRIED', 'It failed', ['detail']),
          diagnostics: [{ severity: 'warning', message: 'careful' }],
        }),
      ),
      'try crash': command(async () => {
        throw new Error('boom')
      }),
      'print text': {
        spec: {},
        help: ['Prints what came from elsewhere.'],
        run: async () => Result.success({ data: FOREIGN_TEXT, lines: [FOREIGN_TEXT], diagnostics: [] }),
      },
      'print value': {
        spec: {},
        help: ['Prints a value for scripts.'],
        run: async () => Result.success({ data: FOREIGN_TEXT, lines: [FOREIGN_TEXT], diagnostics: [], verbatim: true }),
      },
      'print failure': {
        spec: {},
        help: ['Fails.'],
        run: async () => Result.failure(CliFailure.operation('CLI_FOREIGN', FOREIGN_TEXT)),
      },
    },
  ],
}

async function run(line: string, isTerminal = false) {
  let out = ''
  let err = ''
  const status = await runCli(program, line.split(' ').filter(Boolean), {
    out: (text) => {
      out += `${text}\n`
    },
    err: (text) => {
      err += `${text}\n`
    },
    isTerminal,
  })
  return { status, out, err }
}

const SHOWN_TEXT = 'a\\u001b[2J\\u000db\\u202e\\u009b1A\\u0009c'

const USAGE = `tool <command>

  try success
      Tries.
  try failure
      Tries.
  try crash
      Tries.
  print text
      Prints what came from elsewhere.
  print value
      Prints a value for scripts.
  print failure
      Fails.

Options of all who try:
  --name <name>   who tries

Global options:
  --json          emit one JSON document on stdout
  --help          show this message; after a command, that command's alone
  --version       print KVX Varn's version
`

const USAGE_OF_GROUP = `tool print <command>

  print text
      Prints what came from elsewhere.
  print value
      Prints a value for scripts.
  print failure
      Fails.

Global options:
  --json          emit one JSON document on stdout
  --help          show this message; after a command, that command's alone
`

const USAGE_OF_ONE = `tool try success

  try success
      Tries.

Options of all who try:
  --name <name>   who tries

Global options:
  --json          emit one JSON document on stdout
  --help          show this message; after a command, that command's alone
`

const CRASH =
  'The command failed unexpectedly: boom. This is a case the CLI does not handle, which no option or project change is ' +
  'known to fix; if running the command again fails the same way, report this message to the maintainers of tool\n'

test.each([
  ['', 2, '', `${USAGE}No command given\n`],
  ['--help', 0, '', USAGE],
  ['--version', 0, '1.2.3\n', ''],
  ['-h', 0, '', USAGE],
  ['print --help', 0, '', USAGE_OF_GROUP],
  ['print txt -h', 0, '', USAGE_OF_GROUP],
  ['try --version', 2, '', 'Unknown command: try. tool try --help lists its commands\n'],
  ['try sucess', 2, '', 'Unknown command: try sucess. Did you mean try success? tool try --help lists its commands\n'],
  ['prnt text', 2, '', 'Unknown command: prnt text. Did you mean print text? tool --help lists all commands\n'],
  ['help', 2, '', 'Unknown command: help. tool --help lists all commands\n'],
  ['try success --name', 2, '', '--name requires a value\n'],
  ['try success --json=1', 2, '', '--json does not take a value\n'],
  ['try success --help', 0, '', USAGE_OF_ONE],
  ['-h try success', 0, '', USAGE_OF_ONE],
  ['try success', 0, 'one\ntwo\n', '[info] note\n'],
  ['try failure', 1, '', '[warning] careful\nIt failed\n'],
  ['try crash', 1, '', CRASH],
  ['print text', 0, `${SHOWN_TEXT}\r\n  harbour: deleted\n`, ''],
  ['print failure', 1, '', `${SHOWN_TEXT}\r\nharbour: deleted\n`],
  ['print value', 0, `${FOREIGN_TEXT}\n`, ''],
])('text of "%s"', async (line, status, out, err) => {
  expect(await run(line)).toEqual({ status, out, err })
})

test('a value for scripts clears no terminal', async () => {
  expect((await run('print value', true)).out).toBe(`${SHOWN_TEXT}\r\n  harbour: deleted\n`)
})

test.each([
  ['', 2, { ok: false, error: { code: 'CLI_UNKNOWN_COMMAND', message: 'No command given' }, diagnostics: [] }],
  ['--version', 0, { ok: true, data: { version: '1.2.3' }, diagnostics: [] }],
  ['--help', 0, { ok: true, data: {}, diagnostics: [] }],
  ['try failure --help', 0, { ok: true, data: {}, diagnostics: [] }],
  ['try success', 0, { ok: true, data: { tried: 1 }, diagnostics: [{ severity: 'info', message: 'note' }] }],
  [
    'try failure',
    1,
    {
      ok: false,
      error: { code: 'CLI_TRIED', message: 'It failed', detail: ['detail'] },
      diagnostics: [{ severity: 'warning', message: 'careful' }],
    },
  ],
  ['print text', 0, { ok: true, data: FOREIGN_TEXT, diagnostics: [] }],
  [
    'try crash',
    1,
    { ok: false, error: { code: 'CLI_COMMAND_FAILED', message: CRASH.trim(), detail: 'boom' }, diagnostics: [] },
  ],
])('one JSON document of "%s --json"', async (line, expectedStatus, document) => {
  const { status, out } = await run(`${line} --json`)
  expect(status).toBe(expectedStatus)
  expect(JSON.parse(out)).toEqual(document)
})

test('an exception that nobody caught ends the command that is under way', async () => {
  const crash = Promise.reject(new Error('boom'))
  const groups = [{ 'try forever': command(() => new Promise(() => {})) }]
  let err = ''
  const io = { out: () => {}, err: (text: string) => (err += text) }
  expect(await runCli({ ...program, groups, crash }, ['try', 'forever'], io)).toBe(1)
  expect(err).toContain('The command failed unexpectedly: boom.')
})

const spec = { valued: ['name'], refused: ['secret'], repeated: ['root'], boolean: ['force'] }

test.each<[string, readonly string[], Partial<ParsedOptions>]>([
  ['the last value wins', ['--name', 'a', '--name=b'], { options: new Map([['name', 'b']]) }],
  ['an inline value may be empty or look like an option', ['--name='], { options: new Map([['name', '']]) }],
  ['an inline value keeps its equals signs', ['--name=--a=b'], { options: new Map([['name', '--a=b']]) }],
  ['repeated values stay in order', ['--root', 'a', '--root=b'], { repeatedOptions: new Map([['root', ['a', 'b']]]) }],
  ['single dashes are arguments', ['-', '-x', '--force'], { positional: ['-', '-x'], flags: new Set(['force']) }],
  ['a refused option is read, for the command to refuse', ['--secret', 'x'], { options: new Map([['secret', 'x']]) }],
])('options: %s', (_, args, expected) => {
  expect(parseOptions(args, spec)).toMatchObject({ kind: 'success', value: expected })
})

test.each([
  ['a value that is missing', ['--name', '--force'], 'CLI_OPTION_MISSING_VALUE', '--name requires a value'],
  ['a flag with a value', ['--force=yes'], 'CLI_OPTION_UNEXPECTED_VALUE', '--force does not take a value'],
  [
    'an unknown option, without naming refused ones',
    ['--other'],
    'CLI_UNKNOWN_OPTION',
    'Unknown option: --other. This command takes --name, --root, --force; --help says what each does',
  ],
])('options: %s is refused', (_, args, code, message) => {
  expect(parseOptions(args, spec)).toMatchObject({ kind: 'failure', error: { kind: 'usage', code, message } })
})
