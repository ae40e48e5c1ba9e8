/*
 * Runs the GitHub client against fixture servers, which hold the tags and commits that a test puts
 * there and list the requests that reach them. Tests start their own servers and transport, so no
 * remembered answer passes from one to the next. They cover the search for a version, the finding
 * of a package in a commit and the fetching of its archive. Failures are compared as returned
 * values, because the client hands them back instead of throwing.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type ArchivePart, archiveOf } from '#fixtures/archive.ts'
import { type PackageServersOptions, startPackageServers } from '#fixtures/package-servers.ts'
import { type Answer, jsonAnswer } from '#test-backend/answers.ts'
import { createGitHubPackageClient } from './github-client.ts'
import { fetchWithRedirectGuard } from './guarded-fetch.ts'
import { createRunTransport } from './run-transport.ts'

const signal = new AbortController().signal
const REPOSITORY = 'acme/items'
const items = { owner: 'acme', repo: 'items' }
const COMMIT = '1'.repeat(40)

const manifest = (id: string, version = '1.0.0', more = {}) => JSON.stringify({ id, version, ...more })
const packageFiles = (version: string) => ({ 'package.json': manifest('items', version), 'rows/a.json': '1' })

/**
 * Must be called inside a running test, because onTestFinished closes the servers. The guarded
 * fetch gets the fixture's name lookup and fetch function, so that requests end at these servers.
 */
async function startGitHub(options?: PackageServersOptions) {
  const servers = await startPackageServers(options)
  onTestFinished(() => servers.close())
  const { hosts, resolveHostname, fetchFn } = servers
  const transport = createRunTransport((request) => fetchWithRedirectGuard({ ...request, resolveHostname, fetchFn }))
  return { ...servers, client: createGitHubPackageClient({ hosts: hosts.github, transport }) }
}

/**
 * Matches by substring: '/git/' replaces the answer to every request that contains it, and
 * undefined leaves the others to the servers.
 */
const answering = (path: string, answer: Answer): PackageServersOptions => ({
  answer: (request) => (request.includes(path) ? answer : undefined),
})

const refusal = (reason: object) => ({ kind: 'failure', error: { reason } })
/**
 * Compared with toEqual, this also shows that the error carries no reason.
 */
const brokenProtocol = (message: string) => ({ kind: 'failure', error: { message } })

test('a range is met by the newest tag in it, on whatever page, and no range by the default branch', async () => {
  const { client, tag, commit } = await startGitHub()
  const wanted = tag(REPOSITORY, 'v1.9.0', packageFiles('1.9.0'), 'notes of the release')
  // A hundred tags between 1.9.0 and 2.0.0 keep those two off one page of 100, whichever end the
  // list starts from.
  for (let patch = 0; patch < 100; patch += 1) tag(REPOSITORY, `1.0.${patch}`, {})
  const newest = tag(REPOSITORY, '2.0.0', packageFiles('2.0.0'))
  // None of these has the three numbers of a full version, so they are neither chosen nor counted;
  // otherwise 3.0 would win for '*'.
  for (const name of ['release', 'v3', '3.0']) tag(REPOSITORY, name, {})
  const head = commit(REPOSITORY, packageFiles('3.0.0'))
  const versionInfo = { packageName: REPOSITORY, version: '1.9.0', commitSha: wanted }
  expect(await client.resolveVersion(items, '^1.0.0', signal)).toMatchObject({ value: { kind: 'tag', versionInfo } })
  expect(await client.resolveVersion(items, '*', signal)).toMatchObject({
    value: { versionInfo: { commitSha: newest } },
  })
  // A range of blanks counts as none and leads to the default branch, although its head has no
  // tag.
  expect(await client.resolveVersion(items, ' ', signal)).toMatchObject({
    value: { kind: 'defaultBranch', commitSha: head },
  })
  const range = '^4.0.0'
  // One tag for 1.9.0, 100 for 1.0.x and one for 2.0.0 make 102.
  const reason = { kind: 'noVersionSatisfies', registry: 'github', name: REPOSITORY, range, publishedCount: 102 }
  const message = 'No tag of https://github.test/acme/items satisfies "^4.0.0"'
  expect(await client.resolveVersion(items, range, signal)).toEqual({
    kind: 'failure',
    error: { message, reason: { ...reason, latestVersion: '2.0.0' } },
  })
})

