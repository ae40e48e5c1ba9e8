/*
 * Runs the composed access to remote packages against local package servers and a real cache
 * folder on disk. Tests publish or tag a package, resolve and fetch it through the handlers or a
 * pin, and then look at the reply, the cache files and the list of requests. Each test gets a
 * fresh cache folder, while several accesses opened within a test share it. What a later access
 * finds without a request must therefore come from the disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { archiveOf } from '#fixtures/archive.ts'
import { type PackageFiles, type PackageServersOptions, startPackageServers } from '#fixtures/package-servers.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { ReadBoundary } from '#host/files/read-boundary.ts'
import { lookupRemoteCacheEntry } from './cache/cache-lookup.ts'
import { composeRemotePackageAccess } from './remote-package-access.ts'

/**
 * Set anew before each test, so the helpers below read it when they are called and not when they
 * are defined.
 */
let cacheRoot = ''

beforeEach(() => {
  // The folder 'packages' itself is not created here; only its parent exists. That parent can
  // serve as the data folder, and a test may still create the cache folder itself.
  cacheRoot = join(mkdtempSync(join(tmpdir(), 'varn-cache-')), 'packages')
})
afterEach(() => {
  // Removes the temporary parent, and the cache with it.
  rmSync(dirname(cacheRoot), { recursive: true })
  vi.unstubAllEnvs()
})

/**
 * Nobody aborts this one. A test about cancelling passes a signal of its own.
 */
const { signal } = new AbortController()

async function startSources(options?: PackageServersOptions) {
  const servers = await startPackageServers(options)
  onTestFinished(() => servers.close())
  // Each call of open() composes new clients, which remember no earlier answers, over the same
  // servers and the same cache folder.
  return { ...servers, open: () => composeRemotePackageAccess(smallCatalog, { ...servers, cacheRoot }) }
}

type Access = ReturnType<typeof composeRemotePackageAccess>

const manifest = (id: string, version: string) => JSON.stringify({ id, name: 'Items', version })

const packageFiles = (id: string, version: string, more: PackageFiles = {}): PackageFiles => ({
  'package.json': manifest(id, version),
  ...more,
})

/**
 * Resolving must succeed here, but the result of the fetch is returned as it is, so that a test
 * can also expect a failure.
 */
const install = async ({ handlers }: Access, packageName: string, keepPinned: readonly ProjectLockEntry[] = []) => {
  const wanted = { source: { kind: 'npm', packageName }, range: undefined } as const
  return handlers.fetch(Result.unwrap(await handlers.resolve(wanted, signal)), { signal, keepPinned })
}

/**
 * The lookup runs inside a read boundary entered for the cache folder, and it sends no request, so
 * it shows the state of the disk alone.
 */
const lookUp = (entry: ProjectLockEntry) =>
  ReadBoundary.enter(cacheRoot, [], () => lookupRemoteCacheEntry(cacheRoot, entry))

const cachedText = (path: string) => readFileSync(join(cacheRoot, path), 'utf8')

test('a package that was fetched once is there without network, for its pin and for an installation', async () => {
  const { publish, requests, open } = await startSources()
  publish(packageFiles('items', '1.2.0'), '@acme/items')
  const { package: pkg, lockEntry } = Result.unwrap(await install(open(), '@acme/items'))
  expect(pkg).toMatchObject({ id: 'items', version: '1.2.0', source: { kind: 'npm', packageName: '@acme/items' } })
  expect(lockEntry).toMatchObject({ packageId: 'items', version: '1.2.0', packageName: '@acme/items' })

  // Everything up to here may use the network. The count is compared again after the lookup, the
  // pinned fetch and the installation from the pin.
  const asked = requests.length
  expect(lookUp(lockEntry)).toMatchObject({ value: { kind: 'hit' } })
  const { fetchPinnedRemotePackage, handlers } = open()
  const recordedIntegrity = lockEntry.integrity
  expect(await fetchPinnedRemotePackage(cacheRoot, lockEntry)).toEqual(Result.success({ recordedIntegrity }))
  // The lock entry itself is passed as the artifact, and the same entry must come back.
  expect(await handlers.fetch(lockEntry, { signal })).toMatchObject({ value: { lockEntry } })
  expect(requests).toHaveLength(asked)
  // Unpacking happens in the staging folder, and a finished fetch must leave nothing behind there.
  expect(readdirSync(join(cacheRoot, 'staging'))).toEqual([])
})

