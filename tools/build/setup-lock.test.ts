import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** Says when it has the lock and when it is about to give it back. */
const WORKER = `
  import { appendFileSync } from 'node:fs'
  import { exclusively } from ${JSON.stringify(join(import.meta.dirname, 'setup-lock.mjs'))}
  const [lock, log] = process.argv.slice(1)
  exclusively(lock, () => {
    appendFileSync(log, 'begin ')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20)
    appendFileSync(log, 'end ')
  })`

test.each([
  ['a free lock', undefined],
  ['a lock that a killed process has left behind', '999999999'],
  ['a lock that a power cut has emptied', ''],
])('of several processes one at a time gets %s', async (_, holder) => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const lock = join(folder, 'lock')
  const log = join(folder, 'log')
  if (holder !== undefined) writeFileSync(lock, holder)
  const runs = Array.from({ length: 6 }, () => {
    const child = spawn(process.execPath, ['--input-type=module', '--eval', WORKER, lock, log], { stdio: 'ignore' })
    return new Promise((resolve) => child.on('exit', resolve))
  })
  expect(await Promise.all(runs)).toEqual([0, 0, 0, 0, 0, 0])
  expect(readFileSync(log, 'utf8')).toBe('begin end '.repeat(6))
})
