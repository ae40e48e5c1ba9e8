import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'

/** Starts the program, gets signals itself and tells which of them it passes on. */
const STARTER = `
  import { ChildProcess } from 'node:child_process'
  import { runProgram } from ${JSON.stringify(join(import.meta.dirname, 'setup.mjs'))}
  ChildProcess.prototype.kill = (signal) => console.log(signal)
  runProgram(['cli', '--help'])
  Object.defineProperty(process, 'platform', { value: process.argv[1] })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.emit(signal)`

test.each([
  ['linux', 'SIGUSR2\nSIGTERM\nSIGHUP\n'],
  // Any signal ends a program there at once, and what happens in the console reaches it anyway.
  ['win32', ''],
])('on %s the program gets the signals %j', (platform, signals) => {
  const run = spawnSync(process.execPath, ['--input-type=module', '--eval', STARTER, platform], { encoding: 'utf8' })
  expect(run.stdout).toBe(signals)
})
