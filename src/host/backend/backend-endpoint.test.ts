/*
 * Checks where the endpoint is taken from and which addresses are accepted. `read` passes in the
 * environment and the settings value directly, so no file or process variable is touched.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { readBackendEndpoint } from './backend-endpoint.ts'

const read = (variable: string | undefined, settings: unknown) =>
  readBackendEndpoint({
    environment: { KVX_ENDPOINT: variable },
    settingsFile: '/data/settings.json',
    readSettings: async () => Result.success(settings),
  })

test('the environment comes before the settings file', async () => {
  const settings = { endpoint: 'https://{service}.{region}.settings.example/' }
  const found = (host: string) => ({ kind: 'success', value: { ENDPOINT_HOST: host } })
  expect(await read('https://{region}.example.com/{service}', settings)).toEqual(
    found('https://{region}.example.com/{service}'),
  )
  // An empty variable counts as unset, so the settings decide; the slash at their end is cut off.
  expect(await read('', settings)).toEqual(found('https://{service}.{region}.settings.example'))
})

test('without an endpoint both places to set it are named', async () => {
  const result = await read(undefined, undefined)
  expect(result).toMatchObject({ kind: 'failure', error: { kind: 'endpointMissing' } })
  // The variable must come before the file name, an order found in the message alone, since
  // `source` holds just the file.
  expect(JSON.stringify(result)).toMatch(/KVX_ENDPOINT.*settings\.json/)
})

// Each address breaks a rule of `isEndpoint`. `{zone}` survives the replacement and is caught by
// its brace; the last one becomes `deploy.region-1`, which does not parse as a URL.
test.each([
  'http://{service}.{region}.example.com',
  'https://{service}.example.com',
  'https://user:word@{service}.{region}.example.com',
  'https://{service}.{region}.example.com?x=1',
  'https://{service}.{region}.{zone}.example.com',
  '{service}.{region}',
])('%s is no endpoint', async (endpoint) => {
  expect(await read(endpoint, undefined)).toMatchObject({ error: { kind: 'endpointInvalid' } })
  // The same address must fail from the settings too, as both sources share one check.
  expect(await read(undefined, { endpoint })).toMatchObject({ error: { kind: 'endpointInvalid' } })
})
