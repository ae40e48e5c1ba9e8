import { expect, test, vi } from 'vitest'
import { type FetchFn, fetchWithRedirectGuard, type GuardedFetchRequest, isAbortCaused } from './guarded-fetch.ts'

const PUBLIC = '8.8.8.8'

/**
 * The changes are spread last, so a test can replace any default, the resolver included.
 */
function guardedFetch(fetchFn: FetchFn, changes: Partial<GuardedFetchRequest> = {}) {
  return fetchWithRedirectGuard({
    rawUrl: 'https://a.test/0',
    allowedHosts: ['a.test', 'b.test'],
    maxBytes: 10,
    requestHeaders: { accept: 'text/plain' },
    requestTimeoutMs: 5000,
    signal: new AbortController().signal,
    // Every name leads to a public address unless a test says otherwise, so the address check
    // passes by default.
    resolveHostname: async () => [PUBLIC],
    fetchFn,
    ...changes,
  })
}

/**
 * Without a location the header is left out altogether, which is the case of a redirect that names
 * no target.
 */
const redirect = (location?: string) => new Response(null, { status: 302, headers: location ? { location } : {} })

/** Redirects /0 to /1 and so on, and answers the last. */
const redirectingTimes =
  (count: number): FetchFn =>
  async ({ pathname }) => {
    // With a count of 2, /0 leads to /1, /1 leads to /2, and /2 answers "done".
    const number = Number(pathname.slice(1))
    return number < count ? redirect(`/${number + 1}`) : new Response('done')
  }

test.each([
  ['a public and a private one', [PUBLIC, '10.0.0.1']],
  ['a private one inside an IPv6 one', ['::ffff:192.168.0.1']],
  ['none', []],
])('nothing is requested from a host whose addresses are %s', async (_, addresses) => {
  const fetchFn = vi.fn<FetchFn>()
  const refusal = { kind: 'untrustedDestination', message: 'Registry hostname resolved to a non-public address' }
  await expect(guardedFetch(fetchFn, { resolveHostname: async () => addresses })).rejects.toMatchObject(refusal)
  // The refusal alone would not show when it came; this shows that the addresses are checked
  // before the request.
  expect(fetchFn).not.toHaveBeenCalled()
})

test('a redirect from a public host to an allowed name that leads to this machine is not followed', async () => {
  const fetchFn = vi.fn<FetchFn>(async () => redirect('https://b.test/'))
  // Both names are allowed, so only the address of the second can cause the refusal.
  const resolveHostname = async (name: string) => [name === 'a.test' ? PUBLIC : '127.0.0.1']
  await expect(guardedFetch(fetchFn, { resolveHostname })).rejects.toMatchObject({ kind: 'untrustedDestination' })
  // The one call is that to the first host; the target of the redirect was refused before it was
  // requested.
  expect(fetchFn).toHaveBeenCalledTimes(1)
})

test.each([
  ['back to the first address', '/0', 'badRedirect', 'Registry redirect cycle detected'],
  ['without a target', undefined, 'badRedirect', 'Registry redirect is missing Location'],
  [
    'to another host',
    'https://c.test/x',
    'untrustedDestination',
    'Registry destination is not allowed: https://c.test',
  ],
  [
    'without encryption',
    'http://a.test/',
    'untrustedDestination',
    'Registry destination is not allowed: http://a.test',
  ],
])('a redirect %s is refused', async (_, location, kind, message) => {
  // The fake gives the same redirect whatever is asked. "/0" is thus the address already
  // requested, and the cycle shows at the second step.
  await expect(guardedFetch(async () => redirect(location))).rejects.toMatchObject({ kind, message })
})

test('five redirects are followed and a sixth is not', async () => {
  // Five redirects make six requests, /0 to /5. In the line after this, /5 redirects once more and
  // goes over the limit.
  expect(new TextDecoder().decode((await guardedFetch(redirectingTimes(5))).body)).toBe('done')
  await expect(guardedFetch(redirectingTimes(6))).rejects.toMatchObject({ kind: 'badRedirect' })
})

test('an answer is given whatever its status', async () => {
  const { response } = await guardedFetch(async () => new Response('no', { status: 404 }))
  expect(response).toMatchObject({ status: 404, ok: false })
})

test('the deadline covers the resolving of names, and its failures are told from others', async () => {
  // A promise that does not settle, so only the deadline or the caller can end the wait.
  const never = () => new Promise<never>(() => {})
  const failureOf = (fetched: Promise<unknown>) =>
    fetched.then(
      () => undefined,
      (error: unknown) => error,
    )
  // The resolver hangs, so the fetch is not reached and the 20 milliseconds must run out during
  // the lookup.
  const late = await failureOf(guardedFetch(never, { resolveHostname: never, requestTimeoutMs: 20 }))
  // The signal is aborted before the start, and with a plain string as its reason, which has to
  // become an Error before it can be marked.
  const called = await failureOf(guardedFetch(never, { signal: AbortSignal.abort('called off') }))
  const broken = await failureOf(guardedFetch(() => Promise.reject('broken')))
  expect([late, called, broken].map(isAbortCaused)).toEqual([true, true, false])
  // A rejection that is no Error arrives wrapped in one, with its text as the message.
  expect(broken).toEqual(new Error('broken'))
})
