import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setDefaultCACertificates } from 'node:tls'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cliHost, runCommand as run } from '#fixtures/cli-host.ts'
import { type Answer, errorAnswer, jsonAnswer } from '#test-backend/answers.ts'
import {
  type Backend,
  type BackendOptions,
  LOST_ANSWER_STACK,
  type ReceivedRequest,
  startBackend,
} from '#test-backend/backend-server.ts'

const TEMPLATE = 'Resources:\n  Items:\n    Type: KVX::Inventory::Namespace\n    Properties:\n      Name: items\n'

const folder = mkdtempSync(join(tmpdir(), 'varn-commands-'))
const templateFile = join(folder, 'template.yaml')
writeFileSync(templateFile, TEMPLATE)
let backend: Backend

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await backend.close()
})
afterAll(() => rmSync(folder, { recursive: true }))

/** Points this process at a backend of its own, as a build server does. */
async function connectTo(options: BackendOptions = {}): Promise<void> {
  backend = await startBackend({ settleAfterReads: 0, ...options })
  setDefaultCACertificates([backend.certificate])
  const variables = { ...backend.environment, KVX_OTP: undefined, VARN_DATA_HOME: folder }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
}

const send = (stack: string, ...more: string[]) =>
  run(['deploy', 'send', '--template', templateFile, '--stack', stack, ...more])

const requested = (): readonly string[] => backend.requests.map(({ line }) => line)

test('a template becomes a stack with the requests that it takes', async () => {
  await connectTo()
  expect(await send('harbour')).toEqual({ status: 0, out: 'harbour: CREATE_COMPLETE', err: '' })
  expect(requested()).toEqual([
    'POST project /account/signIn',
    'GET project /account/me/project/harbour',
    'POST project /project/harbour/projectToken',
    'PUT deploy /stack/harbour',
    'POST deploy /stack',
    'GET deploy /stack/harbour/status',
  ])
  expect(backend.requests.at(-2)?.body?.template).toBe(TEMPLATE)
  expect(JSON.parse((await send('my harbour', '--project', 'lagoon', '--json')).out)).toEqual({
    ok: true,
    data: { stackName: 'my-harbour', action: 'created', status: 'CREATE_COMPLETE' },
    diagnostics: [],
  })
})

test('an update deletes what the new template leaves out, and a failed one changes nothing', async () => {
  await connectTo()
  const both = join(folder, 'both.yaml')
  writeFileSync(both, `${TEMPLATE}  Master:\n    Type: KVX::Inventory::CurrentItemModelMaster\n`)
  await run(['deploy', 'send', '--template', both, '--stack', 'harbour'])
  expect([...backend.resourcesOf('harbour').keys()]).toEqual(['Items', 'Master'])
  await send('harbour')
  expect([...backend.resourcesOf('harbour').keys()]).toEqual(['Items'])
  await send('rolls-back')
  expect(backend.resourcesOf('rolls-back').size).toBe(0)
})

test('a stack is listed, read, and deleted until it is gone', async () => {
  await connectTo()
  expect((await run(['stack', 'list'])).err).toBe('[info] The project and region hold no stack')
  await send('harbour')
  expect((await run(['stack', 'status', '--stack', 'harbour'])).out).toBe('harbour: CREATE_COMPLETE')
  expect((await run(['stack', 'outputs', '--stack', 'harbour'])).out).toBe(
    'NamespaceName=harbour-namespace\nRegion=region-1',
  )
  expect((await run(['stack', 'outputs', '--stack', 'harbour', '--output', 'Region'])).out).toBe('Region=region-1')
  expect(await run(['stack', 'outputs', '--stack', 'harbour', '--output', 'Id'])).toMatchObject({
    status: 1,
    err: 'Stack harbour publishes no output named Id; it publishes: NamespaceName, Region',
  })
  expect(await run(['stack', 'delete', '--stack', 'harbour'])).toEqual({ status: 0, out: 'harbour: deleted', err: '' })
  expect((await run(['stack', 'list'])).out).toBe('harbour: DELETE_COMPLETE (deleted; KVX keeps the record)')
})

