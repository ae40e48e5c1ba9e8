/*
 * Opens and saves a small project against package servers started anew for each test, to check how
 * remote packages are pinned, cached and fetched. Unless a test passes a repository or pins along,
 * openings share only what lies on disk: the lock file and the cache folder. The request list of
 * the servers shows which loads went to the network.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { loadProject, saveProject } from '#core/editing/packages/project-commands.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { Result } from '#core/values/result.ts'
import { type PackageServers, startPackageServers } from '#fixtures/package-servers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { filesIn, savedProjectFolder, writeFilesIn } from '#fixtures/project-folders.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { composeRemotePackageAccess } from '#host/packages/remote-package-access.ts'
import { createProjectFolderRepository } from './project-folder-repository.ts'
import { readProjectLockFile } from './project-lock-file.ts'

/**
 * Holds the package cache of the running test.
 */
let folder = ''
/**
 * The path of the project folder, which the load and save commands take as the project's id.
 */
let id = ''
let servers: PackageServers

/** The game needs "items" from the registry, and that "base" from a repository. */
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varn-remote-'))
  servers = await startPackageServers()
  // One test closes the servers itself, so this close must bear being the second one.
  onTestFinished(() => servers.close())
  const manifest = (content: object) => ({ 'package.json': JSON.stringify({ version: '1.0.0', ...content }) })
  // The project does not mention `base`: a load learns of it only once `items` has been read.
  servers.publish(manifest({ id: 'items', name: 'Items', dependencies: { base: 'github:acme/base@^1.0.0' } }))
  servers.tag('acme/base', 'v1.0.0', manifest({ id: 'base', name: 'Base' }))
  const source = { kind: 'npm', packageName: 'items' }
  id = await savedProjectFolder(buildProject({ game: { dependencies: [{ packageId: 'items', source }] } }))
})
afterEach(() => {
  for (const path of [folder, id]) rmSync(path, { recursive: true, force: true })
})

type ReadingOptions = { readonly withNetwork?: boolean; readonly knownPins?: readonly ProjectLockEntry[] }

/** A command of its own, as far as the project and the network go. */
function openRepository({ withNetwork = true, knownPins }: ReadingOptions = {}) {
  // The cache root is split off because the repository gets it in any case, the operations only
  // with network.
  const { cacheRoot: remoteCacheRoot, ...operations } = composeRemotePackageAccess(smallCatalog, {
    ...servers,
    cacheRoot: join(folder, 'cache'),
  })
  // Spreading `false` adds nothing, so without network the repository simply lacks the operations.
  return createProjectFolderRepository({ remoteCacheRoot, ...(withNetwork && operations), knownPins })
}

async function open(repository = openRepository()) {
  // A load that fails outright ends the test here; errors beside a project that did open come back
  // as diagnostics.
  const loaded = Result.unwrap(await loadProject({ repository, id, catalog: smallCatalog }))
  return { ...loaded.data, repository, diagnostics: loaded.diagnostics }
}

async function openAndSave() {
  const opened = await open()
  // The spread hands over the very repository that did the load, so the save knows what was read.
  Result.unwrap(await saveProject({ ...opened, id }))
  return opened
}

const pins = () => Result.unwrap(readProjectLockFile(id)).map(({ packageId }) => packageId)

