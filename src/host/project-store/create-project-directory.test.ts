import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createProjectDirectoryAt } from './create-project-directory.ts'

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
  mkdirSync(path)
  const error = { code: 'DIRECTORY_ALREADY_EXISTS', message: `Directory already exists: ${path}` }
  expect(createProjectDirectoryAt(parent, 'duel')).toEqual({ kind: 'failure', error })
  writeFileSync(join(path, 'project.json'), '{}')
  const withProject = { ...error, existingProject: true }
  expect(createProjectDirectoryAt(parent, 'duel')).toEqual({ kind: 'failure', error: withProject })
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