test('a declaration is met from the folder of its package in a repository, and pinned', async () => {
  const { tag, open } = await startSources()
  // The repository has no package.json at its root. Since the source names no folder,
  // 'packages/items' can only be found by searching for the package id.
  const commitSha = tag('acme/game', 'v2.1.0', { 'packages/items/package.json': manifest('items', '2.1.0') })
  const resolve = open().beginUnlockedRemotePackageResolution()
  const source = { kind: 'github', owner: 'acme', repo: 'game' } as const
  const pin = Result.unwrap(await resolve(cacheRoot, PackageId.trusted('items'), source, '^2.0.0'))
  expect(pin).toMatchObject({ packageId: 'items', version: '2.1.0', subdirectory: 'packages/items', commitSha })
  // The entry covers the repository at one commit, below owner, repository and version. The
  // subdirectory is not part of this path.
  expect(lookUp(pin)).toMatchObject({
    value: { kind: 'hit', packageCacheDir: join(cacheRoot, 'git/acme/game/2.1.0', commitSha) },
  })
})

test('links of a repository keep out only the packages that they are parts of', async () => {
  const files = {
    'package.json': manifest('items', '1.0.0'),
    'packages/roles/package.json': manifest('roles', '1.0.0'),
  }
  // All links point out of the repository. One lies beside the root package's files, and two lie
  // inside 'packages/roles', of which only 'instances' is expected to make that package fail.
  const linkAt = (path: string) => ({ path: `game/${path}`, type: 'SymbolicLink', linkpath: '../../x' }) as const
  const archive = archiveOf([
    linkAt('docs'),
    ...Object.entries(files).map(([path, content]) => ({ path: `game/${path}`, content })),
    linkAt('packages/roles/README.md'),
    linkAt('packages/roles/instances'),
  ])
  const { tag, open } = await startSources({
    // Replaces just the archive download with the one that has links in it. For other requests the
    // function returns undefined.
    answer: (request) =>
      request.includes('/tar.gz/') ? { kind: 'answer', status: 200, chunks: [archive] } : undefined,
  })
  const commitSha = tag('acme/game', 'v1.0.0', files)
  const { handlers } = open()
  // Without an argument this asks for the package at the root, otherwise for the one in the given
  // folder of the same commit.
  const fetch = async (subdirectory?: string) => {
    const source = { kind: 'github', owner: 'acme', repo: 'game', ...(subdirectory && { subdirectory }) } as const
    return handlers.fetch(Result.unwrap(await handlers.resolve({ source, range: '1' }, signal)), { signal })
  }
  expect(await fetch()).toMatchObject({ value: { package: { id: 'items' } } })
  // Neither link of that folder was written to disk, although the root package was accepted.
  expect(readdirSync(join(cacheRoot, 'git/acme/game/1.0.0', commitSha, 'packages/roles'))).toEqual(['package.json'])
  // README.md is a link as well and comes earlier in the archive, yet the expected message names
  // 'instances'.
  const message = expect.stringMatching(/^packages\/roles\/instances .* A package cannot hold symbolic links$/)
  expect(await fetch('packages/roles')).toMatchObject({ error: { errors: [{ message }] } })
})

test('a tag whose package declares another version is refused', async () => {
  const { tag, open } = await startSources()
  // The tag says 2.0.0 and the package.json says 1.0.0.
  tag('acme/items', 'v2.0.0', packageFiles('items', '1.0.0'))
  const { handlers } = open()
  const wanted = { source: { kind: 'github', owner: 'acme', repo: 'items' }, range: '2' } as const
  const message =
    'Package version mismatch: resolved 2.0.0 but the package.json declares 1.0.0 ' +
    "(the tag's semver must match the version field of the repository's package.json)"
  // Resolving goes by the tag and succeeds. The difference shows when the fetched package is
  // loaded with 2.0.0 as its expected version.
  const artifact = Result.unwrap(await handlers.resolve(wanted, signal))
  expect(await handlers.fetch(artifact, { signal })).toEqual(Result.failure({ errors: [{ message }], warnings: [] }))
})

