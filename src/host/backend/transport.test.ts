/*
 * Sends real HTTPS requests to a local backend and checks what arrives there and what the caller
 * gets back. Each test scripts an answer; send starts the server, makes its certificate the
 * accepted one and passes on to sendTo, which fills in the defaults. Failures are compared as
 * whole objects, so an extra member such as a leaked cause would show.
 */
import { setDefaultCACertificates } from 'node:tls'
import { afterEach, expect, test } from 'vitest'
import { type Answer, errorAnswer, gzipBomb, jsonAnswer, longText } from '#test-backend/answers.ts'
import { type Backend, type BackendOptions, startBackend } from '#test-backend/backend-server.ts'
import { type BackendRequest, sendBackendRequest, type TransportOptions } from './transport.ts'
import type { AnswerFault } from './transport-failure.ts'

/**
 * Holds the latest server only. A test that calls send more than once has to close the earlier
 * server itself, because the next call overwrites this variable and afterEach closes just the last
 * one.
 */
let backend: Backend | undefined

afterEach(() => backend?.close())

async function send(
  answer: NonNullable<BackendOptions['answer']>,
  request: Partial<BackendRequest> = {},
  options: Partial<TransportOptions> = {},
  timeoutMs = 10_000,
): Promise<unknown> {
  backend = await startBackend({ answer })
  // This list applies to the whole process, so it is replaced for every new server. The request
  // names no authority of its own and relies on it.
  setDefaultCACertificates([backend.certificate])
  return sendTo(backend, request, options, timeoutMs)
}

function sendTo(
  { endpoint }: Backend,
  request: Partial<BackendRequest> = {},
  options: Partial<TransportOptions> = {},
  timeoutMs = 10_000,
): Promise<unknown> {
  const url = endpoint.replace('{service}', 'deploy').replace('{region}', 'region-1')
  return sendBackendRequest(
    { acceptGzipResponse: true, compressRequest: true, ...options },
    { method: 'GET', url: `${url}/thing`, headers: {}, maxAnswerBytes: 1000, ...request },
    { timeoutMs },
  )
}

const network = { origin: 'kvx-http', kind: 'network', details: [] }
const unreadable = (fault: AnswerFault) => ({ origin: 'kvx-http', kind: 'unreadable', fault, details: [] })

test('a query travels with GET and DELETE, a body with POST and PUT', async () => {
  // Every request is given both parts, so the method alone decides which one travels. The null
  // parameter is skipped when the query is built.
  const content = { params: { a: 'b c', left: null }, body: { big: 'text' } }
  for (const method of ['GET', 'DELETE'] as const) {
    await send(() => jsonAnswer({}), { method, ...content })
    expect(backend?.requests[0]).toMatchObject({ query: { a: 'b c' }, body: undefined })
    await backend?.close()
  }
  for (const method of ['POST', 'PUT'] as const) {
    await send(() => jsonAnswer({}), { method, ...content })
    expect(backend?.requests[0]).toMatchObject({ query: {}, body: { big: 'text' } })
    expect(backend?.requests[0]?.headers['content-encoding']).toBe('gzip')
    await backend?.close()
  }
})

test('a body goes out as plain JSON when it is not to be compressed, and no body without headers of one', async () => {
  await send(() => jsonAnswer({}), { method: 'POST', body: { a: 1 } }, { compressRequest: false })
  expect(backend?.requests[0]?.body).toEqual({ a: 1 })
  expect(backend?.requests[0]?.headers).not.toHaveProperty('content-encoding')
  await backend?.close()
  await send(() => jsonAnswer({}), { method: 'POST' })
  expect(backend?.requests[0]?.headers).not.toHaveProperty('content-type')
})

test('a redirect is a failure with its status, and its target is never requested', async () => {
  // Node's https client does not follow redirects, and 302 lies outside 200 to 299, so it takes
  // the same path as any error answer.
  const redirect = { kind: 'answer', status: 302, headers: { Location: '/elsewhere' }, chunks: [] } as const
  await expect(send(() => redirect)).rejects.toEqual({
    origin: 'kvx-http',
    kind: 'response',
    statusCode: 302,
    details: [],
  })
  expect(backend?.requests).toHaveLength(1)
})

