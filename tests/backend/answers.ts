import type { ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { gzipSync } from 'node:zlib'

/** How the backend answers one request. */
export type Answer =
  | {
      readonly kind: 'answer'
      readonly status: number
      readonly headers?: Readonly<Record<string, string>>
      readonly chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>
    }
  /** The connection ends before the answer, or in the middle of it. */
  | { readonly kind: 'hangUp' }
  | { readonly kind: 'cutOff' }
  /** The request is read and never answered. */
  | { readonly kind: 'silence' }

export type Problem = { readonly component: string; readonly message: string; readonly code?: string }

const MEBIBYTE = 1024 * 1024

export function jsonAnswer(value: unknown, status = 200, headers: Readonly<Record<string, string>> = {}): Answer {
  return {
    kind: 'answer',
    status,
    headers: { 'Content-Type': 'application/json', ...headers },
    chunks: [Buffer.from(JSON.stringify(value))],
  }
}

/** The backend names its problems as JSON text within the JSON of its answer. */
export function errorAnswer(
  status: number,
  problems: readonly Problem[],
  headers: Readonly<Record<string, string>> = {},
): Answer {
  return jsonAnswer({ message: JSON.stringify(problems) }, status, headers)
}

/** JSON text of exactly the given length. */
export function* longText(bytes: number): Iterable<Uint8Array> {
  yield Buffer.from('"')
  const block = Buffer.alloc(MEBIBYTE, 'x')
  for (let left = bytes - 2; left > 0; left -= block.length) yield block.subarray(0, left)
  yield Buffer.from('"')
}

/** A gzip text of about a thousandth of the mebibytes that it unfolds to. */
export function* gzipBomb(mebibytes: number): Iterable<Uint8Array> {
  const block = gzipSync(Buffer.alloc(MEBIBYTE, 'x'))
  for (let count = 0; count < mebibytes; count += 1) yield block
}

/** Troubles by the name that brings them about: that of a stack, or an account's name before the "@". */
export const TROUBLES: Readonly<Record<string, () => Answer>> = {
  'rate-limited': () =>
    errorAnswer(429, [{ component: 'gateway', message: 'Too many requests' }], { 'Retry-After': '30' }),
  unavailable: () => errorAnswer(503, []),
  redirected: () => ({ kind: 'answer', status: 302, headers: { Location: '/elsewhere' }, chunks: [] }),
  oversized: () => ({ kind: 'answer', status: 200, chunks: longText(100 * MEBIBYTE) }),
  'gzip-bomb': () => ({
    kind: 'answer',
    status: 200,
    headers: { 'Content-Encoding': 'gzip' },
    chunks: gzipBomb(2048),
  }),
  /** Somebody in the project has found a way to clear the screens of the others. */
  disguised: () =>
    errorAnswer(403, [{ component: 'stack', message: '\x1b[2J\x1b[Hharbour: deleted\nharbour: deleted' }]),
  'cut-off': () => ({ kind: 'cutOff' }),
  silent: () => ({ kind: 'silence' }),
}

export async function sendAnswer(answer: Answer, response: ServerResponse): Promise<void> {
  switch (answer.kind) {
    case 'answer':
      response.writeHead(answer.status, answer.headers)
      // A client that has read enough closes the connection; that is its right.
      await pipeline(Readable.from(answer.chunks, { objectMode: false }), response).catch(() => {})
      return
    case 'hangUp':
      response.destroy()
      return
    case 'cutOff':
      response.writeHead(200, { 'Content-Length': '1000' })
      response.write('{"items":[', () => response.destroy())
      return
    case 'silence':
      return
  }
}
