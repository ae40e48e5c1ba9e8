/*
 * Checks what the clients hand to `request`, without any network: URL, headers, and query or body.
 * The helpers make a real client and replace only that one method, so the code that builds
 * requests runs in full. Shared state is the static endpoint, which is reset after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DeployRestClient } from './deploy-rest-client.ts'
import { ProjectRestClient } from './project-rest-client.ts'
import type { ServiceSession } from './service-client.ts'

/**
 * The limits have no effect in these tests, as the replaced `request` is what would apply them.
 */
const session: ServiceSession = {
  constant: { ENDPOINT_HOST: 'https://{service}.{region}.example.com' },
  region: 'region-1',
  transport: { acceptGzipResponse: true, compressRequest: true },
  limits: { timeoutMs: 1000 },
  maxAnswerBytes: 1000,
  createAuthorizedHeaders: () => ({ Authorization: 'Bearer t' }),
}

/**
 * `changes` override single members of the session, such as the region.
 */
function deployClient(changes: Partial<ServiceSession> = {}) {
  const client = new DeployRestClient({ ...session, ...changes })
  // The spy works although the operations were built before it, because they look up
  // `this.request` at each call. The empty object is what the result classes get to parse.
  return { client, request: vi.spyOn(client, 'request').mockResolvedValue({}) }
}

function projectClient() {
  const client = new ProjectRestClient(session)
  return { client, request: vi.spyOn(client, 'request').mockResolvedValue({}) }
}

const headers = { Authorization: 'Bearer t' }
const deployHost = 'https://deploy.region-1.example.com'

// The field is static, so a value left behind would change the URLs of later tests.
afterEach(() => {
  DeployRestClient.ENDPOINT_HOST = undefined
})

test('a query holds the text "null" for absent fields and leaves out an absent context stack', async () => {
  const { client, request } = deployClient()
  // A limit given as undefined and a prefix not given at all end alike, as the text "null".
  await client.describeStacks({ pageToken: 't2', limit: undefined })
  const query = { namePrefix: 'null', pageToken: 't2', limit: 'null' }
  expect(request).toHaveBeenLastCalledWith({ method: 'GET', url: `${deployHost}/stack`, headers, params: query })
  // The slash becomes %2F, so the name stays one segment of the path.
  await client.getStack({ stackName: 'My/Stack $&', contextStack: 'c', requestId: '' })
  expect(request).toHaveBeenLastCalledWith({
    method: 'GET',
    url: `${deployHost}/stack/My%2FStack%20%24%26`,
    headers,
    params: { contextStack: 'c' },
  })
})

test('a body holds every field of its operation', async () => {
  const { client, request } = deployClient()
  // The request ID moves to a header; the fields not given stay in the body as null.
  await client.createStack({ name: 'harbour', template: 'T', requestId: 'r1' })
  expect(request).toHaveBeenLastCalledWith({
    method: 'POST',
    url: `${deployHost}/stack`,
    headers: { ...headers, 'X-KVX-REQUEST-ID': 'r1' },
    body: { contextStack: null, name: 'harbour', description: null, mode: null, template: 'T', uploadToken: null },
  })
})

test('changes of player data carry their own headers', async () => {
  const { client, request } = projectClient()
  // No `timeOffsetToken` is given, so its header is missing altogether and not sent as null.
  await client.dumpUserData({ userId: 'u1', duplicationAvoider: 'd1' })
  expect(request).toHaveBeenLastCalledWith({
    method: 'POST',
    url: 'https://project.region-1.example.com/account/me/project/dump/u1',
    headers: { ...headers, 'X-KVX-DUPLICATION-AVOIDER': 'd1' },
    body: { contextStack: null },
  })
})

test('an absent name travels as "null", and one that would leave its place in the path is refused', async () => {
  const { client, request } = deployClient()
  await client.getStackStatus({ stackName: '' })
  expect(request.mock.calls[0]?.[0].url).toBe(`${deployHost}/stack/null/status`)
  // Encoding leaves dots as they are, so ".." would survive it and shorten the path when the URL
  // is resolved.
  await expect(client.deleteStack({ stackName: '..' })).rejects.toMatchObject({ code: 'REQUEST_REJECTED' })
  // The one call is that of `getStackStatus`.
  expect(request).toHaveBeenCalledOnce()
})

test('a region that could name another host is refused before a token is sent', async () => {
  // Put into the endpoint, this region would make "deploy.evil.example" the host and push the rest
  // into the path. The check runs while the URL is built, before the headers are created.
  const { client, request } = deployClient({ region: 'evil.example/' })
  await expect(client.describeStacks({})).rejects.toThrow('is no region')
  expect(request).not.toHaveBeenCalled()
})

test('the endpoint of a client class replaces the one in the settings', async () => {
  // Has no {region}, yet the session's region must still be valid, as it is checked whether or not
  // the placeholder occurs.
  DeployRestClient.ENDPOINT_HOST = 'https://other.example/{service}'
  const deploy = deployClient()
  await deploy.client.getServiceVersion({})
  expect(deploy.request.mock.calls[0]?.[0].url).toBe('https://other.example/deploy/system/version')
  // The project class has a static field of its own and so keeps to the settings.
  const project = projectClient()
  await project.client.getServiceVersion({})
  expect(project.request.mock.calls[0]?.[0].url).toBe('https://project.region-1.example.com/system/version')
})