test('an error answer gives its status, its retry time and its problems, without the secrets of the request', async () => {
  const answer = () =>
    errorAnswer(429, [{ component: 'gateway', message: 'Too often: tok-1' }], { 'Retry-After': '30' })
  // The secret is never named to the transport: it is collected from the request's own headers
  // once the request has failed.
  await expect(send(answer, { headers: { Authorization: 'Bearer tok-1' } })).rejects.toEqual({
    origin: 'kvx-http',
    kind: 'response',
    statusCode: 429,
    details: [{ component: 'gateway', message: 'Too often: (hidden)' }],
    retryAfterSeconds: 30,
  })
})

test('an empty answer to a successful request has no value, also when it is marked as gzip', async () => {
  // No chunk at all is a truncated gzip stream. The flush setting of the gunzip step lets it end
  // quietly, and the empty text then decodes to undefined.
  const empty = { kind: 'answer', status: 200, headers: { 'Content-Encoding': 'gzip' }, chunks: [] } as const
  await expect(send(() => empty)).resolves.toBeUndefined()
})

test('an answer may be as large as the cap and not a byte larger', async () => {
  // The cap of 1000 set in sendTo counts bytes of the answer, while the length of 998 is that of
  // the decoded text, without the two quotes of a JSON string.
  const answerOf = (bytes: number) => () => ({ kind: 'answer', status: 200, chunks: longText(bytes) }) as const
  await expect(send(answerOf(1000))).resolves.toHaveLength(998)
  await backend?.close()
  await expect(send(answerOf(1001))).rejects.toEqual(unreadable('tooLarge'))
})

test('a small gzip answer is abandoned as soon as it unfolds beyond the cap', async () => {
  // The resident size also covers buffers outside the JavaScript heap, where zlib works. The
  // compressed bytes stay below the cap, so it is the second limit, behind the gunzip step, that
  // stops this answer.
  const before = process.memoryUsage().rss
  const bomb = { kind: 'answer', status: 200, headers: { 'Content-Encoding': 'gzip' }, chunks: gzipBomb(1024) } as const
  await expect(send(() => bomb, { maxAnswerBytes: 4 * 1024 * 1024 })).rejects.toEqual(unreadable('tooLarge'))
  expect(process.memoryUsage().rss - before).toBeLessThan(200 * 1024 * 1024)
})

test.each<[string, Answer, object]>([
  ['a connection that ends without an answer', { kind: 'hangUp' }, network],
  ['a connection cut in the middle of an answer', { kind: 'cutOff' }, unreadable('cutOff')],
  ['a page that is not JSON', { kind: 'answer', status: 200, chunks: [Buffer.from('<html>')] }, unreadable('notJson')],
])('%s is told as such', async (_, answer, failure) => {
  await expect(send(() => answer)).rejects.toEqual(failure)
})

test('a certificate that nobody vouches for is refused', async () => {
  // Calls sendTo directly, because send would install the server's certificate. The handshake
  // fails before any request is written, hence the empty list.
  backend = await startBackend()
  setDefaultCACertificates([])
  await expect(sendTo(backend)).rejects.toEqual({ ...network, isUntrusted: true })
  expect(backend.requests).toEqual([])
})

test('the time-out covers the reading of the answer and wins over every other cause', async () => {
  // Delivers the start of an answer and then stalls, so the response has begun when the timer
  // fires. Aborting breaks off the reading, and the aborted signal makes this a time-out instead
  // of an answer that was cut off.
  async function* neverEnding() {
    yield Buffer.from('{')
    await new Promise(() => {})
  }
  const timeout = { origin: 'kvx-http', kind: 'timeout', details: [] }
  const stalled = { kind: 'answer', status: 200, chunks: neverEnding() } as const
  await expect(send(() => stalled, {}, {}, 100)).rejects.toEqual(timeout)
  await backend?.close()
  // Here the timer fires while the request still waits for a response, the other place where
  // aborting has to work.
  await expect(send(() => ({ kind: 'silence' }), {}, {}, 100)).rejects.toEqual(timeout)
})
