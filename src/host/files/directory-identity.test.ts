import { mkdirSync, mkdtempSync, realpathSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readProjectDirectoryIdentity } from './directory-identity.ts'

let folder = ''

beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'varn-identity-')))
  mkdirSync(join(folder, 'games', 'duel'), { recursive: true })
  writeFileSync(join(folder, 'file'), '')
  symlinkSync(join(folder, 'games'), join(folder, 'link'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a project folder is known by its canonical path and by what it is', () => {
  const canonicalPath = join(folder, 'games', 'duel')
  const { dev: device, ino: inode } = statSync(canonicalPath, { bigint: true })
  expect(readProjectDirectoryIdentity(join(folder, 'link', 'duel'))).toEqual({ canonicalPath, device, inode })
})

test.each(['file', 'link'])('a %s is no project folder', (name) => {
  const path = join(folder, name)
  expect(() => readProjectDirectoryIdentity(path)).toThrow(`Project directory is not a regular directory: ${path}`)
})
