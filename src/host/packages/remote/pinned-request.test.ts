import type { RequestListener } from 'node:http'
import { createServer } from 'node:https'
import { setDefaultCACertificates } from 'node:tls'
import { expect, onTestFinished, test, vi } from 'vitest'
import { closeAtOnce, listenLocally } from '#fixtures/listen-locally.ts'
import { createCertificate } from '#test-backend/certificate.ts'
import { fetchWithRedirectGuard } from './guarded-fetch.ts'
import { readBodyWithLimit, requestPinnedAddress } from './pinned-request.ts'

vi.mock('./public-address.ts', () => ({ isPublicAddress: () => true }))

const { key, certificate } = createCertificate(['packages.test'])
setDefaultCACertificates([certificate])
const signal = new AbortController().signal

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer({ key, cert: certificate }, listener)
  onTestFinished(() => closeAtOnce(server))
  return String(await listenLocally(server))
}

const request = (url: string, maxBytes = 10) =>
  requestPinnedAddress({ url: new URL(url), address: '127.0.0.1', headers: { accept: 'a/b' }, maxBytes, signal })

test('the request goes to the address, and its header and its certificate are for the name', async () => {
  const port = await serve(({ headers, url }, answer) => answer.end(`${headers.host} ${headers.accept} ${url}`))
  const { response, body } = await request(`https://packages.test:${port}/a?b=c`, 100)
  expect(response.ok).toBe(true)
  expect(new TextDecoder().decode(body)).toBe(`packages.test:${port} a/b /a?b=c`)
  await expect(request(`https://other.test:${port}/`)).rejects.toThrow("does not match certificate's altnames")
})

test('a body of exactly the limit is taken, one byte more is not, whether its length is told or not', async () => {
  const port = await serve(({ url = '' }, answer) => {
    const length = Number(url.slice(2))
    if (url[1] === 't') answer.setHeader('Content-Length', length)
    answer.write('x'.repeat(length - 1))
    setTimeout(() => answer.end('x'), 10)
  })
  for (const form of ['t', 'u']) {
    expect((await request(`https://packages.test:${port}/${form}10`)).body).toHaveLength(10)
    await expect(request(`https://packages.test:${port}/${form}11`)).rejects.toMatchObject({ maxBytes: 10 })
  }
})

test('a body that is said to be too large is cancelled before its first byte is read', async () => {
  const pull = vi.fn()
  const cancel = vi.fn(() => Promise.reject(new Error('cannot cancel')))
  const body = new ReadableStream({ pull, cancel }, { highWaterMark: 0 })
  const answer = new Response(body, { headers: { 'Content-Length': '11' } })
  await expect(readBodyWithLimit(answer, 10)).rejects.toMatchObject({ maxBytes: 10 })
  expect([pull.mock.calls.length, cancel.mock.calls.length]).toEqual([0, 1])
})

test('an answer that ends before its told length is no answer', async () => {
  const port = await serve((_, answer) => {
    answer.writeHead(200, { 'Content-Length': 5 })
    answer.write('x', () => answer.destroy())
  })
  await expect(request(`https://packages.test:${port}/`)).rejects.toThrow('aborted')
})

test('where one address of a host cannot be connected to, the next one is tried', async () => {
  const port = await serve((_, answer) => answer.end('here'))
  const fetchFrom = (addresses: readonly string[]) =>
    fetchWithRedirectGuard({
      rawUrl: `https://packages.test:${port}/`,
      allowedHosts: ['packages.test'],
      maxBytes: 10,
      requestHeaders: {},
      requestTimeoutMs: 5000,
      signal,
      resolveHostname: async () => addresses,
    })
  expect((await fetchFrom(['::1', '127.0.0.1'])).response.status).toBe(200)
  await expect(fetchFrom(['::1'])).rejects.toThrow('::1')
})
