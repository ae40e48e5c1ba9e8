/*
 * Fetches an address over HTTPS and follows redirects itself, so that each step can be checked
 * before it is requested. For every step the URL must name an allowed host, the host is resolved,
 * and all its addresses must be public; only then is one of them connected to. A single deadline,
 * made of the caller's signal and a timer, covers all steps. Errors thrown after it has fired are
 * remembered, so callers can later ask whether an abort was the cause.
 */
import { lookup } from 'node:dns/promises'
import {
  type BufferedAnswer,
  ConnectionFailure,
  type PinnedRequest,
  readBodyWithLimit,
  requestPinnedAddress,
  type StreamedAnswer,
} from './pinned-request.ts'
import { isPublicAddress } from './public-address.ts'

/** All addresses of a host. */
export type ResolveHostname = (hostname: string) => Promise<readonly string[]>

/** Takes the place of the connection to a checked address. */
export type FetchFn = (
  url: URL,
  init: {
    readonly headers: Readonly<Record<string, string>>
    readonly signal: AbortSignal
    /**
     * Redirects have to come back as answers; if they were followed inside the call, their targets
     * would escape the checks made here.
     */
    readonly redirect: 'manual'
  },
) => Promise<StreamedAnswer>

export type GuardedFetchRequest = {
  readonly rawUrl: string
  /** The first address and every redirect must name one of them. */
  readonly allowedHosts: readonly string[]
  /**
   * Counted for each answer separately and not summed over the redirects.
   */
  readonly maxBytes: number
  readonly requestHeaders: Readonly<Record<string, string>>
  /** For the whole exchange, names resolved and redirects included. */
  readonly requestTimeoutMs: number
  readonly signal: AbortSignal
  /**
   * Without one, the system's lookup is used.
   */
  readonly resolveHostname?: ResolveHostname
  readonly fetchFn?: FetchFn
}

/** A redirect or a destination that is not followed. */
export class RemoteFetchRefusal extends Error {
  readonly kind: 'badRedirect' | 'untrustedDestination'

  constructor(kind: RemoteFetchRefusal['kind'], message: string) {
    super(message)
    this.kind = kind
  }
}

const MAX_REDIRECTS = 5
const REDIRECT_STATUSES: ReadonlySet<number> = new Set([301, 302, 303, 307, 308])

/**
 * Marks errors from outside, so their type and message stay as they were. Being weak, the set does
 * not keep an error in memory.
 */
const abortCaused = new WeakSet<Error>()

/** Whether the caller or the deadline ended the fetch that threw this. */
export const isAbortCaused = (error: unknown): boolean => error instanceof Error && abortCaused.has(error)

/** Gives whatever answer comes; its status is for the caller to judge. */
export async function fetchWithRedirectGuard(request: GuardedFetchRequest): Promise<BufferedAnswer> {
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(), request.requestTimeoutMs)
  // Aborts as soon as either signal does, so the code below has only one to watch.
  const deadline = AbortSignal.any([request.signal, timeout.signal])
  try {
    return await followRedirects(request, deadline)
  } catch (thrown) {
    // A signal can be aborted with any value as its reason, and a WeakSet of errors can hold no
    // string, so other values are wrapped first.
    const failure = thrown instanceof Error ? thrown : new Error(String(thrown))
    // What counts is whether the deadline has passed when the error arrives here, not what the
    // error says.
    if (deadline.aborted) abortCaused.add(failure)
    throw failure
  } finally {
    // Without this the timer would go on after a quick answer and could keep the process alive
    // until it ran out.
    clearTimeout(timer)
  }
}

async function followRedirects(request: GuardedFetchRequest, deadline: AbortSignal): Promise<BufferedAnswer> {
  const { rawUrl, allowedHosts } = request
  const requested = new Set<string>()
  let url = allowedUrl(allowedHosts, rawUrl)
  for (let redirects = 0; ; redirects += 1) {
    // Compares whole addresses, so the same path with another query is a new step and not a cycle.
    if (requested.has(url.href)) throw new RemoteFetchRefusal('badRedirect', 'Registry redirect cycle detected')
    requested.add(url.href)
    const answer = await requestOnce(request, url, deadline)
    const { status, headers } = answer.response
    if (!REDIRECT_STATUSES.has(status)) return answer
    // At the sixth redirect the counter is 5, so five are followed and this one is refused, even
    // if its target would be allowed.
    if (redirects === MAX_REDIRECTS) {
      throw new RemoteFetchRefusal('badRedirect', `Registry redirected more than ${MAX_REDIRECTS} times`)
    }
    const location = headers.get('location')
    if (location === null) throw new RemoteFetchRefusal('badRedirect', 'Registry redirect is missing Location')
    url = allowedUrl(allowedHosts, location, url)
  }
}

function allowedUrl(allowedHosts: readonly string[], text: string, base?: URL): URL {
  const url = URL.parse(text, base)
  if (url?.protocol === 'https:' && allowedHosts.includes(url.hostname)) return url
  // Names only the origin, which keeps the path and query out of the message. A text that is no
  // URL has no origin and is shown as it is.
  throw new RemoteFetchRefusal('untrustedDestination', `Registry destination is not allowed: ${url?.origin ?? text}`)
}

async function requestOnce(request: GuardedFetchRequest, url: URL, signal: AbortSignal): Promise<BufferedAnswer> {
  const { resolveHostname = resolveBySystem, fetchFn, requestHeaders: headers, maxBytes } = request
  // Done anew for every step, since a redirect may lead to another host.
  const addresses = await unlessAborted(signal, resolveHostname(url.hostname))
  // The length needs its own test, because every() is true for an empty list. One address that is
  // not public is enough to refuse the host, even if others are public.
  if (addresses.length === 0 || !addresses.every(isPublicAddress)) {
    throw new RemoteFetchRefusal('untrustedDestination', 'Registry hostname resolved to a non-public address')
  }
  // Hands on the addresses that were just checked, so the connection is made to one of them and
  // not to the result of another lookup.
  if (fetchFn === undefined) return requestFirstReachable(addresses, { url, headers, maxBytes, signal })
  const response = await fetchFn(url, { headers, signal, redirect: 'manual' })
  return { response, body: await readBodyWithLimit(response, maxBytes) }
}

/** IPv4 first: where a network has an IPv6 that leads nowhere, each of its addresses would cost a time-out. */
async function resolveBySystem(hostname: string): Promise<readonly string[]> {
  const found = await lookup(hostname, { all: true, order: 'ipv4first' })
  return found.map(({ address }) => address)
}

/**
 * Ends the wait and not the work: a lookup takes no signal, so it may go on in the background, and
 * its late result is ignored because the promise is already settled.
 */
function unlessAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    // A signal that is already aborted sends no further event, so the listener alone would miss
    // it.
    if (signal.aborted) reject(signal.reason)
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
    work.then(resolve, reject)
  })
}

/**
 * Tries the addresses one after another, in the order given. The list must not be empty:
 * requestOnce refuses an empty one, and the recursion goes on only while others are left.
 */
async function requestFirstReachable(
  addresses: readonly string[],
  request: Omit<PinnedRequest, 'address'>,
): Promise<BufferedAnswer> {
  const [address = '', ...others] = addresses
  try {
    return await requestPinnedAddress({ ...request, address })
  } catch (error) {
    // Only a failed connection is a reason to try the next address. Any other error is thrown at
    // once, as is the failure of the last address.
    if (others.length === 0 || !(error instanceof ConnectionFailure)) throw error
    return requestFirstReachable(others, request)
  }
}
