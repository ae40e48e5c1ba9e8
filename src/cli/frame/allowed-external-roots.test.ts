/*
 * Runs the reader of `--allow-external` against a real temporary folder that holds a directory, a
 * link to it, a link to itself and an empty file. One test covers values that are accepted, the
 * other values that are refused. All tests share these fixtures, which are made while the module
 * loads and removed after the last test.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { readAllowedExternalRoots } from './allowed-external-roots.ts'

/**
 * The system's temporary folder may itself lie behind a link. Unless it is resolved here, `shared`
 * would differ from its real path and get a note too.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'varn-roots-')))
const shared = join(folder, 'shared')
const link = join(folder, 'link')
const loop = join(folder, 'loop')
const file = join(folder, 'file')
mkdirSync(shared)
symlinkSync(shared, link)
symlinkSync(loop, loop)
writeFileSync(file, '')
afterAll(() => rmSync(folder, { recursive: true }))

const read = (...values: string[]) =>
  readAllowedExternalRoots({ repeatedOptions: new Map([['allow-external', values]]) })

test('a link is allowed under the name it was given, with a note on where it leads', async () => {
  expect(await read(shared, link)).toEqual({
    kind: 'success',
    value: {
      roots: [shared, link],
      notes: [{ severity: 'info', message: `--allow-external ${link}: allowing ${shared}` }],
    },
  })
})

test.each([
  // As by an unset variable of a script.
  ['', 'CLI_ALLOW_EXTERNAL_NOT_FOUND', 'no such directory'],
  [join(folder, 'missing'), 'CLI_ALLOW_EXTERNAL_NOT_FOUND', 'no such directory'],
  [join(file, 'below'), 'CLI_ALLOW_EXTERNAL_NOT_FOUND', 'no such directory'],
  [file, 'CLI_ALLOW_EXTERNAL_NOT_DIRECTORY', 'not a directory'],
  [
    loop,
    'CLI_ALLOW_EXTERNAL_UNREADABLE',
    'could not be read (ELOOP). Its symbolic links lead back to themselves: pass the directory itself, or fix the links',
  ],
])('"%s" is refused', async (value, code, reason) => {
  const message = `--allow-external ${value}: ${reason}`
  // The good `shared` comes first, so one bad value must fail the whole reading.
  expect(await read(shared, value)).toMatchObject({ error: { kind: 'usage', code, message } })
})