test('a failed deployment names its events and the stack that holds the resource', async () => {
  await connectTo()
  await send('harbour')
  expect(await send('rolls-back')).toEqual({
    status: 1,
    out: '',
    err: [
      'rolls-back reached ROLLBACK_COMPLETE',
      '  CREATE_FAILED Items: The namespace already exists',
      '  items (KVX::Inventory::Namespace) is declared by harbour (CREATE_COMPLETE)',
    ].join('\n'),
  })
})

test.each<[string, readonly string[], string]>([
  ['a missing stack', ['stack', 'status'], 'CLI_OPTION_REQUIRED'],
  ['a stack name with a slash', ['stack', 'status', '--stack', 'a/b'], 'CLI_STACK_NAME_INVALID'],
  [
    'the default stack, before the time-out is read',
    ['stack', 'delete', '--stack', 'default', '--timeout', 'x'],
    'CLI_STACK_DELETE_DEFAULT',
  ],
  ['a time-out of nothing', ['stack', 'delete', '--stack', 'a', '--timeout', '0'], 'CLI_TIMEOUT_INVALID'],
  ['a missing template', ['deploy', 'send', '--stack', 'a', '--template', '/missing'], 'CLI_TEMPLATE_UNREADABLE'],
  ['a password that was not even quoted', ['stack', 'list', '--password', 'my', 'word'], 'CLI_SECRET_ON_COMMAND_LINE'],
  ['an empty project, whatever the environment says', ['stack', 'list', '--project='], 'CLI_OPTION_REQUIRED'],
  ['a region that leads elsewhere', ['stack', 'list', '--region', 'evil.example/'], 'CLI_REGION_INVALID'],
  ['a name that was not quoted', ['stack', 'status', '--stack', 'my', 'stack'], 'CLI_UNEXPECTED_ARGUMENT'],
  ['the deletion of a stack named otherwise', ['stack', 'delete', '--stack', 'my game'], 'CLI_STACK_NAME_INVALID'],
])('%s is refused before anything is sent', async (_, args, code) => {
  await connectTo()
  const { status, out } = await run([...args, '--json'])
  expect(JSON.parse(out)).toMatchObject({ ok: false, error: { code } })
  expect(status).toBe(2)
  expect(requested()).toEqual([])
})

test.each([
  [['stack', 'status', 'my-game'], 'Pass the stack as --stack my-game'],
  [['deploy', 'send', 'guilds'], 'Pass the package as --package guilds'],
  [['deploy', 'send', 'guilds.yaml'], 'Pass the template as --template guilds.yaml'],
  [['deploy', 'send', 'game', '--package', 'my'], 'Put a value that holds blanks between quotes'],
])('an argument alone is taken for what the command is about, whatever else is missing: %j', async (args, remedy) => {
  await connectTo()
  vi.stubEnv('KVX_PROJECT', undefined)
  expect((await run(args)).err).toBe(`Unexpected argument: ${args[2]}. ${remedy}`)
})

test.each([
  [401, 'Run the command again to sign in anew.'],
  [409, 'run the command again once it has settled: kvxvarn stack status --stack harbour shows where it stands.'],
  [302, 'Check KVX_ENDPOINT, the region and the network.'],
])('a template answered with %i is told with what to do', async (status, remedy) => {
  await connectTo({ answer: ({ line }) => (line.startsWith('PUT deploy') ? errorAnswer(status, []) : undefined) })
  expect(await send('harbour')).toMatchObject({ status: 1, err: expect.stringContaining(remedy) })
})

test('a template whose answer got lost may have arrived', async () => {
  await connectTo()
  expect((await send(LOST_ANSWER_STACK)).err).toBe(
    'The template may or may not have reached stack answer-lost: KVX could not be reached. kvxvarn stack status ' +
      '--stack answer-lost shows where it stands.',
  )
  expect(backend.resourcesOf(LOST_ANSWER_STACK).size).toBe(1)
})

test('what the backend quotes of others neither clears the screen nor passes for a line of its own', async () => {
  await connectTo()
  expect((await run(['stack', 'status', '--stack', 'disguised'])).err.split('\n').slice(1)).toEqual([
    '  stack: \\u001b[2J\\u001b[Hharbour: deleted',
    '    harbour: deleted',
  ])
})

