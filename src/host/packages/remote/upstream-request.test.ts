import { expect, test } from 'vitest'
import { type FetchFn, fetchWithRedirectGuard } from './guarded-fetch.ts'
import { readJson, requestUpstream, retryAfterToIso, upstreamGet } from './upstream-request.ts'

const NOW = Date.parse('2026-11-20T10:00:00Z')

test.each([
  ['seconds', { 'retry-after': ' 120 ' }, '2026-11-20T10:02:00.000Z'],
  ['a date', { 'retry-after': 'Fri, 20 Nov 2026 11:00:00 GMT' }, '2026-11-20T11:00:00.000Z'],
  [
    'neither, beside a reset time',
    { 'retry-after': 'later', 'x-ratelimit-reset': '1795172400' },
    '2026-11-20T11:00:00.000Z',
  ],
  ['more seconds than time has', { 'retry-after': '9'.repeat(20) }, undefined],
  ['nothing', {}, undefined],
])('a source that says to wait for %s', (_, headers, expected) => {
  expect(retryAfterToIso(new Headers(headers), NOW)).toBe(expected)
})

function ask(fetchFn: FetchFn, { signal = new AbortController().signal, timeoutMs = 5000 } = {}) {
  const request = upstreamGet({ url: new URL('https://a.test/x'), accept: '*/*', maxBytes: 100, timeoutMs, signal })
  const transport = (guarded: typeof request) =>
    fetchWithRedirectGuard({ ...guarded, resolveHostname: async () => ['8.8.8.8'], fetchFn })
  return requestUpstream(transport, {
    label: 'Test request',
    subject: { registry: 'npm', name: 'items' },
    request,
    read: readJson,
  })
}

const answer =
  (status: number, headers = {}, body = '{}'): FetchFn =>
  async () =>
    new Response(body, { status, headers })

const untilAborted: FetchFn = (_, { signal }) =>
  new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

const reset = { 'x-ratelimit-reset': '1795172400' }
const limited = { kind: 'rateLimited', resetAt: '2026-11-20T11:00:00.000Z' }

test.each<[string, FetchFn, object]>([
  ['too many requests', answer(429, reset), limited],
  ['"forbidden" once all requests are used up', answer(403, { ...reset, 'x-ratelimit-remaining': '0' }), limited],
  ['"forbidden" otherwise', answer(403, reset), { kind: 'httpStatus', status: 403 }],
  ['"not found"', answer(404), { kind: 'packageNotFound', registry: 'npm', name: 'items' }],
  ['text that is no JSON', answer(200, {}, '<html>'), { kind: 'upstreamInvalid' }],
  ['more than is taken', answer(200, {}, 'x'.repeat(101)), { kind: 'upstreamInvalid' }],
  ['a redirect to nowhere', answer(302), { kind: 'upstreamInvalid' }],
  ['a broken connection', () => Promise.reject(new Error('reset')), { kind: 'unreachable' }],
])('an answer of %s has its reason', async (_, fetchFn, reason) => {
  expect(await ask(fetchFn)).toMatchObject({ kind: 'failure', error: { reason } })
})

test('a request that its caller ends is told from one that took too long', async () => {
  const controller = new AbortController()
  setTimeout(() => controller.abort(), 10)
  const cancelled = await ask(untilAborted, { signal: controller.signal })
  expect(cancelled).toMatchObject({ error: { reason: { kind: 'cancelled' } } })
  expect(await ask(untilAborted, { timeoutMs: 10 })).toMatchObject({ error: { reason: { kind: 'timedOut' } } })
})
