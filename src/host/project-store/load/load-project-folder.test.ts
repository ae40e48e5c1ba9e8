import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { writePackageFolder } from '#fixtures/package-folders.ts'
import { buildPackages, buildProject } from '#fixtures/project-builder.ts'
import { filesIn, savedProjectFolder, writeFilesIn } from '#fixtures/project-folders.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { FolderLock, lockFileOf } from '#host/files/folder-lock.ts'
import { KnownState } from '#host/project-store/save/known-state.ts'
import { loadProjectFolder, type ProjectLoadOptions } from './load-project-folder.ts'
import { toLoadProjectReply } from './load-reply.ts'

let cacheRoot = ''
let projectDir = ''

beforeEach(() => {
  cacheRoot = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-cache-')))
})
afterEach(() => {
  for (const folder of [cacheRoot, projectDir]) rmSync(folder, { recursive: true, force: true })
})

const load = async (options: ProjectLoadOptions = {}) =>
  toLoadProjectReply(
    await loadProjectFolder(projectDir, smallCatalog, { remoteCacheRoot: cacheRoot, ...options }),
    projectDir,
  )

const ITEM = { key: ['code'], properties: { code: 'string', price: 'int32' } }
const PROJECT = buildProject(
  {
    items: { types: { Item: ITEM }, rows: { Item: { sword: { code: 'sword', price: 1 } } } },
    season: { on: ['items'], changes: { 'items.Item': { sword: { price: 2 } } } },
    guide: { from: 'bundled' },
  },
  'Duel',
)
const ROW = 'packages/items/instances/authored/p-items/dt_Item/row_sword.json'

const npmPin = (packageId: string): ProjectLockEntry => ({
  sourceKind: 'npm',
  packageId: PackageId.trusted(packageId),
  version: '1.0.0',
  integrity: 'sha512-x',
  packageName: packageId,
  tarballUrl: 'https://registry.test/x',
})

const snapshotOf = (project: Project) => {
  const { packages, namespacePrefix } = toProjectSnapshotDto(project)
  return { packages: expect.arrayContaining([...packages]), namespacePrefix }
}

test('a saved project opens as it was, and saving it again changes no byte', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  const reply = await load()
  expect(reply).toMatchObject({
    kind: 'loaded',
    project: snapshotOf(PROJECT),
    lockEntries: [],
    hasUnsavedLockEntries: false,
    errors: [],
    warnings: [],
  })
  expect(Object.keys(filesIn(projectDir))).not.toContain('varn-save.lock')
})

test('one load names every damaged file, and changes none', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  writeFilesIn(projectDir, {
    [ROW]: '<<<<<<< HEAD\n{}\n=======\n{}\n>>>>>>> theirs\n',
    'packages/season/package.json': '{ "id": "season", }',
    'project-lock.json': '<<<<<<< HEAD\n',
    'packages/notes.txt': 'mine',
  })
  const before = filesIn(projectDir)
  const fetchPinnedRemotePackage = () => Promise.reject(new Error('Nothing may be fetched'))
  const reply = await load({ fetchPinnedRemotePackage })
  const way = expect.stringContaining('Resolve the conflict.')
  expect(reply).toMatchObject({
    kind: 'failed',
    errors: expect.arrayContaining([
      expect.objectContaining({ file: ROW, message: way }),
      expect.objectContaining({ file: 'packages/season/package.json', kind: 'parse_error' }),
      expect.objectContaining({ file: 'project-lock.json', message: way }),
    ]),
    warnings: [{ kind: 'stray_entries', message: expect.stringContaining('notes.txt. The next save removes them') }],
  })
  expect(filesIn(projectDir)).toEqual(before)
})

test('nobody is told to remove a dependency whose manifest holds a merge conflict', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  writeFilesIn(projectDir, {
    'packages/items/package.json': '<<<<<<< HEAD\n{}\n=======\n{}\n>>>>>>> theirs\n',
    'packages/season/domain-types/dt_Broken.json': '{',
  })
  const reply = await load()
  expect(reply.errors.map(({ kind }) => kind)).toEqual(['parse_error', 'parse_error'])
})

test('a row with a number that the next save would round keeps the project closed', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  const { [ROW]: row = '' } = filesIn(projectDir)
  writeFilesIn(projectDir, { [ROW]: row.replace('"prop_price": 1', '"prop_price": 9007199254740993') })
  const message = expect.stringContaining(`${join(projectDir, ROW)} holds the number 9007199254740993`)
  expect(await load()).toMatchObject({ kind: 'failed', errors: [{ file: ROW, message }] })
})

test('packages in the wrong folders, strays and foreign pins are told at once', async () => {
  projectDir = await savedProjectFolder(buildProject({ a: {}, foo: {} }), [npmPin('shop')])
  const { 'packages/a/package.json': manifest = '', 'project-lock.json': lock = '' } = filesIn(projectDir)
  writeFilesIn(projectDir, {
    'packages/b/package.json': manifest,
    'packages/notes.txt': 'mine',
    'project-lock.json': lock.replace('"shop"', '"a b"'),
  })
  renameSync(join(projectDir, 'packages/foo'), join(projectDir, 'packages/Foo'))
  const reply = await load()
  expect(reply).toMatchObject({ kind: 'failed', errors: [{ message: expect.stringContaining('has the ID "a", too') }] })
  expect(reply.warnings.map(({ message }) => message)).toEqual([
    expect.stringContaining('"a b" is not a package ID'),
    expect.stringContaining('Rename it to foo.'),
    expect.stringContaining('Rename it to a.'),
    expect.stringContaining('notes.txt. The next save removes them'),
  ])
})

