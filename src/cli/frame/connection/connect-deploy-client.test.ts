/*
 * Checks that connecting cleans up after itself at whichever step it fails, and that a refused
 * sign-in names the right remedy. Fake factories write each step to a list and throw where a test
 * asks for it, so the tests can compare the exact order of calls. The contexts and clients come
 * from the real context manager, wrapped by the same recorder.
 */
import { expect, test, vi } from 'vitest'
import type { BackendFailureCode } from '#core/contract/backend.ts'
import { backendFailure } from '#host/backend/backend-failure.ts'
import { createContextManager } from '#host/backend/deploy-context.ts'
import { type ConnectionFactories, connectDeployClient } from './connect-deploy-client.ts'
import type { CredentialSource } from './credential-remedies.ts'

const filePath = '/home/ann/credentials.json'
/**
 * Has no `credentialStep`, so the tests that need a remedy for the sign-in add their own.
 */
const request = { credentials: { email: 'a', password: 'b' }, projectName: 'harbour', region: 'region-1' }

/** A backend whose named steps throw; `steps` tells in which order they ran. */
function createFactories(troubles: Readonly<Record<string, unknown>>, regions?: readonly string[]) {
  const steps: string[] = []
  // The name is recorded before the throw, so a step that fails still shows up in the list.
  const step = <T>(name: string, value: T): T => {
    steps.push(name)
    if (name in troubles) throw troubles[name]
    return value
  }
  const contexts = createContextManager({ ENDPOINT_HOST: 'https://{service}.{region}.example' })
  const factories: ConnectionFactories = {
    createAccountSession: () => ({
      signIn: async () => step('signIn', undefined),
      // The closing test leaves `regions` undefined and expects a connection, so a project without
      // a list of regions must not be refused.
      getProject: async () => step('getProject', { projectId: 'project-1', regions }),
      getProjectToken: async () => step('getProjectToken', 'token'),
      logout: async () => step('logout', undefined),
    }),
    createContextManager: () => ({
      create: contexts.create,
      // The argument is evaluated first: the real client is made before the step is recorded or
      // throws. The same holds for the release below.
      createDeployClient: (context) => step('createDeployClient', contexts.createDeployClient(context)),
      release: async (context) => step('release', contexts.release(context)),
    }),
  }
  return { steps, factories }
}

// Each row holds a title, the steps that throw, the project's regions, the steps expected and a
// part of the error. The request always asks for region-1, so a project with only region-2 is
// refused before a token is fetched.
test.each<[string, Readonly<Record<string, unknown>>, readonly string[], readonly string[], object]>([
  ['a refused sign-in', { signIn: backendFailure('AUTH_FAILED') }, ['region-1'], ['signIn'], { code: 'AUTH_FAILED' }],
  [
    'a region that the project does not use',
    {},
    ['region-2'],
    ['signIn', 'getProject', 'logout'],
    { code: 'CLI_REGION_NOT_IN_PROJECT', kind: 'usage' },
  ],
  [
    'a refused project token, also when signing out fails',
    { getProjectToken: backendFailure('PERMISSION_DENIED'), logout: new Error('late') },
    ['region-1'],
    ['signIn', 'getProject', 'getProjectToken', 'logout'],
    { code: 'PERMISSION_DENIED', kind: 'operation' },
  ],
  [
    'a client that cannot be made, also when the release fails',
    { createDeployClient: new Error('no client'), release: new Error('late') },
    ['region-1'],
    ['signIn', 'getProject', 'getProjectToken', 'createDeployClient', 'release', 'logout'],
    { message: 'The KVX project token could not be obtained: no client' },
  ],
])('%s leaves nothing open', async (_, troubles, regions, expectedSteps, error) => {
  // Failures while cleaning up are logged and not returned, and two of the rows cause them on
  // purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { steps, factories } = createFactories(troubles, regions)
  expect(await connectDeployClient(request, factories)).toMatchObject({ kind: 'failure', error })
  // Compares the whole list, so an extra step fails as well: a refused sign-in must not be
  // followed by `logout`.
  expect(steps).toEqual(expectedSteps)
})

test('closing signs out even when the release fails', async () => {
  const { steps, factories } = createFactories({ release: new Error('release') })
  const connected = await connectDeployClient(request, factories)
  // `expect.unreachable` throws, which also narrows the type so that `value` can be read below.
  if (connected.kind === 'failure') expect.unreachable(connected.error.message)
  await expect(connected.value.close()).rejects.toThrow('release')
  // The rejection alone would not show that signing out still followed the failed release.
  expect(steps.slice(-2)).toEqual(['release', 'logout'])
})

// Each row holds the source of the credentials, the one-time code that was sent, the backend's
// code and the remedy expected. NOT_FOUND during a sign-in must point to the address and not to
// the project.
test.each<[CredentialSource, string | undefined, BackendFailureCode, string]>([
  [
    { kind: 'file', filePath },
    '1',
    'OTP_REQUIRED',
    `Put the account's current one-time code in ${filePath} as "otp", in place of the one that was given, then run the command again.`,
  ],
  [
    { kind: 'environment' },
    undefined,
    'OTP_REQUIRED',
    "Set KVX_OTP to the account's current one-time code, then run the command again.",
  ],
  [
    { kind: 'saved', filePath },
    undefined,
    'OTP_REQUIRED',
    `The account asks for a one-time code at each sign-in, which the sign-in saved in ${filePath} cannot give. Ask the user to run this command in their own terminal, outside any agent, where it asks for the code.`,
  ],
  [
    { kind: 'prompt' },
    undefined,
    'OTP_REQUIRED',
    'Run the command again and enter the account\'s current one-time code at the "KVX one-time code" prompt.',
  ],
  [{ kind: 'environment' }, undefined, 'AUTH_FAILED', 'Check KVX_EMAIL and KVX_PASSWORD, then run the command again.'],
  [{ kind: 'environment' }, undefined, 'NOT_FOUND', 'Check KVX_ENDPOINT, the region and the network.'],
])('a sign-in from %o with the code %s that ends in %s says what to do', async (credentialStep, otp, code, remedy) => {
  const { factories } = createFactories({ signIn: backendFailure(code) })
  // An undefined `otp` counts as no code given. Only the first row sends one, hence its "in place
  // of the one that was given".
  const credentials = { ...request.credentials, otp }
  const refused = await connectDeployClient({ ...request, credentials, credentialStep }, factories)
  // The remedy is only a part of the message, which opens with what failed.
  expect(refused).toMatchObject({ kind: 'failure', error: { code, message: expect.stringContaining(remedy) } })
})
