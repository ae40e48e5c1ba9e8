import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import { Result } from '#core/values/result.ts'
import { type PackageServers, startPackageServers } from '#fixtures/package-servers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { composeRemotePackageAccess } from '#host/packages/remote-package-access.ts'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import { loadProjectFolder } from './load-project-folder.ts'

let cacheRoot = ''
let projectDir = ''
let servers: PackageServers

beforeEach(async () => {
  cacheRoot = mkdtempSync(join(tmpdir(), 'varn-cache-'))
  servers = await startPackageServers()
  const manifest = (id: string, dependencies = {}) => JSON.stringify({ id, name: id, version: '1.0.0', dependencies })
  servers.publish({ 'package.json': manifest('items', { maps: 'github:acme/maps@^1.0.0' }) })
  servers.tag('acme/maps', 'v1.0.0', { 'package.json': manifest('maps') })
  const dependencies = [{ packageId: 'items', source: { kind: 'npm', packageName: 'items' } }]
  projectDir = await savedProjectFolder(buildProject({ game: { dependencies } }))
})
afterEach(async () => {
  await servers.close()
  for (const folder of [cacheRoot, projectDir]) rmSync(folder, { recursive: true, force: true })
})

async function load() {
  const access = composeRemotePackageAccess(smallCatalog, { ...servers, cacheRoot })
  const { data, diagnostics } = Result.unwrap(
    await loadProjectFolder(projectDir, smallCatalog, { ...access, remoteCacheRoot: cacheRoot }),
  )
  const codes = diagnostics.map(({ code, message }) => `${code}: ${message}`)
  return { ...data, ids: data.project.packages.toArray().map(({ id }) => id), codes }
}

test('packages without pins are fetched with what they need, then load without network for as long as they are cached', async () => {
  const first = await load()
  expect(first).toMatchObject({
    ids: ['game', 'items', 'maps'],
    hasUnsavedLockEntries: true,
    codes: [expect.stringContaining('(items@1.0.0)'), expect.stringContaining('(acme/maps@')],
  })
  const { project, lockEntries } = first
  await saveProjectFolder({ project, projectDir, lockEntries, assertAuthorized() {} })

  const asked = servers.requests.length
  await servers.close()
  expect(await load()).toMatchObject({ ids: ['game', 'items', 'maps'], lockEntries, codes: [] })
  expect(servers.requests).toHaveLength(asked)

  rmSync(cacheRoot, { recursive: true })
  const without = await load()
  expect(without).toMatchObject({
    ids: ['game'],
    lockEntries,
    codes: [expect.stringMatching(/^remote_dependency_unavailable: .*"items".*\(depended on by "game"\)$/)],
  })
  expect(ProjectLock.planForSave(without.project, without.lockEntries).retainedLockEntries).toEqual(lockEntries)
})