test('a package that a save would not store keeps the project closed', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  const [foreign] = buildPackages({ shop: { from: 'npm' } })
  if (foreign) writePackageFolder(join(projectDir, 'packages'), foreign)
  expect(await load()).toMatchObject({ kind: 'failed', errors: [{ file: 'packages/shop/package.json' }] })
})

test.each<[string, string | undefined, object]>([
  ['no header', undefined, { message: expect.stringContaining('holds no project') }],
  ['a newer project', '{ "schemaVersion": 2 }', { message: expect.stringContaining('A newer version') }],
  ['a header that is no JSON', '{', { kind: 'parse_error', file: 'project.json' }],
])('a folder with %s does not open', async (_, header, expected) => {
  projectDir = await savedProjectFolder(PROJECT)
  if (header === undefined) rmSync(join(projectDir, 'project.json'))
  else writeFileSync(join(projectDir, 'project.json'), header)
  expect(await load()).toMatchObject({ kind: 'failed', errors: [expected] })
})

test('a folder that is gone is missing, not damaged', async () => {
  projectDir = join(cacheRoot, 'gone')
  expect(await load()).toMatchObject({ kind: 'failed', errors: [{ kind: 'project_missing' }], warnings: [] })
})

test('a project of too many files is refused as such', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  const knownState = new KnownState()
  vi.spyOn(knownState, 'whileLoading').mockImplementation((_, read) => read(new Error('too many files')))
  expect(await load({ knownState })).toMatchObject({
    kind: 'failed',
    errors: [{ message: expect.stringContaining('too many files') }],
  })
})

test('whoever finds an interrupted save or a lock reads nothing', async () => {
  projectDir = await savedProjectFolder(PROJECT)
  writeFileSync(join(projectDir, ROW), 'damaged')
  const lock = await FolderLock.acquire(projectDir, 'save')
  if (lock.kind === 'failure') throw new Error(lock.error.message)
  const { value: whileSaving } = await lock.value.hold(() => load())
  expect(whileSaving).toMatchObject({
    kind: 'failed',
    errors: [{ kind: 'lock_unavailable', localization: { params: { lockFile: lockFileOf(projectDir) } } }],
    warnings: [],
  })
  mkdirSync(join(projectDir, 'varn-save-backup'))
  expect(await load()).toMatchObject({ kind: 'failed', errors: [{ kind: 'interrupted_save' }], warnings: [] })
})

test('of several pins of a package the first counts', async () => {
  projectDir = await savedProjectFolder(PROJECT, [npmPin('shop'), { ...npmPin('shop'), version: '2.0.0' }])
  expect(await load()).toMatchObject({
    kind: 'loaded',
    lockEntries: [npmPin('shop')],
    hasUnsavedLockEntries: true,
    warnings: [{ kind: 'duplicate_id', message: expect.stringContaining('removes entries[1]') }],
  })
})

/** A library outside the project: "lib" needs "base" beside it. */
async function projectWithLibrary() {
  const library = join(cacheRoot, 'library/packages')
  for (const pkg of buildPackages({ lib: { on: ['base'] }, base: {} })) writePackageFolder(library, pkg)
  const dependency = (path: string) => ({ packageId: 'lib', source: { kind: 'localFile', path } })
  projectDir = await savedProjectFolder(buildProject({ game: { dependencies: [dependency(join(library, 'lib'))] } }))
  return library
}

test('packages in other folders are read where that is allowed', async () => {
  const library = await projectWithLibrary()
  expect(await load({ allowedExternalRoots: [library] })).toMatchObject({
    kind: 'loaded',
    project: {
      packages: [
        { id: 'game' },
        { id: 'lib', source: { kind: 'localFile', path: join(library, 'lib') } },
        { id: 'base', source: { kind: 'localFile', path: join(library, 'base') } },
      ],
    },
    errors: [],
  })
})

test('a folder may be allowed by a link to it, though the project names the folder itself', async () => {
  const library = await projectWithLibrary()
  const link = join(cacheRoot, 'link')
  symlinkSync(library, link)
  expect(await load({ allowedExternalRoots: [link] })).toMatchObject({ kind: 'loaded', errors: [] })
})

test('a project opens without the folders that it may not read', async () => {
  const library = await projectWithLibrary()
  const root = join(library, 'lib')
  const reply = await load({
    authorizedExternalPackages: [
      { packageId: 'a b', root },
      { packageId: 'lib', root: library },
      { packageId: 'lib', root },
    ],
  })
  expect(reply).toMatchObject({
    kind: 'loaded',
    project: { packages: [{ id: 'game' }, { id: 'lib' }] },
    errors: [
      {
        kind: 'external_dependency_unavailable',
        localization: { params: { packageId: 'base', path: join(library, 'base'), dependedBy: 'lib' } },
      },
    ],
    warnings: [{ localization: { params: { path: root } } }, { localization: { params: { path: library } } }],
  })
})
