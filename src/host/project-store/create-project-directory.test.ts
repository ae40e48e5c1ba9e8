import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writeFilesIn } from '#fixtures/project-folders.ts'
import { createProjectDirectoryAt, placeOfProjectFolder } from './create-project-directory.ts'

const GONE = String(2 ** 30)
const LEFT = JSON.stringify({
  mark: 'a',
  purpose: 'save',
  process: Number(GONE),
  computer: hostname(),
  startedAt: new Date().toJSON(),
})

let parent = ''

beforeEach(() => {
  parent = mkdtempSync(join(tmpdir(), 'varn-create-'))
})
afterEach(() => rmSync(parent, { recursive: true }))

test('the folder is made inside its parent', () => {
  const path = join(parent, 'duel')
  expect(createProjectDirectoryAt(parent, 'duel')).toEqual({ kind: 'success', path })
  expect(existsSync(path)).toBe(true)
})

test.each([
  ['   ', 'empty', 'Directory name must not be empty'],
  ['.', 'outsideParent', 'Directory name must name a new directory inside the parent directory'],
  ['..', 'parentReference', "Directory name must not be '..'"],
  ['../duel', 'pathSeparator', 'Directory name must not contain path separators'],
  ['a\\b', 'pathSeparator', 'Directory name must not contain path separators'],
  ['a?', 'reservedCharacters', 'Directory name "a?" contains a character Windows reserves or a control character'],
  ['Con.json', 'reservedName', 'Directory name "Con.json" is a reserved name'],
  [' a ', 'trailingDotOrSpace', 'Directory name " a " must not end with a dot or a space'],
])('the name "%s" is refused before anything is made', (name, reason, message) => {
  const assertAuthorized = vi.fn()
  const error = { code: 'DIRECTORY_INVALID_NAME', reason, message }
  expect(createProjectDirectoryAt(parent, name, assertAuthorized)).toEqual({ kind: 'failure', error })
  expect(assertAuthorized).not.toHaveBeenCalled()
})

test('a folder that exists is left alone, and a project in it is told', () => {
  const path = join(parent, 'duel')
  writeFilesIn(path, { 'notes.txt': 'mine' })
  const error = { code: 'DIRECTORY_ALREADY_EXISTS', message: `Directory already exists: ${path}` }
  expect(createProjectDirectoryAt(parent, 'duel')).toEqual({ kind: 'failure', error })
  const withProject = { ...error, existingProject: true }
  for (const header of ['varn-save-backup/project.json', 'project.json']) {
    writeFilesIn(path, { [header]: '{}' })
    expect(createProjectDirectoryAt(parent, 'duel')).toEqual({ kind: 'failure', error: withProject })
    rmSync(join(path, header))
  }
})

test.each<[string, Readonly<Record<string, string>>, boolean]>([
  ['nothing', {}, true],
  ['a staging folder and a lock', { 'varn-save-staging/packages/game/package.json': '', 'varn-save.lock': LEFT }, true],
  ['a package', { 'varn-save-staging/project.json': '', 'packages/game/package.json': '' }, false],
  ['a backup with a package', { 'varn-save-backup/packages/game/package.json': '' }, false],
  ['the lock of a program at work', { 'varn-save.lock': LEFT.replace(GONE, `${process.ppid}`) }, false],
])('a folder with %s in it is taken: %s', (_, files, isTaken) => {
  const path = join(parent, 'duel')
  mkdirSync(path)
  writeFilesIn(path, files)
  const refused = { kind: 'failure', error: { code: 'DIRECTORY_ALREADY_EXISTS' } }
  expect(createProjectDirectoryAt(parent, 'duel')).toMatchObject(isTaken ? { kind: 'success', path } : refused)
  expect(placeOfProjectFolder(path, 'duel')).toBe(isTaken ? parent : path)
  expect(placeOfProjectFolder(path, 'siege')).toBe(path)
})

test('a file of that name is no folder to take', () => {
  writeFileSync(join(parent, 'duel'), '')
  expect(createProjectDirectoryAt(parent, 'duel')).toMatchObject({ error: { code: 'DIRECTORY_ALREADY_EXISTS' } })
})

test('a parent that does not exist is not made', () => {
  const missing = join(parent, 'missing')
  expect(createProjectDirectoryAt(missing, 'duel')).toMatchObject({
    error: { code: 'DIRECTORY_CREATE_FAILED', failureKind: 'missing', cause: expect.stringContaining('ENOENT') },
  })
  expect(existsSync(missing)).toBe(false)
})

test.skipIf(process.getuid?.() === 0)('a parent that may not be written to is named', () => {
  chmodSync(parent, 0o500)
  const message = `Permission denied: ${join(parent, 'duel')}`
  expect(createProjectDirectoryAt(parent, 'duel')).toEqual({
    kind: 'failure',
    error: { code: 'DIRECTORY_PERMISSION_DENIED', message },
  })
  chmodSync(parent, 0o700)
})

test.each([1, 2])('a request that loses its right at check %i leaves no folder', (last) => {
  let checks = 0
  const assertAuthorized = () => {
    checks += 1
    if (checks === last) throw new Error('the window has gone')
  }
  expect(() => createProjectDirectoryAt(parent, 'duel', assertAuthorized)).toThrow('the window has gone')
  expect(existsSync(join(parent, 'duel'))).toBe(false)
})
