import { createServer, globalAgent } from 'node:https'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { listenLocally } from '#fixtures/listen-locally.ts'
import { createCertificate } from '#test-backend/certificate.ts'
import { createRelayFetch } from './relay-fetch.ts'

const { key, certificate } = createCertificate()
const server = createServer({ key, cert: certificate }, ({ method, url, headers }, answer) => {
  answer.writeHead(headers.accept === 'nothing' ? 204 : 418, { 'set-cookie': ['a=1', 'b=2'] })
  answer.end(headers.accept === 'nothing' ? '' : JSON.stringify({ method, url, headers }))
})
let relayFetch: typeof fetch

beforeAll(async () => {
  relayFetch = createRelayFetch(`https://localhost:${await listenLocally(server)}/base/`)
})
afterAll(() => {
  globalAgent.options.ca = undefined
  server.close()
})

test('a relay that nobody vouches for is not asked', async () => {
  await expect(relayFetch('https://example.com/')).rejects.toThrow('self-signed certificate')
})

test('every request becomes a GET of the relay that names the wanted address', async () => {
  globalAgent.options.ca = certificate
  const answer = await relayFetch('https://example.com/a?b=c', { method: 'POST', body: 'x', headers: { accept: 'y' } })
  expect(answer.status).toBe(418)
  expect(answer.headers.getSetCookie()).toEqual(['a=1', 'b=2'])
  expect(await answer.json()).toMatchObject({
    method: 'GET',
    url: '/relay',
    headers: { accept: 'y', 'x-relay-address': 'https://example.com/a?b=c' },
  })
  expect((await relayFetch('https://example.com/', { headers: { accept: 'nothing' } })).status).toBe(204)
  await expect(relayFetch('https://example.com/', { signal: AbortSignal.abort() })).rejects.toThrow()
})
