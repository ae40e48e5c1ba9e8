/*
 * Checks where a sign-in comes from and how each source fails, with real files in a temporary
 * folder and a scripted prompt in place of the terminal. The cases put their options over a base
 * that offers no source at all, so each one shows what wins once the sources before it are absent.
 * The file cases call the file reader directly and cover broken content, byte order marks, links,
 * pipes and open permissions. All of them share one credentials file, which is written anew before
 * each test.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import type { ConnectionOptions } from './connection-options.ts'
import { type CredentialPrompt, promptCredentials, readCredentials } from './credentials.ts'
import { readCredentialsFile } from './credentials-file.ts'

const folder = mkdtempSync(join(tmpdir(), 'varn-credentials-'))
const filePath = join(folder, 'credentials.json')
const credentials = { email: 'a@example.com', password: 'secret-1' }

// Some tests overwrite the file, so its content has to be restored each time. Writing to a file
// that exists keeps its mode, so permissions are not restored by this.
beforeEach(() => writeFileSync(filePath, JSON.stringify(credentials)))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The saved file named here is never created, so the choice falls through to the prompt, or to
 * nothing while interactive is false.
 */
const nowhere: ConnectionOptions = {
  projectName: 'harbour',
  region: 'region-1',
  environment: {},
  interactive: false,
  savedCredentialsFile: join(folder, 'missing.json'),
}
/**
 * Only the password is set, which is enough to choose the environment; the email then comes out as
 * an empty text.
 */
const inEnvironment = { environment: { KVX_PASSWORD: 'secret-2' } }

/** Answers the questions in order and remembers them. */
function createPrompt(...answers: string[]) {
  const questions: [string, boolean][] = []
  const prompt: CredentialPrompt = {
    async readLine(question, echo) {
      questions.push([question, echo])
      // A question beyond the scripted answers gets an empty line, as if the user had only pressed
      // Enter.
      return answers.shift() ?? ''
    },
  }
  return { prompt, questions }
}

test.each<[string, Partial<ConnectionOptions>, object | undefined]>([
  [
    'the file named on the command line',
    { ...inEnvironment, credentialsFileOption: filePath },
    { source: { kind: 'file', filePath }, credentials },
  ],
  [
    'the environment, also when a part is missing',
    { ...inEnvironment, savedCredentialsFile: filePath },
    { source: { kind: 'environment' }, credentials: { email: '', password: 'secret-2' } },
  ],
  [
    'the saved sign-in',
    { savedCredentialsFile: filePath, interactive: true },
    { source: { kind: 'saved', filePath }, credentials },
  ],
  ['the prompt', { interactive: true }, { source: { kind: 'prompt' }, credentials: { email: 'b', password: ' c ' } }],
  ['nothing', {}, undefined],
])('credentials come from %s when nothing before it is there', async (_, options, expected) => {
  // With a usual umask the file is created readable by others, and the saved sign-in would be
  // refused for that before its content counts.
  chmodSync(filePath, 0o600)
  // The blanks tell the three answers apart: " b " is trimmed to "b", " c " stays as typed because
  // a password may hold blanks, and " " counts as no one-time code.
  const { prompt } = createPrompt(' b ', ' c ', ' ')
  const given = await readCredentials({ ...nowhere, ...options }, { readFile: readCredentialsFile, prompt })
  expect(given).toMatchObject(
    expected === undefined
      ? { kind: 'failure', error: { kind: 'usage', code: 'CLI_CREDENTIALS_REQUIRED' } }
      : { kind: 'success', value: expected },
  )
})

test.each([
  ['an email of blanks', [' '], 'An email is required', 1],
  ['an empty password', ['b', ''], 'A password is required', 2],
])('%s ends the prompt', async (_, answers, message, asked) => {
  const { prompt, questions } = createPrompt(...answers)
  expect(await promptCredentials(prompt)).toMatchObject({
    kind: 'failure',
    error: { kind: 'usage', code: 'CLI_CREDENTIAL_INCOMPLETE', message },
  })
  // The count shows that the prompt stops at the first bad answer: a blank email leaves the
  // password unasked.
  expect(questions).toHaveLength(asked)
})

test('only the password is asked for without echo', async () => {
  const { prompt, questions } = createPrompt('b', 'c', '123')
  expect(await promptCredentials(prompt)).toEqual({
    kind: 'success',
    value: { email: 'b', password: 'c', otp: '123' },
  })
  expect(questions).toEqual([
    ['KVX email: ', true],
    ['KVX password: ', false],
    ['KVX one-time code (blank if none): ', true],
  ])
})

test.each([
  ['is cut off', '{"password": "secret-3" '],
  ['has another form', '{"email": "secret-3", "password": 5}'],
])('a credentials file that %s is refused without its content', async (_, content) => {
  writeFileSync(filePath, content)
  const refusal = await readCredentialsFile({ kind: 'file', filePath })
  expect(refusal).toMatchObject({ kind: 'failure', error: { kind: 'usage', code: 'CLI_CREDENTIALS_UNREADABLE' } })
  // Both contents carry the word, so it would show up here if a parser's message or a rejected
  // value got into the refusal.
  expect(JSON.stringify(refusal)).not.toContain('secret')
})

test.each([
  ['UTF-8', 'utf8'],
  ['UTF-16', 'utf16le'],
] as const)('a credentials file with a byte order mark is read as %s', async (_, encoding) => {
  // The same character becomes EF BB BF in UTF-8 and FF FE in UTF-16, and the reader picks its
  // decoder by the latter pair.
  writeFileSync(filePath, `\ufeff${JSON.stringify(credentials)}`, encoding)
  expect(await readCredentialsFile({ kind: 'file', filePath })).toEqual({ kind: 'success', value: credentials })
})

test('a link leads to the credentials, as on build servers', async () => {
  const link = join(folder, 'link.json')
  symlinkSync(filePath, link)
  expect(await readCredentialsFile({ kind: 'file', filePath: link })).toEqual({ kind: 'success', value: credentials })
})

test.skipIf(process.platform === 'win32')('a pipe hands the credentials over, as from a password manager', async () => {
  const pipe = join(folder, 'pipe')
  execFileSync('mkfifo', [pipe])
  // Not awaited yet: opening a pipe to read waits until someone opens it to write, so awaiting
  // here would hang before the write below.
  const read = readCredentialsFile({ kind: 'file', filePath: pipe })
  await writeFile(pipe, JSON.stringify(credentials))
  expect(await read).toEqual({ kind: 'success', value: credentials })
})

test.skipIf(process.platform === 'win32')(
  'a saved sign-in that others can read is refused with the way out',
  async () => {
    // Group read is enough: 0o640 & 0o044 leaves 0o040, which is not zero.
    chmodSync(filePath, 0o640)
    const refusal = await readCredentialsFile({ kind: 'saved', filePath })
    expect(refusal).toMatchObject({ error: { kind: 'usage', code: 'CLI_SAVED_SIGN_IN_EXPOSED' } })
    expect(JSON.stringify(refusal)).toContain('chmod 600')
    expect(JSON.stringify(refusal)).not.toContain('secret')
  },
)
