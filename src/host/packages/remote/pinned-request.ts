import type { IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'

export type AnswerHead = Pick<Response, 'status' | 'ok' | 'headers'>

/** An answer whose body is still on its way. That of a fetch is one. */
export type StreamedAnswer = AnswerHead & { readonly body: AsyncIterable<Uint8Array> | null }

export type BufferedAnswer = { readonly response: AnswerHead; readonly body: Uint8Array }

export type PinnedRequest = {
  readonly url: URL
  /** The certificate is still tested for the name in the URL. */
  readonly address: string
  readonly headers: Readonly<Record<string, string>>
  readonly maxBytes: number
  readonly signal: AbortSignal
}

/** No connection came about. Another address of the same host may do better. */
export class ConnectionFailure extends Error {}

export class BodyTooLarge extends Error {
  readonly maxBytes: number

  constructor(maxBytes: number) {
    super(`The answer is larger than ${maxBytes} bytes`)
    this.maxBytes = maxBytes
  }
}

const CONNECT_TIMEOUT_MS = 5000

/** One GET that goes to the given address, whatever the name in the URL resolves to by now. */
export async function requestPinnedAddress(request: PinnedRequest): Promise<BufferedAnswer> {
  const message = await connect(request)
  try {
    const response = streamedAnswerOf(message)
    return { response, body: await readBodyWithLimit(response, request.maxBytes) }
  } finally {
    message.destroy()
  }
}

function connect({ url, address, headers, signal }: PinnedRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    let isConnected = false
    const request = httpsRequest({
      host: address,
      port: url.port,
      servername: url.hostname,
      path: url.pathname + url.search,
      headers: { ...headers, host: url.host },
      signal,
      // A connection of its own for each request: one kept open may be dead when the next request needs it.
      agent: false,
    })
    const timer = setTimeout(
      () => request.destroy(new Error(`No connection to ${address} in time`)),
      CONNECT_TIMEOUT_MS,
    )
    request
      .on('socket', (socket) =>
        socket.once('connect', () => {
          isConnected = true
          clearTimeout(timer)
        }),
      )
      .on('response', resolve)
      .on('error', (error) => {
        clearTimeout(timer)
        reject(isConnected ? error : new ConnectionFailure(error.message, { cause: error }))
      })
      .end()
  })
}

export function streamedAnswerOf(message: IncomingMessage): StreamedAnswer {
  const status = message.statusCode ?? 0
  const headers = new Headers()
  for (const [name, values = []] of Object.entries(message.headersDistinct)) {
    for (const value of values) headers.append(name, value)
  }
  return { status, ok: status >= 200 && status <= 299, headers, body: message }
}

/** Gives up as soon as the body is known to be larger than the limit, before its first byte where it says so. */
export async function readBodyWithLimit({ headers, body }: StreamedAnswer, maxBytes: number): Promise<Uint8Array> {
  if (Number(headers.get('content-length')) > maxBytes) {
    await cancel(body)
    throw new BodyTooLarge(maxBytes)
  }
  if (body === null) return new Uint8Array()
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body) {
    size += chunk.length
    if (size > maxBytes) throw new BodyTooLarge(maxBytes)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks, size)
}

async function cancel(body: StreamedAnswer['body']): Promise<void> {
  try {
    await body?.[Symbol.asyncIterator]().return?.()
  } catch {}
}
