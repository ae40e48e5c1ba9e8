/*
 * Runs the bounded reader on real files in a temporary folder that is made anew for each test. The
 * local `read` enters a read boundary around that folder and flattens the result into one string,
 * so that a text and a refusal can be compared in the same table.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readBoundedProjectFile } from './bounded-file.ts'
import { ReadBoundary } from './read-boundary.ts'

const NOT_BOUNDED = 'io_error: Lua script must be a bounded regular file, but it'
const NOT_A_FILE = `${NOT_BOUNDED} is a link, a folder or a device`

let folder = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-bounded-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

function read(path: string): string {
  const text = ReadBoundary.enter(folder, [], () => readBoundedProjectFile(path, 'luaScript'))
  return text.kind === 'success' ? text.value : `${text.error.kind}: ${text.error.cause.message}`
}

// The limit of a Lua script is 1024 * 1024 = 1048576 bytes: a file of exactly that size passes,
// one byte more is refused. The editor mark vanishes because `TextDecoder` drops a leading one by
// default. A plain blocking open of the pipe would wait for a writer and hang the test. Byte 0xe9
// announces two more bytes that never come.
test.each<[string, (path: string) => void, string]>([
  ['a text', (path) => writeFileSync(path, 'return 1'), 'return 1'],
  ['an empty file', (path) => writeFileSync(path, ''), ''],
  ['a text with the mark of some editors', (path) => writeFileSync(path, '\uFEFFreturn 1'), 'return 1'],
  ['a file as large as allowed', (path) => writeFileSync(path, 'x'.repeat(1024 * 1024)), 'x'.repeat(1024 * 1024)],
  [
    'a larger one',
    (path) => writeFileSync(path, 'x'.repeat(1024 * 1024 + 1)),
    `${NOT_BOUNDED} has more than 1048576 bytes`,
  ],
  ['a link', linkToText, NOT_A_FILE],
  ['a folder', (path) => mkdirSync(path), NOT_A_FILE],
  ['a pipe that nobody writes to', (path) => execFileSync('mkfifo', [path]), NOT_A_FILE],
  [
    'bytes that are no text',
    (path) => writeFileSync(path, Buffer.from([0x2d, 0xe9])),
    'io_error: Lua script must be UTF-8 text',
  ],
])('%s is read, or refused with the reason', (_, make, expected) => {
  const path = join(folder, 'script.lua')
  make(path)
  expect(read(path)).toBe(expected)
})

test('a missing file is told from one that cannot be read', () => {
  expect(read(join(folder, 'script.lua'))).toMatch(/^not_found: ENOENT/)
  // A plain file in the place of a folder gives ENOTDIR, and only ENOENT counts as `not_found`.
  writeFileSync(join(folder, 'file'), '')
  expect(read(join(folder, 'file', 'script.lua'))).toMatch(/^io_error: ENOTDIR/)
})

/**
 * The target lies inside the readable folder, so the refusal is due to the link alone.
 */
function linkToText(path: string): void {
  writeFileSync(join(folder, 'other.lua'), 'return 1')
  symlinkSync(join(folder, 'other.lua'), path)
}
