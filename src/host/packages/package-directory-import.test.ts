import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { PackageLoadReply } from '#core/contract/package-channels.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { createPackageDirectoryImporter } from './package-directory-import.ts'

let root = ''
let packagesDir = ''

beforeEach(() => {
  root = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-import-')))
  packagesDir = join(root, 'packages')
  mkdirSync(packagesDir)
})
afterEach(() => rmSync(root, { recursive: true }))

function write(id: string, dependencies: Readonly<Record<string, string>> = {}): void {
  mkdirSync(join(packagesDir, id))
  const manifest = { id, name: id, version: '1.0.0', dependencies }
  writeFileSync(join(packagesDir, id, 'package.json'), JSON.stringify(manifest))
}

const importer = createPackageDirectoryImporter({ catalog: async () => smallCatalog })

const load = (selectedPackageDirectoryName: string, authorizedPackagesRoot = packagesDir) =>
  importer.loadFromDirectory({ authorizedPackagesRoot, selectedPackageDirectoryName })

const codesOf = (reply: PackageLoadReply) =>
  reply.kind === 'failed' ? reply.errors.map(({ localization }) => localization?.messageKey.split('.').at(-1)) : []

test('a package comes with those beside it that it needs, each once, also in a circle', async () => {
  write('shop', { items: '*', maps: 'npm:maps@^1.0.0' })
  write('items', { shop: '*' })
  write('other')
  expect(await load('shop')).toEqual({
    kind: 'loaded',
    packages: [expect.objectContaining({ id: 'shop' }), expect.objectContaining({ id: 'items' })],
    importedPackageId: 'shop',
    sourcePaths: { shop: join(packagesDir, 'shop'), items: join(packagesDir, 'items') },
    warnings: [],
  })
})

test('a damaged package beside it is in nobody’s way, and is told when it is missing', async () => {
  write('shop', { items: '*' })
  write('other')
  mkdirSync(join(packagesDir, 'items'))
  writeFileSync(join(packagesDir, 'items/package.json'), '{')
  expect(await load('other')).toMatchObject({ kind: 'loaded' })
  expect(await load('shop')).toMatchObject({
    errors: [
      {
        message:
          'Reachable dependency package not found or failed to load metadata: "items" (depended by "shop"); a spec ' +
          'without a prefix names a package of the same packages folder, so if "items" is an npm package, write its ' +
          'spec as "npm:<npm package name>@<version range>"',
        localization: { params: { packageId: 'items', dependedBy: 'shop' } },
      },
    ],
    warnings: [{ message: expect.stringContaining(join('items', 'package.json')) }],
  })
  expect(await load('items')).toMatchObject({ kind: 'failed', errors: [{ kind: 'parse_error' }] })
})

test('a dependency that cannot be read as one is named', async () => {
  write('shop', { 'a b': '*', items: 'npm:Not a name' })
  expect(codesOf(await load('shop'))).toEqual(['dependencyKeyInvalid', 'dependencySpecInvalid'])
})

test('a choice that is no package of a packages folder is refused', async () => {
  write('items')
  mkdirSync(join(root, 'Packages/empty'), { recursive: true })
  mkdirSync(join(packagesDir, 'empty'))
  const refusals = [
    await load('empty', join(root, 'Packages')),
    await load('a/b'),
    await load('..'),
    await load('empty'),
    await load('items', join(root, 'gone/packages')),
  ]
  expect(refusals.flatMap(codesOf)).toEqual([
    'notInPackagesFolder',
    'invalidFolderName',
    'invalidFolderName',
    'packageJsonMissing',
    'readRootChanged',
  ])
})

test('nothing is read through a link out of the packages folder', async () => {
  mkdirSync(join(root, 'private'))
  writeFileSync(join(root, 'private/package.json'), JSON.stringify({ id: 'items', name: 'Items', version: '1.0.0' }))
  symlinkSync(join(root, 'private'), join(packagesDir, 'items'))
  expect(await load('items')).toMatchObject({ kind: 'failed' })
})
