/*
 * Drives sign-in, project access and stack operations over TLS against a test backend that all
 * tests of the file share. Most stack tests start with `deployClient`, which signs in, trades the
 * account session for a project token and opens a deploy context with it. Certain stack names and
 * emails make the backend answer in a special way, so they are part of each case and cannot be
 * renamed freely.
 */
import { setDefaultCACertificates } from 'node:tls'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ACCOUNT, type Backend, GUARDED_ACCOUNT, startBackend } from '#test-backend/backend-server.ts'
import { createAccountSession } from './account-session.ts'
import { classifyBackendFailure } from './backend-failure.ts'
import { createContextManager } from './deploy-context.ts'
import { readStackOutputs, readStackStatus } from './stack-access.ts'
import { collectStackEvents } from './stack-events.ts'
import { upsertStack } from './stack-upsert.ts'

let backend: Backend

beforeAll(async () => {
  // One settling read means that the first status read still says PROCESSING and the second
  // COMPLETE. A page size of 1 spreads longer lists over several pages.
  backend = await startBackend({ settleAfterReads: 1, pageSize: 1 })
  // Replaces the default certificate authorities of the process, so that TLS clients accept the
  // backend's own certificate. It must follow the start, which supplies the certificate, and
  // precede the first request.
  setDefaultCACertificates([backend.certificate])
})
afterAll(() => backend.close())

/**
 * A function, because `backend` is assigned in `beforeAll`; reading it while the module loads
 * would find undefined.
 */
const constant = () => ({ ENDPOINT_HOST: backend.endpoint })
const createSession = () => createAccountSession({ constant: constant(), region: 'region-1' })

/**
 * `release` closes over the same manager that created the context, so a test can end the context
 * while still holding the client.
 */
async function deployClient() {
  const session = createSession()
  await session.signIn(ACCOUNT.email, ACCOUNT.password)
  const contexts = createContextManager(constant())
  const context = contexts.create(await session.getProjectToken('harbour'), 'region-1', 'harbour')
  return { client: contexts.createDeployClient(context), release: () => contexts.release(context) }
}

test('a signed-in account reaches its projects until it signs out', async () => {
  const session = createSession()
  // No token is held yet, so the session refuses by itself before a request is made. After
  // `logout` the same check applies again.
  await expect(session.getProjectToken('harbour')).rejects.toMatchObject({ code: 'AUTH_EXPIRED' })
  await session.signIn(ACCOUNT.email, ACCOUNT.password)
  expect(await session.getProject('harbour')).toEqual({
    projectId: 'project-1',
    name: 'harbour',
    regions: ['region-1'],
  })
  await expect(session.getProject('elsewhere')).rejects.toMatchObject({ code: 'NOT_FOUND' })
  await session.logout()
  await expect(session.getProject('harbour')).rejects.toMatchObject({ code: 'AUTH_EXPIRED' })
})

test.each([
  ['a wrong password', ACCOUNT.email, 'wrong "key"', undefined, 'AUTH_FAILED'],
  ['no one-time code', GUARDED_ACCOUNT.email, GUARDED_ACCOUNT.password, undefined, 'OTP_REQUIRED'],
  ['too many attempts', 'rate-limited@example.com', ACCOUNT.password, undefined, 'RATE_LIMITED'],
])('a sign-in with %s is refused without repeating the password', async (_, email, password, otp, code) => {
  // The rejection becomes a value that two checks can inspect. Should the sign-in succeed, the
  // value is undefined and the match on `code` fails.
  const refusal = await createSession()
    .signIn(email, password, otp)
    .catch((error: unknown) => error)
  expect(refusal).toMatchObject({ code })
  // `JSON.stringify` would escape the quotes in the password, so the search is for the part in
  // front of them, which reads the same either way.
  expect(JSON.stringify(refusal)).not.toContain('wrong')
})

test('a one-time code opens an account that asks for it', async () => {
  const session = createSession()
  await session.signIn(GUARDED_ACCOUNT.email, GUARDED_ACCOUNT.password, GUARDED_ACCOUNT.otp)
  expect(await session.getProjectToken('harbour')).not.toBe('')
})

test('a stack is created, settles, publishes outputs, is updated and deleted', async () => {
  const { client } = await deployClient()
  // 14 characters repeated 1000 times give 14,000; the later comparison shows that the text
  // arrives whole.
  const template = 'Resources: {}\n'.repeat(1000)
  const status = () => readStackStatus(client, 'boats')
  expect(await upsertStack(client, 'boats', template)).toMatchObject({ data: { action: 'created' } })
  // The elements are awaited from left to right, so the order of the two reads is fixed. Running
  // them in parallel would make the result depend on timing.
  expect([await status(), await status()]).toEqual([
    { success: true, data: 'CREATE_PROCESSING' },
    { success: true, data: 'CREATE_COMPLETE' },
  ])
  expect((await client.getStack({ stackName: 'boats' })).item?.template).toBe(template)
  expect(await readStackOutputs(client, 'boats')).toHaveLength(2)
  expect(await upsertStack(client, 'boats', template)).toMatchObject({ data: { action: 'updated' } })
  await client.deleteStack({ stackName: 'boats' })
  expect([await status(), await status()]).toMatchObject([{ data: 'DELETE_PROCESSING' }, { data: 'DELETE_COMPLETE' }])
  // A name that never existed is an error, unlike the deleted stack above, whose status can still
  // be read.
  expect(await readStackStatus(client, 'unknown')).toMatchObject({ error: { code: 'NOT_FOUND' } })
})

test('the events of a failed stack say what failed', async () => {
  const { client } = await deployClient()
  await upsertStack(client, 'rolls-back', 'Resources: {}')
  // `truncated` is false because the events stay within the limit of 5.
  const { events, truncated } = await collectStackEvents(client, 'rolls-back', 5)
  expect(truncated).toBe(false)
  expect(events).toContainEqual({
    type: 'CREATE_FAILED',
    resourceName: 'Namespace',
    message: 'The namespace already exists',
  })
})

// The stack name selects the backend's behaviour. A redirect has no case in `codeOfStatus` and
// ends as UNKNOWN, while the three unusable bodies share one code.
test.each([
  ['redirected', 'UNKNOWN'],
  ['oversized', 'ANSWER_UNREADABLE'],
  ['gzip-bomb', 'ANSWER_UNREADABLE'],
  ['cut-off', 'ANSWER_UNREADABLE'],
  ['unavailable', 'SERVICE_UNAVAILABLE'],
])('a backend whose answer is %s gives %s', async (stackName, code) => {
  const { client } = await deployClient()
  expect(await readStackStatus(client, stackName)).toMatchObject({ error: { code } })
})

test('a released context sends nothing more', async () => {
  const { client, release } = await deployClient()
  await release()
  // Counted after the release, so that requests made up to then do not matter. An equal count at
  // the end proves that the call failed without reaching the backend.
  const sent = backend.requests.length
  const failure = await client.describeStacks({}).catch((error: unknown) => classifyBackendFailure(error, 'deploy'))
  expect(failure).toMatchObject({ code: 'PROJECT_TOKEN_EXPIRED' })
  expect(backend.requests).toHaveLength(sent)
})
