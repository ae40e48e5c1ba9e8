/*
 * Checks which files a read boundary lets through, using real folders and links. Two sibling
 * folders hold the same script path, and each script contains its folder's name, so the text that
 * comes back tells which file was reached. A refused read shows up as undefined.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readBoundedProjectFile } from './bounded-file.ts'
import { ReadBoundary, type ReadRoot } from './read-boundary.ts'

let folder = ''
const inFolder = (...path: string[]): string => join(folder, ...path)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-boundary-'))
  for (const owner of ['project', 'other']) {
    mkdirSync(inFolder(owner, 'scripts'), { recursive: true })
    writeFileSync(inFolder(owner, 'scripts', 'a.lua'), owner)
  }
  // One link stands beside the project and can serve as an extra root; the other lies inside the
  // project and leads out of it.
  symlinkSync(inFolder('other'), inFolder('link'))
  symlinkSync(inFolder('other', 'scripts'), inFolder('project', 'linked'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Only returned failures become undefined; a thrown error passes through, which the last test
 * relies on.
 */
const read = (path: string): string | undefined => {
  const text = readBoundedProjectFile(path, 'luaScript')
  return text.kind === 'success' ? text.value : undefined
}

const inProject = <T>(action: () => T, extraRoots: readonly ReadRoot[] = []): T =>
  ReadBoundary.enter(inFolder('project'), extraRoots, action)

test.each<[string, string, readonly ReadRoot['kind'][], string | undefined]>([
  ["the project's own file", 'project/scripts/a.lua', [], 'project'],
  ['a file beside the project', 'other/scripts/a.lua', [], undefined],
  ['a path that leads out of the project', 'project/../other/scripts/a.lua', [], undefined],
  ['a folder of the project that is a link', 'project/linked/a.lua', [], undefined],
  ['a root reached through a link, where that is allowed', 'link/scripts/a.lua', ['followLink'], 'other'],
  ['a root that must not be a link', 'link/scripts/a.lua', ['exact'], undefined],
])('%s', (_, path, kinds, expected) => {
  // Without kinds the project is the only root. An "exact" root that is a link is dropped, so
  // nothing under it is admitted.
  const roots = kinds.map((kind) => ({ kind, path: inFolder('link') }))
  expect(inProject(() => read(inFolder(path)), roots)).toBe(expected)
})

test('a folder that a link replaces while the project is read is judged anew', () => {
  const path = inFolder('project', 'scripts', 'a.lua')
  inProject(() => {
    // This first read stores the verdict on `scripts`, which the swap below must make stale: the
    // link at that path is another entry than the folder judged before.
    expect(read(path)).toBe('project')
    renameSync(inFolder('project', 'scripts'), inFolder('project', 'moved'))
    symlinkSync(inFolder('other', 'scripts'), inFolder('project', 'scripts'))
    expect(read(path)).toBeUndefined()
  })
})

test('projects read at the same time keep to their own folders', async () => {
  const other = inFolder('other', 'scripts', 'a.lua')
  const reads = await Promise.all([
    inProject(async () => {
      // Both operations pause here after entering, so a scope kept in one plain variable would by
      // now be the other project's.
      await new Promise(setImmediate)
      return [read(inFolder('project', 'scripts', 'a.lua')), read(other)]
    }),
    ReadBoundary.enter(inFolder('other'), [], async () => {
      await new Promise(setImmediate)
      return [read(other), read(inFolder('project', 'scripts', 'a.lua'))]
    }),
  ])
  expect(reads).toEqual([
    ['project', undefined],
    ['other', undefined],
  ])
})

test('nothing is read without a boundary', () => {
  expect(() => read(inFolder('project', 'scripts', 'a.lua'))).toThrow('outside of every read boundary')
})
