/*
 * Builds a tree of two folders, a file and a link before each test and looks at the digest that
 * `hashProjectTree` makes of it. One test fixes the exact bytes that are fed in; the others change
 * the tree or the budget and check whether the digest stays, changes or is refused.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { hashProjectTree, projectEntryBudget } from './tree-fingerprint.ts'

let folder = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-fingerprint-'))
  mkdirSync(join(folder, 'tree', 'a'), { recursive: true })
  writeFileSync(join(folder, 'tree', 'a', 'b'), 'text')
  symlinkSync('a', join(folder, 'tree', 'link'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * A call without a budget gets a new one, since each walk uses up what it is given.
 */
async function fingerprint(path = join(folder, 'tree'), budget = projectEntryBudget()): Promise<string> {
  const digest = createHash('sha256')
  await hashProjectTree(digest, { path, relativePath: 'tree', budget })
  return digest.digest('hex')
}

test('a tree has the fingerprint of its names, contents and link targets, wherever it stands', async () => {
  // Every part ends with a zero byte except the bytes of a file, which follow their length, here 4
  // for `text`. The zero is written `\x00` before that digit, because `\04` would be an octal
  // escape.
  const content = 'd\0tree\0d\0tree/a\0f\0tree/a/b\x004\0textl\0tree/link\0a\0'
  expect(await fingerprint()).toBe(createHash('sha256').update(content).digest('hex'))
  renameSync(join(folder, 'tree'), join(folder, 'moved'))
  expect(await fingerprint(join(folder, 'moved'))).toBe(createHash('sha256').update(content).digest('hex'))
})

test.each<[string, () => void, boolean]>([
  ['another text', () => writeFileSync(join(folder, 'tree', 'a', 'b'), 'next'), false],
  ['another name', () => renameSync(join(folder, 'tree', 'a', 'b'), join(folder, 'tree', 'a', 'c')), false],
  ['an empty folder', () => mkdirSync(join(folder, 'tree', 'empty')), false],
  ['another link target', () => relink(), false],
  ['a file that the system made', () => writeFileSync(join(folder, 'tree', 'a', '.DS_Store'), 'x'), true],
])('%s', async (_, change, isSame) => {
  const before = await fingerprint()
  change()
  expect((await fingerprint()) === before).toBe(isSame)
})

test('a tree of too many entries is refused', async () => {
  // The tree has four entries: `tree`, `tree/a`, `tree/a/b` and `tree/link`. A budget of 4 ends at
  // 0, which is still allowed; one of 3 falls to -1 at the last entry.
  expect(await fingerprint(undefined, { remaining: 4 })).toHaveLength(64)
  await expect(fingerprint(undefined, { remaining: 3 })).rejects.toThrow('holds too many files')
})

test('a file over the limit is refused by name', async () => {
  const path = join(folder, 'tree', 'a', 'b')
  truncateSync(path, 16 * 1024 * 1024 + 1)
  await expect(fingerprint()).rejects.toThrow(`Project file exceeds fingerprint size limit: ${path}`)
})

function relink(): void {
  rmSync(join(folder, 'tree', 'link'))
  symlinkSync('b', join(folder, 'tree', 'link'))
}
