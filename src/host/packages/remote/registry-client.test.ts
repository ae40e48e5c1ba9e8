import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type PackageServersOptions, startPackageServers } from '#fixtures/package-servers.ts'
import { jsonAnswer } from '#test-backend/answers.ts'
import { fetchWithRedirectGuard } from './guarded-fetch.ts'
import { createPackageRegistryClient } from './registry-client.ts'

const signal = new AbortController().signal
const NAME = '@acme/items'
const release = (version: string) => ({ 'package.json': JSON.stringify({ id: 'items', version }), 'rows/a.json': '1' })

async function startRegistry(options?: PackageServersOptions) {
  const servers = await startPackageServers(options)
  onTestFinished(() => servers.close())
  for (const version of ['1.0.0', '1.2.0', '2.0.0', '3.0.0-beta.1', '1.2.1']) servers.publish(release(version), NAME)
  const { hosts, resolveHostname, fetchFn, requests } = servers
  const client = createPackageRegistryClient({
    host: hosts.registry,
    transport: (request) => fetchWithRedirectGuard({ ...request, resolveHostname, fetchFn }),
  })
  return { client, requests }
}

function emptyFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'varn-registry-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test.each([
  ['^1.0.0', '1.2.1'],
  ['>=2', '2.0.0'],
  ['*', '1.2.1'],
  [undefined, '1.2.1'],
])('the range %s gives the newest version in it, and none gives the recommended one: %s', async (range, version) => {
  const { client } = await startRegistry()
  const tarballUrl = `https://registry.test/@acme/items/-/items-${version}.tgz`
  expect(await client.resolveVersion(NAME, range, signal)).toMatchObject({ value: { version, tarballUrl } })
})

test.each([
  [
    NAME,
    '^9',
    {
      kind: 'noVersionSatisfies',
      registry: 'npm',
      name: NAME,
      range: '^9',
      publishedCount: 5,
      latestVersion: '3.0.0-beta.1',
    },
  ],
  [NAME, 'newest', { kind: 'invalidInput', field: 'versionRange', value: 'newest' }],
  ['../items', undefined, { kind: 'invalidInput', field: 'packageName', value: '../items' }],
  ['nothing', undefined, { kind: 'packageNotFound', registry: 'npm', name: 'nothing' }],
])('%s in the range %s is refused', async (name, range, reason) => {
  const { client } = await startRegistry()
  expect(await client.resolveVersion(name, range, signal)).toMatchObject({ kind: 'failure', error: { reason } })
})

test.each([
  ['without a digest', { tarball: 'https://registry.test/@acme/items/-/items-1.0.0.tgz' }],
  ['that lies elsewhere', { tarball: 'https://elsewhere.test/items.tgz', integrity: 'sha512-eA==' }],
])('a release %s cannot be pinned', async (_, dist) => {
  const document = { versions: { '1.0.0': { dist } }, 'dist-tags': { latest: '1.0.0' } }
  const { client } = await startRegistry({ answer: () => jsonAnswer(document) })
  const reason = { kind: 'upstreamInvalid' }
  expect(await client.resolveVersion(NAME, undefined, signal)).toMatchObject({ kind: 'failure', error: { reason } })
})

test('a release is unpacked when it matches its digest, and not before', async () => {
  const { client } = await startRegistry()
  const resolved = await client.resolveVersion(NAME, '1.0.0', signal)
  if (resolved.kind === 'failure') throw new Error(resolved.error.message)
  const info = resolved.value
  const folder = emptyFolder()
  const changed = await client.fetchPackageInto({ ...info, version: '1.2.0' }, folder, signal)
  expect(changed).toMatchObject({
    kind: 'failure',
    error: { message: expect.stringContaining('Integrity checksum failed') },
  })
  expect(readdirSync(folder)).toEqual([])
  expect(await client.fetchPackageInto(info, folder, signal)).toEqual({ kind: 'success', value: info.integrity })
  expect(readdirSync(folder).sort()).toEqual(['package.json', 'rows'])
})
