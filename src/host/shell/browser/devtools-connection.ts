import type { Readable, Writable } from 'node:stream'
import type { DevtoolsCommands, DevtoolsEvent } from './devtools-protocol.ts'

export interface DevtoolsConnection {
  /** Without a session the command goes to the browser itself. Rejects when the browser refuses it or is gone. */
  call<M extends keyof DevtoolsCommands>(
    method: M,
    params: DevtoolsCommands[M]['params'],
    sessionId?: string,
  ): Promise<DevtoolsCommands[M]['answer']>
  listen(handler: (event: DevtoolsEvent) => void): void
}

type PendingCall = { resolve(answer: object): void; reject(error: Error): void }

/** Messages are JSON texts, each ended by a NUL byte. */
export function connectDevtools(toBrowser: Writable, fromBrowser: Readable): DevtoolsConnection {
  const pending = new Map<number, PendingCall>()
  const handlers: ((event: DevtoolsEvent) => void)[] = []
  let lastCall = 0
  let closed = false

  const close = () => {
    closed = true
    for (const { reject } of pending.values()) reject(new Error('The browser has ended'))
    pending.clear()
  }

  const receive = (text: string) => {
    const message = JSON.parse(text)
    if (message.id === undefined) {
      for (const handler of handlers) handle(handler, message)
      return
    }
    const call = pending.get(message.id)
    pending.delete(message.id)
    if (message.error === undefined) call?.resolve(message.result)
    else call?.reject(new Error(message.error.message))
  }

  /** What a handler throws must not cost the messages behind this one. */
  function handle(handler: (event: DevtoolsEvent) => void, event: DevtoolsEvent): void {
    try {
      handler(event)
    } catch (error) {
      queueMicrotask(() => {
        throw error
      })
    }
  }

  let parts: Buffer[] = []
  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      const text = Buffer.concat(parts).toString('utf8')
      parts = []
      start = end + 1
      receive(text)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
  fromBrowser.on('close', close)
  fromBrowser.on('error', close)
  // A browser that ends breaks this pipe first; `close` above reports it.
  toBrowser.on('error', () => {})

  return {
    call(method, params, sessionId) {
      return new Promise((resolve, reject) => {
        if (closed) {
          reject(new Error('The browser has ended'))
          return
        }
        lastCall += 1
        pending.set(lastCall, { resolve, reject })
        toBrowser.write(`${JSON.stringify({ id: lastCall, method, params, sessionId })}\0`)
      })
    },
    listen: (handler) => {
      handlers.push(handler)
    },
  }
}