test('no event that is told quotes a credential of the template, also while the stack is deleted', async () => {
  let status: string | undefined
  const event = { type: 'DELETE_FAILED', resourceName: 'Login', message: `hunter2 is in use${'!'.repeat(5000)}` }
  await connectTo({
    answer: ({ line }) => {
      if (line.endsWith('/harbour/event')) return jsonAnswer({ items: [event] })
      return status !== undefined && line.endsWith('/harbour/status') ? jsonAnswer({ status }) : undefined
    },
  })
  const path = join(folder, 'login.yaml')
  writeFileSync(path, `${TEMPLATE}      ClientSecret: hunter2\n`)
  await run(['deploy', 'send', '--template', path, '--stack', 'harbour'])
  status = 'ROLLBACK_COMPLETE'
  for (const command of [
    ['deploy', 'send', '--template', path],
    ['stack', 'delete'],
  ]) {
    const { err } = await run([...command, '--stack', 'harbour'])
    expect(err).toMatch(/\n {2}DELETE_FAILED Login: \(hidden\) is in use!+…$/)
  }
})

test('the default stack is deleted by force', async () => {
  await connectTo()
  await send('default')
  expect((await run(['stack', 'delete', '--stack', 'default', '--force'])).out).toBe('default: deleted')
})

test.each([
  ['that is not UTF-8', Buffer.from([0x83, 0x65]), 'save it as UTF-8'],
  ['that is empty', '', 'is no whole deploy template'],
  ['that was cut off', `${TEMPLATE}      Description: "of the`, 'is no whole deploy template'],
])('a template %s is not sent', async (_, content, told) => {
  await connectTo()
  const path = join(folder, 'damaged.yaml')
  writeFileSync(path, content)
  const { status, err } = await run(['deploy', 'send', '--template', path, '--stack', 'a'])
  expect({ status, err }).toEqual({ status: 2, err: expect.stringContaining(told) })
  expect(requested()).toEqual([])
})

test.each<[string, () => Answer, string, number]>([
  ['vanishes', () => errorAnswer(404, [{ component: 'stack', message: 'not found' }]), 'harbour: deleted', 0],
  [
    'settles otherwise',
    () => jsonAnswer({ status: 'UPDATE_COMPLETE' }),
    'harbour reached UPDATE_COMPLETE instead of being deleted',
    1,
  ],
])('the wait for a deletion ends when the stack %s', async (_, answer, message, status) => {
  await connectTo({ answer: ({ line }) => (line.endsWith('/harbour/status') ? answer() : undefined) })
  await send('harbour')
  const deleted = await run(['stack', 'delete', '--stack', 'harbour'])
  expect({ status: deleted.status, text: deleted.out + deleted.err }).toEqual({ status, text: message })
})

test('a refused sign-in says what to do, never the password', async () => {
  await connectTo()
  vi.stubEnv('KVX_PASSWORD', 'not "the" password')
  for (const mode of [[], ['--json']]) {
    const { status, out, err } = await run(['stack', 'list', ...mode])
    expect(status).toBe(1)
    expect(out + err).toContain('Check KVX_EMAIL and KVX_PASSWORD, then run the command again.')
    expect(out + err).not.toMatch(/not .*the.* password/)
  }
})

test('a password that a later answer quotes is not shown', async () => {
  const quote = () => errorAnswer(409, [{ component: 'project', message: `Sent with ${process.env.KVX_PASSWORD}` }])
  await connectTo({ answer: ({ line }) => (line.endsWith('/projectToken') ? quote() : undefined) })
  for (const mode of [[], ['--json']]) {
    const { out, err } = await run(['stack', 'list', ...mode])
    expect(out + err).toContain('Sent with (hidden)')
  }
})

test('a missing endpoint is named before credentials are read', async () => {
  await connectTo()
  vi.stubEnv('KVX_ENDPOINT', undefined)
  vi.stubEnv('KVX_EMAIL', undefined)
  vi.stubEnv('KVX_PASSWORD', undefined)
  expect((await run(['stack', 'list'])).err).toContain('No KVX endpoint is set. Set KVX_ENDPOINT')
})

test('a listing that never ends is cut off with a warning', async () => {
  const page = { items: [{ name: 'a', status: 'CREATE_COMPLETE' }, { status: 'nameless' }], nextPageToken: 'again' }
  await connectTo({ answer: ({ line }) => (line === 'GET deploy /stack' ? jsonAnswer(page) : undefined) })
  const { out, err } = await run(['stack', 'list'])
  expect(out.split('\n')).toHaveLength(50)
  expect(err).toBe('[warning] KVX lists more than 50 pages of stacks; only the first 50 are shown')
})