test('two tags of one version are refused, on different pages too', async () => {
  const { client, tag } = await startGitHub()
  tag(REPOSITORY, 'v1.0.0', {})
  for (let patch = 0; patch < 100; patch += 1) tag(REPOSITORY, `2.0.${patch}`, {})
  tag(REPOSITORY, '1.0.0', {})
  // The best match for '*' would be 2.0.99, so the clash is refused even though neither of the two
  // tags would be chosen.
  const message = 'GitHub tags normalize to duplicate version 1.0.0'
  expect(await client.resolveVersion(items, '*', signal)).toEqual(brokenProtocol(message))
})

/**
 * The sha is the same on each request, so an object of type tag leads back to itself.
 */
const objectAnswer = (type: string, sha = COMMIT) => jsonAnswer({ object: { type, sha } })
/**
 * The page is empty but names a next one, so the search must follow the link to reach the refusal.
 */
const linkingTo = (link: string) => jsonAnswer([], 200, { Link: `<${link}>; rel="next"` })

test.each<[string, string, Answer, string]>([
  ['a tag that points to itself', '/git/', objectAnswer('tag'), 'GitHub annotated-tag dereference cycle detected'],
  ['a tag on a folder', '/git/', objectAnswer('tree'), 'GitHub tag dereference returned unsupported type tree'],
  ['a tag on nothing', '/git/', jsonAnswer({}), 'GitHub tag dereference returned an invalid object SHA'],
  ['tags in another form', '/tags', jsonAnswer({}), 'GitHub tags response is invalid or oversized'],
  ['a page that leads to itself', '/tags', linkingTo('?per_page=100'), 'GitHub pagination cycle detected'],
  [
    'a page that leads away',
    '/tags',
    linkingTo('/repos/other/items/tags'),
    'GitHub pagination leads out of acme/items',
  ],
])('%s ends the search with a message', async (_, path, answer, message) => {
  const { client, tag } = await startGitHub(answering(path, answer))
  // The '/git/' cases need a tag in the list, or there would be nothing to dereference.
  tag(REPOSITORY, '1.0.0', {})
  expect(await client.resolveVersion(items, '*', signal)).toEqual(brokenProtocol(message))
})

test.each([
  [{ owner: 'a/b' }, 'owner', 'a/b'],
  [{ repo: '..' }, 'repo', '..'],
  [{ subdirectory: 'a/../b' }, 'subdirectory', 'a/../b'],
  [{ commitSha: 'main' }, 'commitSha', 'main'],
])('coordinates with %o are refused without a request', async (changes, field, value) => {
  const { client, requests } = await startGitHub()
  // Only one field is spoilt at a time. Opening the repository checks the coordinates before the
  // operation is called, which is why no request is seen.
  const resolved = await client.resolvePackage({ ...items, ...changes }, {}, signal)
  expect(resolved).toMatchObject(refusal({ kind: 'invalidInput', field, value }))
  expect(requests).toEqual([])
})

test('a package is found in its folder by its id, and its archive is fetched once', async () => {
  const { client, commit, requests } = await startGitHub()
  // The root manifest has no id, and the copy in node_modules has the wanted one but must be
  // passed over: if it counted, two folders would match and the package would be refused.
  const commitSha = commit(REPOSITORY, {
    'package.json': '{"private": true}',
    'packages/items/package.json': manifest('items', 'v1.2.0', { engines: { node: '>=20' } }),
    'packages/roles/package.json': manifest('roles'),
    'node_modules/items/package.json': manifest('items'),
  })
  const versionInfo = { packageName: REPOSITORY, version: '1.2.0', commitSha }
  const resolved = await client.resolvePackage(items, { packageId: 'items' }, signal)
  expect(resolved).toEqual({ kind: 'success', value: { subdirectory: 'packages/items', versionInfo } })
  const folder = emptyFolder()
  const fetched = await client.fetchPackageInto(items, versionInfo, folder, signal)
  expect(fetched).toMatchObject({ kind: 'success', value: { integrity: expect.stringMatching(/^sha512-/) } })
  expect(readdirSync(join(folder, 'packages'))).toEqual(['items', 'roles'])
  // Resolving reads the archive and fetching reads it again; the single request shows that the
  // transport remembered the first answer.
  expect(requests.filter((request) => request.startsWith('codeload'))).toHaveLength(1)
})

/**
 * The tables are built before any commit exists, so its sha can only be matched by type.
 */
const commit = { repository: REPOSITORY, commitSha: expect.any(String) }
const manifests = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`p${index}/package.json`, manifest('items')]))

