import { expect, test, vi } from 'vitest'
import type { BufferedAnswer } from './pinned-request.ts'
import { createRunTransport } from './run-transport.ts'
import { type Transport, upstreamGet } from './upstream-request.ts'

const signal = new AbortController().signal
const request = (address: string) => upstreamGet({ url: new URL(address), accept: '*/*', maxBytes: 1, signal })

const answerOf = (status: number, size = 1): BufferedAnswer => ({
  response: new Response(null, { status }),
  body: new Uint8Array(size),
})

test('an address that has answered is not asked again, unless with a refusal', async () => {
  const transport = vi.fn<Transport>(async ({ rawUrl }) => answerOf(rawUrl.endsWith('/a') ? 200 : 503))
  const run = createRunTransport(transport)
  for (const address of ['https://a.test/a', 'https://a.test/a', 'https://a.test/b', 'https://a.test/b']) {
    await run(request(address))
  }
  expect(transport).toHaveBeenCalledTimes(3)
})

test('a host that gave no answer is not waited for again; others are still asked', async () => {
  const transport = vi.fn<Transport>(async ({ rawUrl }) => {
    if (rawUrl.startsWith('https://dead.test')) throw new Error('no answer')
    return answerOf(200)
  })
  const run = createRunTransport(transport)
  await expect(run(request('https://dead.test/a'))).rejects.toThrow('no answer')
  await expect(run(request('https://dead.test/b'))).rejects.toThrow('no answer')
  expect((await run(request('https://a.test/'))).response.status).toBe(200)
  expect(transport).toHaveBeenCalledTimes(2)
})

test('answers beyond what is kept make room for newer ones', async () => {
  const transport = vi.fn<Transport>(async () => answerOf(200, 60 * 1024 * 1024))
  const run = createRunTransport(transport)
  for (const path of ['1', '2', '3', '3', '2', '1']) await run(request(`https://a.test/${path}`))
  expect(transport.mock.calls.map(([{ rawUrl }]) => rawUrl.at(-1))).toEqual(['1', '2', '3', '1'])
})
