/*
 * Lets a child process die by `SIGKILL` just before the rename in `replaceFile`, then writes to
 * the same path from this process, to show which temporary files the next write removes.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { replaceFile } from './replace-file.ts'

const KILLED_WRITE = `
  import { replaceFile } from '#host/files/replace-file.ts'
  const assertCurrent = () => process.kill(process.pid, 'SIGKILL')
  await replaceFile({ path: process.argv[1], text: 'half', mode: 0o600, assertCurrent })
`

test('what a killed program has left beside a file goes with the next write, and that of a running one stays', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-replace-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'notes.txt')
  // The kill comes from inside `assertCurrent`, when the temporary file is complete but not yet
  // renamed, so that file is all the folder holds.
  expect(spawnSync(process.execPath, ['--input-type=module', '-e', KILLED_WRITE, path]).signal).toBe('SIGKILL')
  expect(readdirSync(folder)).toHaveLength(1)

  const write = (text: string, assertCurrent = () => {}) => replaceFile({ path, text, mode: 0o600, assertCurrent })
  let other: Promise<void> | undefined
  // The second write starts while the temporary file of the first is still there, and its sweep
  // can meet that file. It must leave it, because the process id in the name is running.
  await write('one', () => {
    other = write('two')
  })
  await other
  expect(readdirSync(folder)).toEqual(['notes.txt'])
  expect(readFileSync(path, 'utf8')).toBe('two')
})