test('a pin that leads away from the registry is not followed', async () => {
  const { requests, open } = await startSources()
  const tarballUrl = 'https://elsewhere.test/items-1.0.0.tgz'
  // The integrity need not match any archive, because the address is compared before anything is
  // downloaded.
  const pin = { packageId: PackageId.trusted('items'), version: '1.0.0', integrity: 'sha512-A', packageName: 'items' }
  expect(await open().fetchPinnedRemotePackage(cacheRoot, { sourceKind: 'npm', ...pin, tarballUrl })).toEqual(
    Result.failure({
      kind: 'tarballUrlUnverified',
      tarballUrl,
      expectedUrl: 'https://registry.test/items/-/items-1.0.0.tgz',
    }),
  )
  // The refusal must come before the first request, not after a download from the other host.
  expect(requests).toEqual([])
})

test('without a registry its packages are refused with where to set one, unless they are cached', async () => {
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0'))
  // Puts the package into the cache while a registry is still there.
  const { lockEntry } = Result.unwrap(await install(open(), 'items'))
  // Without settings, the data folder is found through the environment, so it is pointed at the
  // parent of this test's cache.
  vi.stubEnv('VARN_DATA_HOME', dirname(cacheRoot))
  vi.stubEnv('KVX_PACKAGE_REGISTRY', '')
  // No hosts are passed, so the address of the registry is read from the environment and
  // settings.json. When that fails, a client that refuses takes the registry's place.
  const { handlers, fetchPinnedRemotePackage } = composeRemotePackageAccess(smallCatalog)
  expect(await fetchPinnedRemotePackage(cacheRoot, lockEntry)).toMatchObject({ kind: 'success' })
  const wanted = { source: { kind: 'npm', packageName: 'items' }, range: undefined } as const
  expect(await handlers.resolve(wanted, signal)).toMatchObject({
    error: { message: expect.stringMatching(/"packageRegistry" in .*settings\.json, or KVX_PACKAGE_REGISTRY,/) },
  })
})

/** The same version again, from a registry that does not keep to what it has published. */
async function republish(files: PackageFiles, keepPinned: readonly ProjectLockEntry[] = []) {
  // Every call starts servers of its own but keeps the test's cache folder, so 1.0.0 of 'items'
  // can arrive with other contents than before.
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0', files))
  return Result.unwrap(await install(open(), 'items', keepPinned))
}

test('a package stays as it is while a pin needs it, and gives way to another release of its version otherwise', async () => {
  const path = 'npm/items/1.0.0/README.md'
  const { lockEntry: first } = await republish({ 'README.md': 'first' })
  // The pin of the first archive is to be kept, so the second fetch succeeds but must leave the
  // cached files alone.
  const { lockEntry: second } = await republish({ 'README.md': 'second' }, [first])
  expect(second.integrity).not.toBe(first.integrity)
  expect(cachedText(path)).toBe('first')
  expect(lookUp(first)).toMatchObject({ value: { kind: 'hit' } })
  // The entry is whole but belongs to the first archive, which is told apart from a miss.
  expect(lookUp(second)).toMatchObject({ value: { kind: 'unmatched' } })
  // The same contents again, now with no pin to keep, so the entry is replaced.
  await republish({ 'README.md': 'second' })
  expect(cachedText(path)).toBe('second')
  expect(lookUp(second)).toMatchObject({ value: { kind: 'hit' } })
  expect(readdirSync(join(cacheRoot, 'staging'))).toEqual([])
})