test('packages without a pin are fetched and pinned; from then on the project opens without network', async () => {
  const { project, hasUnsavedLockEntries, diagnostics } = await openAndSave()
  expect(project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game', 'items', 'base'])
  expect(hasUnsavedLockEntries).toBe(true)
  expect(diagnostics).toMatchObject([
    { code: 'unpinned_dependency', metadata: { packageId: 'items', pinned: 'items@1.0.0', dependedBy: 'game' } },
    { code: 'unpinned_dependency', metadata: { packageId: 'base', dependedBy: 'items' } },
  ])
  // `items` was pinned first, yet `base` comes first in the file: the stored order is not the
  // order of discovery.
  expect(pins()).toEqual(['base', 'items'])

  // The first load has made its requests by now, so an equal count later proves that the second
  // made none.
  const asked = servers.requests.length
  const again = await open()
  expect(again.project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game', 'items', 'base'])
  expect(again).toMatchObject({ hasUnsavedLockEntries: false, diagnostics: [] })
  expect([...again.remoteCacheFetchedAtByPackageId.keys()]).toEqual(['items', 'base'])
  expect(servers.requests).toHaveLength(asked)
})

test('a project opens and is saved without a package that cannot be had now, and keeps all pins', async () => {
  await openAndSave()
  const before = filesIn(id)
  // Cache and servers both have to go, since either could still supply the packages.
  rmSync(join(folder, 'cache'), { recursive: true })
  await servers.close()
  const { project, diagnostics } = await openAndSave()
  // `base` is missing too but gets no diagnostic: only `items` declares it, and that was never
  // read.
  expect(project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game'])
  expect(diagnostics).toMatchObject([
    {
      severity: 'error',
      code: 'remote_dependency_unavailable',
      message: expect.stringMatching(
        /^Remote dependency package "items" could not be loaded: .* \(depended on by "game"\)$/,
      ),
    },
  ])
  expect(filesIn(id)).toEqual(before)
})

test('a package whose cached files a power cut has emptied is fetched anew', async () => {
  await openAndSave()
  const manifest = join(folder, 'cache/npm/items/1.0.0/package.json')
  writeFileSync(manifest, '')
  // Without operations nothing can mend the entry, so `items` stays out, and `base` with it
  // although its own cached files are whole.
  const unfetched = await open(openRepository({ withNetwork: false }))
  expect(unfetched.project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game'])
  // The pin is in the lock file already, so fetching the package again brings no warning about a
  // new one.
  const { project, diagnostics } = await open()
  expect(project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game', 'items', 'base'])
  expect(diagnostics).toEqual([])
})

test('a load without network operations reads the cache alone', async () => {
  // Nothing was saved before, so the lock file holds no pin, and without a resolver none can be
  // found.
  const opened = await open(openRepository({ withNetwork: false }))
  expect(opened.diagnostics).toMatchObject([{ message: expect.stringContaining('project-lock.json pins no version') }])
  expect(servers.requests).toEqual([])
})

test('a project that is open keeps the packages that its folder does not pin, without a request', async () => {
  // Opened but not saved: the packages are in the cache, while their pins exist in memory alone.
  const { lockEntries: knownPins } = await open()
  const asked = servers.requests.length
  const again = await open(openRepository({ withNetwork: false, knownPins }))
  expect(again.project.packages.toArray().map((pkg) => pkg.id)).toEqual(['game', 'items', 'base'])
  expect(again).toMatchObject({ lockEntries: knownPins, hasUnsavedLockEntries: true })
  expect(servers.requests).toHaveLength(asked)
})

test.each([
  ['address', /"tarballUrl": "[^"]*"/, '"tarballUrl": "https://evil.test/x"', 'https://evil.test/x'],
  ['content', /"integrity": "[^"]*"/, `"integrity": "sha512-${'A'.repeat(86)}=="`, 'Integrity checksum failed'],
])('a package whose %s is no longer what the project pins stays out', async (_, pinned, other, told) => {
  await openAndSave()
  // The cache has to go so that the changed pin is used for a fetch.
  rmSync(join(folder, 'cache'), { recursive: true })
  const lock = filesIn(id)['project-lock.json'] ?? ''
  // The patterns have no global flag, so only the first match changes and exactly one diagnostic
  // is expected.
  writeFilesIn(id, { 'project-lock.json': lock.replace(pinned, other) })
  const { diagnostics } = await open()
  expect(diagnostics).toMatchObject([{ message: expect.stringContaining(told) }])
  // The message may tell the address, but no request may have gone out for it.
  expect(servers.requests.filter((request) => request.includes('evil'))).toEqual([])
})
