import type { IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { constants, createGunzip, gzip } from 'node:zlib'
import { parseJson } from '#core/values/json/parse-json.ts'
import { collectRedactions } from './redaction.ts'
import { ErrorAnswer, transportFailure, UnreadableAnswer } from './transport-failure.ts'

export type TransportOptions = {
  readonly acceptGzipResponse: boolean
  readonly compressRequest: boolean
}

export type TransportLimits = {
  /** From the start of the request until its answer is read. */
  readonly timeoutMs: number
  /** Ends the request early, which then fails as if the network had. */
  readonly signal?: AbortSignal
}

export type BackendRequest = {
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  /** Sent by GET and DELETE only; a null is left out. */
  readonly params?: Readonly<Record<string, string | null>>
  /** Sent by POST and PUT only. */
  readonly body?: Readonly<Record<string, unknown>>
  /** Holds for the answer as it travels and as it unfolds. */
  readonly maxAnswerBytes: number
}

type Answer = { readonly statusCode: number; readonly retryAfter: string | undefined; readonly text: string }

const compress = promisify(gzip)

/** Decoded answer of one HTTPS request; every failure is thrown as a `TransportFailure`. */
export async function sendBackendRequest(
  options: TransportOptions,
  request: BackendRequest,
  limits: TransportLimits,
): Promise<unknown> {
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(), limits.timeoutMs)
  const signal = limits.signal === undefined ? timeout.signal : AbortSignal.any([timeout.signal, limits.signal])
  try {
    return decodeAnswer(await exchange(options, request, signal))
  } catch (error) {
    const redactions = collectRedactions(request.headers, request.params, request.body)
    throw transportFailure(error, timeout.signal.aborted, redactions)
  } finally {
    clearTimeout(timer)
  }
}

/** An empty answer to a successful request is a success without a value. */
function decodeAnswer({ statusCode, retryAfter, text }: Answer): unknown {
  if (statusCode < 200 || statusCode > 299) throw new ErrorAnswer({ statusCode, retryAfter, body: parseJson(text) })
  if (text === '') return undefined
  const value = parseJson(text)
  if (value === undefined) throw new UnreadableAnswer('notJson')
  return value
}

async function exchange(options: TransportOptions, request: BackendRequest, signal: AbortSignal): Promise<Answer> {
  const isQuery = request.method === 'GET' || request.method === 'DELETE'
  const url = new URL(request.url)
  for (const [name, value] of Object.entries((isQuery && request.params) || {})) {
    if (value !== null) url.searchParams.append(name, value)
  }
  const headers: Record<string, string> = { ...request.headers }
  if (options.acceptGzipResponse) headers['Accept-Encoding'] = 'gzip'
  let body: string | Buffer | undefined
  if (!isQuery && request.body !== undefined) {
    body = JSON.stringify(request.body)
    headers['Content-Type'] = 'application/json'
    if (options.compressRequest) {
      body = await compress(body)
      headers['Content-Encoding'] = 'gzip'
    }
  }
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    // A connection of its own for each request: one kept open may be dead when the next request needs it.
    httpsRequest(url, { method: request.method, headers, signal, agent: false })
      .on('response', resolve)
      .on('error', reject)
      .end(body)
  })
  return {
    statusCode: answer.statusCode ?? 0,
    retryAfter: answer.headers['retry-after'],
    text: await readText(answer, request.maxAnswerBytes).catch((error) => {
      throw signal.aborted || error instanceof UnreadableAnswer ? error : new UnreadableAnswer('cutOff', error)
    }),
  }
}

async function readText(answer: IncomingMessage, maxBytes: number): Promise<string> {
  const chunks: Buffer[] = []
  const collect = async (source: AsyncIterable<Buffer>) => {
    for await (const chunk of source) chunks.push(chunk)
  }
  if (answer.headers['content-encoding'] === 'gzip') {
    // Servers also mark answers without a body as gzip; without this flag an empty one would be an error.
    const gunzip = createGunzip({ finishFlush: constants.Z_SYNC_FLUSH })
    await pipeline(answer, atMost(maxBytes), gunzip, atMost(maxBytes), collect)
  } else {
    await pipeline(answer, atMost(maxBytes), collect)
  }
  return new TextDecoder().decode(Buffer.concat(chunks))
}

/** Passes the chunks on and ends the stream with an error as soon as they exceed the limit. */
function atMost(maxBytes: number) {
  return async function* (source: AsyncIterable<Buffer>) {
    let size = 0
    for await (const chunk of source) {
      size += chunk.length
      if (size > maxBytes) throw new UnreadableAnswer('tooLarge')
      yield chunk
    }
  }
}
