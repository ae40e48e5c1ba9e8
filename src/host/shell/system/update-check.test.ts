/*
 * Checks the outcome of an update check for each source of versions. The first table needs no
 * network; the second starts a local HTTP server for each row, so that size limit, redirects and
 * timeout are tested with the real `fetch`.
 */
import { createServer } from 'node:http'
import { expect, onTestFinished, test } from 'vitest'
import { listenLocally } from '#fixtures/listen-locally.ts'
import { checkForAppUpdate, MAX_MANIFEST_BYTES, type VersionSource } from './update-check.ts'

const latest = (latestVersion: string): VersionSource => ({ kind: 'fixedLatestVersion', latestVersion })

// Numbers are compared as numbers: 2026.9.30 is older than 2026.11.20 although "9" sorts after "1"
// as text. The last row shows that a disabled source is reported before the current version is
// parsed.
test.each([
  ['2026.11.20', latest('2026.12.1'), { kind: 'updateAvailable', latestVersion: '2026.12.1' }],
  ['2026.11.20', latest('2027.01.05'), { kind: 'updateAvailable', latestVersion: '2027.01.05' }],
  ['2026.11.20', latest('2026.11.20'), { kind: 'upToDate' }],
  ['2026.11.20', latest('2026.9.30'), { kind: 'upToDate' }],
  ['2026.11.20', latest('next'), { kind: 'unavailable', reason: 'invalidManifest', detail: 'Invalid Version: next' }],
  ['dev', latest('2026.12.1'), { kind: 'unavailable', reason: 'invalidCurrentVersion' }],
  ['dev', { kind: 'disabled' } as const, { kind: 'unavailable', reason: 'disabled' }],
])('%s against %o', async (currentVersion, source, outcome) => {
  expect(await checkForAppUpdate({ source, currentVersion })).toMatchObject(outcome)
})

/**
 * JSON allows spaces at the end, so padding changes the size and not the content. The text is
 * ASCII, so characters are bytes: 65536 pass and 65537 do not. With 0 nothing is added.
 */
const manifest = (bytes: number) => JSON.stringify({ version: '2026.12.1' }).padEnd(bytes)
const invalid = (detail: string) => ({ kind: 'unavailable', reason: 'invalidManifest', detail })
const failed = (detail: string) => ({
  kind: 'unavailable',
  reason: 'requestFailed',
  detail: expect.stringMatching(`^http://\\S+ ${detail}`),
})

test.each([
  ['of the size limit', 200, manifest(MAX_MANIFEST_BYTES), { kind: 'updateAvailable', latestVersion: '2026.12.1' }],
  ['over the limit', 200, manifest(MAX_MANIFEST_BYTES + 1), invalid('the manifest exceeds 65536 bytes')],
  ['that is no JSON', 200, '<html>', invalid('the manifest is not JSON')],
  ['without a version', 200, 'null', invalid('the manifest has no version')],
  ['with a version that is no text', 200, '{"version":2027}', invalid('the manifest has no version')],
  ['that is missing', 404, manifest(0), failed('returned HTTP 404')],
  ['that has moved', 302, manifest(0), failed('could not be fetched: ')],
  ['that does not come', null, '', failed('could not be fetched: .*timeout')],
])('a release manifest %s', async (_, status, body, outcome) => {
  const server = createServer(({ headers, url }, answer) => {
    // Leaves the request open without an answer, so that the timeout of 50 ms has to end it.
    if (status === null) return
    // The target of the redirect would answer with 200 and a valid manifest, so a client that
    // followed it would fail the row.
    const answered = url === '/elsewhere' ? 200 : status
    answer.writeHead(headers.accept === 'application/json' ? answered : 406, { location: '/elsewhere' }).end(body)
  })
  onTestFinished(() => {
    // Open connections would otherwise keep the server from closing.
    server.closeAllConnections()
    server.close()
  })
  const address = `http://127.0.0.1:${await listenLocally(server)}/latest.json`
  const source: VersionSource = { kind: 'releaseManifest', address }
  const timeoutMs = status === null ? 50 : 5_000
  expect(await checkForAppUpdate({ source, currentVersion: '2026.11.20', timeoutMs })).toMatchObject(outcome)
})