test.each([
  ['the login page of a hotel', { kind: 'answer', status: 200, chunks: [Buffer.from('<html></html>')] } as const],
  ['no record', jsonAnswer([])],
  ['a list of something else', jsonAnswer({ items: ['a'] })],
  ['a list that is none', jsonAnswer({ items: 'none' })],
])('%s is no empty list of stacks', async (_, answer) => {
  await connectTo({ answer: ({ line }) => (line === 'GET deploy /stack' ? answer : undefined) })
  expect(await run(['stack', 'list'])).toMatchObject({
    status: 1,
    out: '',
    err: expect.stringMatching(/^The stacks could not be listed: .* Check KVX_ENDPOINT/),
  })
})

test('a server whose certificate nobody vouches for is one of the causes that a command names', async () => {
  await connectTo()
  setDefaultCACertificates([])
  expect((await run(['stack', 'list'])).err).toBe(
    'The sign-in to KVX failed: KVX could not be reached. Check KVX_ENDPOINT, the region, the network and the ' +
      "certificate: this computer must trust the server's certificate; behind a proxy set NODE_EXTRA_CA_CERTS.",
  )
})

test.each([
  ['list', 'GET deploy /stack'],
  ['status', 'GET deploy /stack/harbour/status'],
  ['outputs', 'GET deploy /stack/harbour/output'],
])('stack %s names the same causes when the connection breaks later', async (command, line) => {
  await connectTo({ answer: (request) => (request.line === line ? { kind: 'hangUp' } : undefined) })
  const { err } = await run(['stack', command, ...(command === 'list' ? [] : ['--stack', 'harbour'])])
  expect(err).toContain('KVX could not be reached. Check KVX_ENDPOINT, the region, the network and the certificate')
})

test('one lost answer ends no wait', async () => {
  let reads = 0
  const firstIsLost = ({ line }: ReceivedRequest): Answer | undefined => {
    if (line !== 'GET deploy /stack/harbour/status') return undefined
    reads += 1
    return reads === 1 ? { kind: 'hangUp' } : undefined
  }
  await connectTo({ answer: firstIsLost })
  expect(await send('harbour')).toMatchObject({ status: 0, out: 'harbour: CREATE_COMPLETE' })
})

test('a stack without a status is no success', async () => {
  const noStatus = (request: ReceivedRequest) => (request.line.endsWith('/status') ? jsonAnswer({}) : undefined)
  await connectTo({ answer: noStatus })
  const err = 'The status of stack harbour could not be read: KVX gave none.'
  expect(await run(['stack', 'status', '--stack', 'harbour'])).toEqual({ status: 1, out: '', err })
})

const CANCELLED = 'The command was cancelled before it was done. What KVX had received by then still takes effect'
const STATUS = 'kvxvarn stack status --stack harbour shows where it stands'
const CANCELLED_SENDING = `Sending the template to harbour was cancelled. If KVX has received the template already, it goes on: ${STATUS}`

test.each([
  ['the sign-in', 'POST project /account/signIn', 'harbour', CANCELLED],
  ['the sending', 'PUT deploy /stack/harbour', 'harbour', CANCELLED_SENDING],
  [
    'the wait',
    'GET deploy /stack/harbour/status',
    'harbour',
    `The wait for harbour was cancelled. KVX goes on with it: ${STATUS}`,
  ],
  [
    'the search for the cause of a failure',
    'GET deploy /stack',
    'rolls-back',
    'rolls-back reached ROLLBACK_COMPLETE\n  CREATE_FAILED Items: The namespace already exists',
  ],
])('an interruption during %s ends the command, though the backend owes an answer', async (_, line, stack, message) => {
  const interruption = new AbortController()
  const answer = (request: ReceivedRequest): Answer | undefined => {
    if (request.line !== line) return undefined
    interruption.abort()
    return { kind: 'silence' }
  }
  await connectTo({ answer })
  const host = cliHost({ interruptible: (work) => work(interruption.signal) })
  const args = ['deploy', 'send', '--template', templateFile, '--stack', stack]
  expect(await run(args, host)).toEqual({ status: 1, out: '', err: message })
})
