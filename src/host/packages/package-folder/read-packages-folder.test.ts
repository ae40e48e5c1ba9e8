import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { ReadBoundary } from '#host/files/read-boundary.ts'
import { listFolder } from './folder-rules.ts'
import { readPackageManifest, readPackagesFolder } from './read-packages-folder.ts'

let packagesDir = ''

beforeEach(() => {
  packagesDir = mkdtempSync(join(tmpdir(), 'varn-packages-'))
})
afterEach(() => rmSync(packagesDir, { recursive: true }))

const read = () =>
  ReadBoundary.enter(packagesDir, [], () => readPackagesFolder(packagesDir, Result.unwrap(listFolder(packagesDir))))

function addManifest(folder: string, members: object): void {
  mkdirSync(join(packagesDir, folder))
  const manifest = { id: folder, name: folder, version: '1.0.0', ...members }
  writeFileSync(join(packagesDir, folder, 'package.json'), JSON.stringify(manifest))
}

test('a damaged folder gives the packages that are in order, and names every fault', () => {
  addManifest('a', {})
  addManifest('b', { id: 'a' })
  addManifest('Foo', { id: 'foo' })
  addManifest('c', { license: 'MIT' })
  addManifest('d', { id: 'd e' })
  addManifest('e', { id: '...' })
  mkdirSync(join(packagesDir, 'f/domain-types'), { recursive: true })
  writeFileSync(join(packagesDir, 'f/domain-types/dt_Item.json'), '{}')
  writeFileSync(join(packagesDir, 'notes.txt'), '')
  const { packageDtos, errors, warnings } = read()
  expect([...packageDtos.keys()]).toEqual(['foo', 'a', '...'])
  expect(errors).toMatchObject([
    {
      kind: 'duplicate_id',
      message: expect.stringContaining('has the ID "a", too'),
      paths: ['a', 'b'].map((name) => join(packagesDir, name)),
    },
    { kind: 'schema_mismatch', message: expect.stringContaining('license') },
    { kind: 'invalid_entry', message: expect.stringMatching(/Details: Invalid package id in .*: it contains spaces$/) },
    { kind: 'invalid_entry', message: expect.stringContaining('has no package.json') },
  ])
  expect(warnings).toMatchObject([
    { localization: { params: { path: join(packagesDir, 'Foo'), expected: 'foo' } } },
    { localization: { params: { path: join(packagesDir, 'b'), expected: 'a' } } },
    { kind: 'unnamed_package_id' },
  ])
})

test('a deleted package closes the project for nobody, whatever the system keeps of its folder', () => {
  for (const [path, name] of [
    ['finder/instances/authored', '.DS_Store'],
    ['explorer', 'Thumbs.db'],
    ['explorer', 'desktop.ini'],
    ['notes/drafts', 'plan.txt'],
  ] as const) {
    mkdirSync(join(packagesDir, path), { recursive: true })
    writeFileSync(join(packagesDir, path, name), '')
  }
  expect(read()).toMatchObject({ errors: [], warnings: [], strays: [join(packagesDir, 'notes')] })
})

test('a published manifest may hold what registries and their tools write', () => {
  addManifest('gems', { license: 'MIT', engines: { node: '>=20' } })
  const manifest = ReadBoundary.enter(packagesDir, [], () =>
    readPackageManifest(join(packagesDir, 'gems'), 'published'),
  )
  expect(manifest).toEqual(Result.success({ id: 'gems', name: 'gems', version: '1.0.0', engines: {} }))
})

test('a manifest of a newer application tells its name and what it needs', () => {
  const engines = { kvxvarn: '>=9999.1.1' }
  addManifest('gems', { engines, layers: [], varn2: { source: { kind: 'cloud' } } })
  expect([...read().packageDtos.values()]).toMatchObject([
    { id: 'gems', manifest: { id: 'gems', name: 'gems', version: '1.0.0', engines } },
  ])
})