test.each([
  [
    'nowhere',
    { 'package.json': manifest('roles') },
    { kind: 'packageIdNotInRepository', ...commit, packageId: 'items' },
    'was not found in',
  ],
  [
    'in two folders',
    { 'package.json': manifest('items'), ...manifests(1) },
    undefined,
    'in several directories of https://github.test/acme/items: (root), p0',
  ],
  ['among too many folders', manifests(21), undefined, 'has 21 folders that could hold the package'],
])('a package that is %s is refused', async (_, files, reason, message) => {
  const github = await startGitHub()
  github.commit(REPOSITORY, files)
  const resolved = await github.client.resolvePackage(items, { packageId: 'items' }, signal)
  // Where the table gives no reason nothing is spread in, and toEqual then fails if the error has
  // one.
  expect(resolved).toEqual({
    kind: 'failure',
    error: { message: expect.stringContaining(message), ...(reason && { reason }) },
  })
})

/**
 * The required version is so high that the running program stays too old for it.
 */
const future = manifest('items', '1.0.0', { engines: { kvxvarn: '>=2999.1.1' } })

test.each([
  [
    'has no manifest',
    {},
    {},
    { kind: 'noPackageJson', ...commit, commitOrigin: 'defaultBranchHead', path: 'package.json' },
  ],
  [
    'needs a newer program',
    { 'package.json': future },
    {},
    { kind: 'varnVersionUnsupported', ...commit, required: '2999.1.1' },
  ],
  ['was never pushed', {}, { commitSha: COMMIT }, { kind: 'noPackageJson', commitSha: COMMIT, commitOrigin: 'named' }],
])('a commit that %s is refused', async (_, files, named, reason) => {
  const github = await startGitHub()
  github.commit(REPOSITORY, files)
  // Without a commitSha the head of the default branch is read; commitOrigin tells that apart from
  // a commit that was named.
  expect(await github.client.resolvePackage({ ...items, ...named }, {}, signal)).toMatchObject(refusal(reason))
})

test('a named commit must hold a version in the range', async () => {
  const github = await startGitHub()
  const commitSha = github.commit(REPOSITORY, packageFiles('1.0.0'))
  // The commit is named in capitals, but the result must carry the sha as it was pushed.
  const resolve = (range: string) =>
    github.client.resolvePackage({ ...items, commitSha: commitSha.toUpperCase() }, { range }, signal)
  expect(await resolve('*')).toMatchObject({ value: { versionInfo: { commitSha, version: '1.0.0' } } })
  const reason = { kind: 'commitVersionOutsideRange', repository: REPOSITORY, commitSha, version: '1.0.0', range: '^2' }
  expect(await resolve('^2')).toMatchObject(refusal(reason))
})

// A global header does not count as an entry, so the last archive is empty. Its record starts with
// its own length: '13 comment=x' and the line break are 13 characters.
test.each<[string, readonly ArchivePart[], string]>([
  ['two top folders', [{ path: 'a/x' }, { path: 'b/x' }], 'GitHub archive has multiple root directories'],
  ['a hard link', [{ path: 'a/x' }, { path: 'a/l', type: 'Link', linkpath: 'a/x' }], 'Unsupported archive entry type'],
  [
    'no entries',
    [{ path: 'head', type: 'GlobalExtendedHeader', content: '13 comment=x\n' }],
    'GitHub archive is empty',
  ],
])('an archive with %s is refused and nothing of it written', async (_, parts, message) => {
  const { client } = await startGitHub(
    answering('/tar.gz/', { kind: 'answer', status: 200, chunks: [archiveOf(parts)] }),
  )
  const folder = emptyFolder()
  // No integrity is given, so no digest is compared and the refusal comes from the contents.
  const fetched = await client.fetchPackageInto(items, { commitSha: COMMIT }, folder, signal)
  expect(fetched).toEqual({ kind: 'failure', error: { message: expect.stringContaining(message) } })
  expect(readdirSync(folder)).toEqual([])
})

test('an archive that differs from its pin is not unpacked', async () => {
  const github = await startGitHub()
  const commitSha = github.commit(REPOSITORY, packageFiles('1.0.0'))
  const folder = emptyFolder()
  // A sha512 digest takes 88 characters in base64 and this pin has 4, so no archive can match it.
  const fetched = await github.client.fetchPackageInto(items, { commitSha, integrity: 'sha512-eA==' }, folder, signal)
  expect(fetched).toMatchObject(brokenProtocol(expect.stringContaining('Integrity checksum failed')))
  expect(readdirSync(folder)).toEqual([])
})

function emptyFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'varn-github-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}
