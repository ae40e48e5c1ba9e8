/*
 * Runs LocalDependencyGrants on real folders to show when a local package may be read, when it is
 * asked about and which folders cannot be granted. Before each test a new root gets a project
 * folder, a package "items" and a grants object without a grants file. The variables below are
 * shared, and the helpers read them when called, so a test can swap the owner or the grants
 * midway. The usual course is to authorize, grant and authorize again.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { LocalDependencyGrants, localDependencyRefusalOf } from './local-dependency-grants.ts'

/**
 * Does nothing, so it never stops a call.
 */
const assertCurrent = () => {}

let root = ''
let projectRoot = ''
let items = ''
let grants: LocalDependencyGrants
/**
 * Owners are empty objects that look alike, so only their identity can tell one from another.
 */
let owner = {}

beforeEach(() => {
  // The temporary folder may itself be reached through a link, and the tests compare whole paths,
  // so the root is made canonical first.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'varn-grants-')))
  projectRoot = join(root, 'duel')
  mkdirSync(projectRoot)
  items = makePackage('packages/items', 'items')
  grants = openGrants()
  owner = {}
})
afterEach(() => rmSync(root, { recursive: true }))

/**
 * A second instance on the same file plays the part of a restart.
 */
const openGrants = () => new LocalDependencyGrants({ getFilePath: () => join(root, 'grants.json') })

function makePackage(folder: string, id: string): string {
  const path = join(root, folder)
  mkdirSync(path, { recursive: true })
  writeFileSync(join(path, 'package.json'), JSON.stringify({ id, name: 'Items' }))
  return path
}

const authorize = (path = items, options: { bindPending?: boolean } = {}) =>
  grants.authorize({ owner, projectRoot, locators: [{ packageId: 'items', path }], assertCurrent, ...options })

const grant = (selectedPath: string, expectedPath?: string) =>
  grants.grantSelectedPackage({ projectRoot, packageId: 'items', selectedPath, expectedPath, assertCurrent })

const allowed = (folder: string) => ({ missing: [], authorizedPackages: [{ packageId: 'items', root: folder }] })
const asked = (path: string, selection: string) => ({
  missing: [{ packageId: 'items', path, selection }],
  authorizedPackages: [],
})

test('a package is read once the user has allowed it, also after a restart', async () => {
  expect(await authorize()).toEqual(asked(items, 'exact'))
  await grant(items, items)
  expect(await authorize()).toEqual(allowed(items))
  grants = openGrants()
  expect(await authorize()).toEqual(allowed(items))
})

// The rows hold functions because the table is built before beforeEach runs, when both paths are
// still empty.
test.each([
  ['package', () => items],
  ['project', () => projectRoot],
])('another %s in the place of the old one is asked about again', async (_, pathOf) => {
  await grant(items)
  // Moved away, not deleted, so the old folder still exists and the new one is certain to be a
  // different folder under the same path.
  renameSync(pathOf(), join(root, 'old'))
  mkdirSync(pathOf())
  expect(await authorize()).toEqual(asked(items, 'exact'))
})

test('a package that moved is read from where the user found it, until there is one in its old place', async () => {
  // Nothing exists at this path at first, which is why the selection is "moved". Once a package is
  // made there it becomes "exact", and the grant for the other folder no longer answers for it.
  const named = join(root, 'old', 'packages', 'items')
  expect(await authorize(named)).toEqual(asked(named, 'moved'))
  await grant(items)
  expect(await authorize(named)).toEqual(allowed(items))
  makePackage('old/packages/items', 'items')
  expect(await authorize(named)).toEqual(asked(named, 'exact'))
})

test('a package that two places name is asked about once', async () => {
  const other = makePackage('other/packages/items', 'items')
  // The folder without a grant comes first, so the test shows that a granted one later in the list
  // is enough.
  const locators = [other, items].map((path) => ({ packageId: 'items', path }))
  await grant(items)
  expect(await grants.authorize({ owner, projectRoot, locators, assertCurrent })).toEqual(allowed(items))
})

test('an imported package belongs to the project with its first save, for its own window alone', async () => {
  grants.rememberPending({ owner, sourcePaths: { items }, assertCurrent })
  expect(await authorize()).toEqual(asked(items, 'exact'))
  const importer = owner
  owner = {}
  // The second window asks to bind as well and is refused, so the flag alone is not enough without
  // the owner of the import.
  expect(await authorize(items, { bindPending: true })).toEqual(asked(items, 'exact'))
  owner = importer
  expect(await authorize(items, { bindPending: true })).toEqual(allowed(items))
  // Once bound, the permission belongs to the project and outlives its owner.
  grants.revokeOwner(owner)
  expect(await authorize()).toEqual(allowed(items))
})

test('an import with one folder in the wrong place is not remembered at all', async () => {
  // Lies directly in the root, not in a packages folder. The valid folder is named before it, so
  // the last check proves that nothing was kept from the part that came first.
  const loose = makePackage('loose', 'loose')
  const sourcePaths = { items, loose }
  expect(() => grants.rememberPending({ owner, sourcePaths, assertCurrent })).toThrow(
    'Imported local dependency must be inside a packages directory',
  )
  expect(await authorize(items, { bindPending: true })).toEqual(asked(items, 'exact'))
})

// The optional fourth column is the path the project names. Where it is absent, the selected
// folder alone decides the outcome.
test.each<[string, () => string, string, string?]>([
  ['outside a packages folder', () => join(root, 'packages'), 'SelectionOutsidePackages'],
  ['of another package', () => makePackage('packages/maps', 'maps'), 'SelectionPackageMismatch'],
  ['that the project does not name', () => items, 'SelectionLocatorMismatch', '/games/packages/items'],
  ['that the project names by a relative path', () => items, 'SelectionLocatorMismatch', 'packages/items'],
  ['without a manifest', () => makeFolder('packages/empty'), 'ManifestMissing'],
  ['with a manifest that is too large', () => makeLargePackage(1024 * 1024 + 1), 'ManifestInvalid'],
])('a folder %s is refused', async (_, select, code, expectedPath) => {
  // The catch turns a rejection into a value. If the grant went through, its own result would be
  // compared with the expected code instead.
  const refusal = await grant(select(), expectedPath).catch((error) => localDependencyRefusalOf('items', error))
  expect(refusal).toMatchObject({ code: `localDependency${code}`, params: { packageId: 'items' } })
  // A refused grant must leave nothing behind, so the package is asked about as before.
  expect(await authorize()).toEqual(asked(items, 'exact'))
})

test('a link is no folder to grant', async () => {
  // The link points to a folder that could be granted by itself, so the link is the sole reason
  // for the refusal.
  const link = join(root, 'packages', 'link')
  symlinkSync(items, link)
  await expect(grant(link)).rejects.toThrow('Local dependency grant must target a regular directory')
})

// Counterpart of the refused size above: 1,048,576 bytes pass, 1,048,577 do not.
test('a manifest of exactly one mebibyte is read', async () => {
  const large = makeLargePackage(1024 * 1024)
  await grant(large)
  expect(await authorize(large)).toEqual(allowed(large))
})

function makeFolder(folder: string): string {
  // Not recursive, so it relies on the packages folder that beforeEach has made.
  mkdirSync(join(root, folder))
  return join(root, folder)
}

function makeLargePackage(size: number): string {
  const folder = makeFolder('packages/large')
  // Pads with spaces after the closing brace, which JSON allows. The text is ASCII, so its length
  // in characters is also its size in bytes.
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ id: 'items' }).padEnd(size))
  return folder
}
