/*
 * Runs protectWindows in a separate process, because it changes how a whole process treats
 * uncaught errors, and checks that this process still ends.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'

const PROGRAM = `
  import { protectWindows } from '${new URL('./protect-windows.ts', import.meta.url)}'
  protectWindows(async () => true)
  process.stdout.write('ready')
  process.stdin.once('data', () => {
    process.stdin.destroy()
    for (let count = 0; count < 5; count += 1) setTimeout(() => { throw new Error('Nobody catches this') }, count * 20)
  })
`

test('errors keep no program busy whose log nobody reads any more', async () => {
  const program = spawn(process.execPath, ['--input-type=module', '--eval', PROGRAM])
  try {
    await once(program.stdout, 'data')
    // Closes the reading end of the log before the five errors, thrown 20 ms apart, try to write
    // there.
    program.stderr.destroy()
    program.stdin.write('go')
    expect(await once(program, 'exit')).toEqual([0, null])
  } finally {
    program.kill('SIGKILL')
  }
})