test('the same files in another archive only get another marker', async () => {
  const { lockEntry: first } = await republish({ a: '1', b: '2' })
  // A folder that was swapped for a newly unpacked one would have another inode. An equal number
  // shows that the entry stayed in place.
  const inode = statSync(join(cacheRoot, 'npm/items/1.0.0')).ino
  // Only the order of the files differs. That changes the bytes of the archive and so its
  // integrity, but not what is unpacked.
  const { lockEntry: second } = await republish({ b: '2', a: '1' })
  expect(second.integrity).not.toBe(first.integrity)
  expect(lookUp(second)).toMatchObject({ value: { kind: 'hit' } })
  expect(statSync(join(cacheRoot, 'npm/items/1.0.0')).ino).toBe(inode)
})

test('an entry that was damaged is fetched anew, and a package cannot bring its own marker', async () => {
  // The package ships a file with the name of the marker. The lookup still hits, so the marker in
  // the entry is the one that the cache wrote.
  const { lockEntry } = await republish({ '.varn-package.json': '{}', 'README.md': 'text' })
  expect(lookUp(lockEntry)).toMatchObject({ value: { kind: 'hit' } })
  const entry = join(cacheRoot, 'npm/items/1.0.0')
  // A lone brace is no valid JSON, so the marker cannot be read, and a file of the package is gone
  // too.
  writeFileSync(join(entry, '.varn-package.json'), '{')
  rmSync(join(entry, 'README.md'))
  expect(lookUp(lockEntry)).toMatchObject({ value: { kind: 'miss' } })
  // Fetching the same version again must repair the entry instead of taking the damaged folder for
  // a finished one.
  await republish({ '.varn-package.json': '{}', 'README.md': 'text' })
  expect(lookUp(lockEntry)).toMatchObject({ value: { kind: 'hit' } })
  expect(existsSync(join(entry, 'README.md'))).toBe(true)
})

test('whoever cancels gets no damaged package in place of a whole one', async () => {
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0', { 'README.md': 'text' }))
  const { handlers } = open()
  const wanted = { source: { kind: 'npm', packageName: 'items' }, range: undefined } as const
  const artifact = Result.unwrap(await handlers.resolve(wanted, signal))
  await handlers.fetch(artifact, { signal })
  // The file still exists but is empty now, so the entry no longer holds what was fetched.
  writeFileSync(join(cacheRoot, 'npm/items/1.0.0/README.md'), '')
  // Repairing needs a download, which the aborted signal forbids. The reply must be a failure and
  // not the damaged package.
  expect(await handlers.fetch(artifact, { signal: AbortSignal.abort() })).toMatchObject({ kind: 'failure' })
})

test('two operations may fetch one package at the same time', async () => {
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0'))
  // The two accesses share no clients, only the cache folder, where both want to put the same
  // entry.
  const fetched = await Promise.all([install(open(), 'items'), install(open(), 'items')])
  expect(fetched.map(({ kind }) => kind)).toEqual(['success', 'success'])
})

test('an operation that must stop leaves nothing in the cache', async () => {
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0'))
  const { handlers } = open()
  const wanted = { source: { kind: 'npm', packageName: 'items' }, range: undefined } as const
  const artifact = Result.unwrap(await handlers.resolve(wanted, signal))
  let asked = 0
  // Lets the first two checks pass and throws at the third, so the operation stops after its work
  // has begun.
  const assertAuthorized = () => {
    asked += 1
    if (asked === 3) throw new Error('The window is gone')
  }
  await expect(handlers.fetch(artifact, { signal, assertAuthorized })).rejects.toThrow('The window is gone')
  // The staging folder shows that work had started. There is no 'npm' folder, so nothing was moved
  // to its place.
  expect(readdirSync(cacheRoot)).toEqual(['staging'])
  expect(readdirSync(join(cacheRoot, 'staging'))).toEqual([])
})

test('a cache that cannot be written fails the fetch and nothing else', async () => {
  const { publish, open } = await startSources()
  publish(packageFiles('items', '1.0.0'))
  mkdirSync(cacheRoot)
  // A file now lies where the staging folder belongs, so nothing can be unpacked.
  writeFileSync(join(cacheRoot, 'staging'), '')
  expect(await install(open(), 'items')).toMatchObject({
    error: { errors: [{ message: expect.stringContaining(`The package cache in ${cacheRoot} could not be changed`) }] },
  })
})
