/*
 * Exercises the grant store against a real file in a fresh temporary folder: the order and
 * replacement of grants, and the limit on their number. The callback passed to upsert never
 * throws, so no change is called off here.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createGrantStore, GRANT_CAPACITY, type ReadGrant } from './grant-store.ts'

let folder = ''
let path = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-grant-store-'))
  path = join(folder, 'grants.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

const grantFor = (packageId: string, packageRoot: string): ReadGrant => {
  // The inode is the largest unsigned 64-bit number, which a JavaScript number cannot hold
  // exactly.
  const directory = (canonicalPath: string) => ({ canonicalPath, device: '1', inode: '18446744073709551615' })
  const root = directory(packageRoot)
  return { projectRoot: directory('/duel'), packageId, selectedPackageRoot: root, authorizedPackageRoot: root }
}

test('the newest grant for a package of a project replaces the one before and stands first', async () => {
  const { read, upsert } = createGrantStore({ getFilePath: () => path })
  const first = upsert(grantFor('items', '/a/packages/items'), () => {})
  const second = upsert(grantFor('maps', '/a/packages/maps'), () => {})
  const third = upsert(grantFor('items', '/b/packages/items'), () => {})
  // Read before the three changes are awaited: the result must already contain them all, in the
  // order of their calls.
  expect(await read()).toEqual([grantFor('items', '/b/packages/items'), grantFor('maps', '/a/packages/maps')])
  await Promise.all([first, second, third])
})

test('a full store refuses a new grant and drops none, but replaces one', async () => {
  const grants = Array.from({ length: GRANT_CAPACITY }, (_, index) => grantFor(`p${index}`, '/a'))
  // Written straight to the file, which fills the store without a thousand changes.
  writeFileSync(path, JSON.stringify({ schemaVersion: 1, grants }))
  const { upsert, read } = createGrantStore({ getFilePath: () => path })
  const before = readFileSync(path, 'utf8')
  await expect(upsert(grantFor('new', '/a'), () => {})).rejects.toThrow('Local dependency grant store is full')
  expect(readFileSync(path, 'utf8')).toBe(before)
  // Without the old p7 there are 999 others, so the replacement fits.
  await upsert(grantFor('p7', '/b'), () => {})
  expect((await read())[0]).toEqual(grantFor('p7', '/b'))
})
