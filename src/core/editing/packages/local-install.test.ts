import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { installBundled, installLocalFilePackage } from './local-install.ts'

const game = PackageId.trusted('game')
const shop = PackageId.trusted('shop')
const chat = PackageId.trusted('chat')

const project = buildProject({ game: {} })
const target = { project, targetPackageId: game, lockEntries: [] }
const fromFolder = { ...target, importedPackageId: shop, sourceKind: 'localFile' } as const
const sourcePaths = { shop: '/work/shop', chat: 'C:\\work\\chat' }

test('a package from a folder comes with its siblings, each from its own folder', () => {
  const packages = buildPackages({ shop: { on: ['chat'] }, chat: {} })
  const installed = Result.unwrap(installLocalFilePackage({ ...fromFolder, packages, sourcePaths }))
  const shopSource = { kind: 'localFile', path: '/work/shop' }
  expect(installed.getPackage(game)?.dependencies.get(shop)).toEqual({ packageId: shop, source: shopSource })
  expect(installed.getPackage(shop)?.source).toEqual(shopSource)
  expect(installed.getPackage(shop)?.dependencies.get(chat)?.source).toEqual({
    kind: 'localFile',
    path: 'C:\\work\\chat',
  })
  const again = installLocalFilePackage({ ...fromFolder, project: installed, packages, sourcePaths })
  expect(Result.unwrap(again)).toBe(installed)
})

test.each<[string, ShortProject, ShortProject, Readonly<Record<string, string>>, object]>([
  ['without a folder', {}, {}, {}, { code: 'localPackage.sourcePathMissing' }],
  ['with a blank folder', {}, {}, { shop: ' ' }, { code: 'emptyPackageSourceField', cause: { packageId: 'shop' } }],
  ['with a relative folder', {}, {}, { shop: 'work/shop' }, { code: 'localPackage.sourcePathNotAbsolute' }],
  [
    'that the project has from elsewhere',
    { shop: { from: 'npm' } },
    {},
    sourcePaths,
    { code: 'localPackage.sourceKindConflict', detail: { kind: 'unreferencedInstalledPackage' } },
  ],
  [
    'that depends on the one to which it is added',
    {},
    { game: {} },
    sourcePaths,
    { code: 'packageInstall.dependencyClosesCycle', detail: { cause: 'newDependency' } },
  ],
])('a package %s is refused', (_, more, needed, paths, refusal) => {
  const packages = buildPackages({ shop: { on: Object.keys(needed) }, ...needed }).slice(0, 1)
  const holder = buildProject({ game: {}, ...more })
  const installed = installLocalFilePackage({ ...fromFolder, project: holder, packages, sourcePaths: paths })
  expect(installed).toMatchObject({ kind: 'failure', error: refusal })
})

test('a feature is kept in the project folder, read-only', async () => {
  const loaded = { packages: buildPackages({ shop: { on: ['chat'] }, chat: {} }), importedPackageId: shop }
  const installed = await installBundled({ ...target, packageId: shop, load: async () => Result.success(loaded) })
  const after = Result.unwrap(installed).project
  expect(after.packages.toArray().map(({ source }) => source.kind)).toEqual(['project', 'bundled', 'bundled'])
  expect(after.getPackage(game)?.dependencies.get(shop)?.source).toEqual({ kind: 'project' })

  const other = await installBundled({ ...target, packageId: chat, load: async () => Result.success(loaded) })
  expect(other).toMatchObject({
    error: { packageId: chat, reason: { kind: 'refused', error: { code: 'packageInstallPlan.bundledIdMismatch' } } },
  })
  const unread = await installBundled({ ...target, packageId: chat, load: async () => Result.failure('unread') })
  expect(unread).toMatchObject({ error: { reason: { kind: 'unloaded', failure: 'unread' } } })
})

test('a feature needs a folder of its own', async () => {
  const packages = buildPackages({ Game: {} })
  const importedPackageId = PackageId.trusted('Game')
  const load = async () => Result.success({ packages, importedPackageId })
  const installed = await installBundled({ ...target, packageId: importedPackageId, load })
  expect(installed).toMatchObject({ error: { reason: { error: { code: 'packageDirectoryName.collision' } } } })
})
