import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { open, rename } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type JsonFileWrite, readBoundedJsonFile, writeJsonAtomically } from './json-file.ts'

vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs/promises')>()
  return { ...files, open: vi.fn(files.open), rename: vi.fn(files.rename) }
})

let folder = ''
let path = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-json-'))
  path = join(folder, 'notes.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

const read = () =>
  readBoundedJsonFile(path, { label: 'Notes', maxBytes: 20, schema: z.strictObject({ a: z.number() }) })

const write = (value: StaticValue, changes: Partial<JsonFileWrite> = {}) =>
  writeJsonAtomically({
    path,
    label: 'Notes',
    tempPrefix: 'notes',
    value,
    randomId: () => 'id',
    assertCurrent() {},
    ...changes,
  })

test('a missing file reads as null, a written one as it was written', async () => {
  path = join(folder, 'new', 'folder', 'notes.json')
  expect(await read()).toBeNull()
  await write({ a: 1 })
  expect(await read()).toEqual({ a: 1 })
  expect(readFileSync(path, 'utf8')).toBe('{\n  "a": 1\n}\n')
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test.each<[string, () => void, string | typeof SyntaxError]>([
  ['a link to a valid file', () => linkToValidFile(), 'Notes must be a regular file'],
  ['a folder', () => mkdirSync(path), 'Notes must be a regular file'],
  ['a file over its limit', () => writeFileSync(path, '{'.repeat(21)), 'Notes exceeds its size limit'],
  ['a file of another form', () => writeFileSync(path, '{"a":1,"b":2}'), 'Notes is invalid'],
  ['a file that is no JSON', () => writeFileSync(path, '{"a":'), SyntaxError],
])('%s is not read', async (_, prepare, refusal) => {
  prepare()
  await expect(read()).rejects.toThrow(refusal)
})

test.each(['', '\0\0\0'])('a file that a power cut has left without a word counts as missing: %j', async (content) => {
  writeFileSync(path, content)
  expect(await read()).toBeNull()
  await write({ a: 1 })
  expect(await read()).toEqual({ a: 1 })
})

test('a link is not written through', async () => {
  linkToValidFile()
  await expect(write({ a: 2 })).rejects.toThrow('Notes must be a regular file')
  expect(readFileSync(join(folder, 'other.json'), 'utf8')).toBe('{"a":1}')
})

test.each([1, 2, 3])('a write that is called off at check %i changes nothing', async (last) => {
  await write({ a: 1 })
  let checks = 0
  const assertCurrent = () => {
    checks += 1
    if (checks === last) throw new Error('called off')
  }
  await expect(write({ a: 2 }, { assertCurrent })).rejects.toThrow('called off')
  expect(await read()).toEqual({ a: 1 })
  expect(readdirSync(folder)).toEqual(['notes.json'])
})

test('a file that another program holds for a moment is replaced when it is free', async () => {
  await write({ a: 1 })
  for (const code of ['EPERM', 'EBUSY']) vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error(), { code }))
  await write({ a: 2 })
  expect(await read()).toEqual({ a: 2 })
  expect(readdirSync(folder)).toEqual(['notes.json'])
})

test("another writer's temporary file is left alone", async () => {
  writeFileSync(join(folder, '.notes-id.tmp'), 'half')
  await expect(write({ a: 1 })).rejects.toThrow('EEXIST')
  expect(readFileSync(join(folder, '.notes-id.tmp'), 'utf8')).toBe('half')
})

test('a write has succeeded also where a folder cannot be flushed', async () => {
  const { open: openFile } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  vi.mocked(open).mockImplementation(async (target, ...options) => {
    if (target === folder) throw new Error('EPERM')
    return openFile(target, ...options)
  })
  await write({ a: 1 })
  expect(await read()).toEqual({ a: 1 })
})

function linkToValidFile(): void {
  writeFileSync(join(folder, 'other.json'), '{"a":1}')
  symlinkSync(join(folder, 'other.json'), path)
}
