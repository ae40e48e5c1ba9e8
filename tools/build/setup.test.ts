import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isInstalled } from './setup.mjs'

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

const LOCKED = {
  '': { version: '1.0.0' },
  'node_modules/react': { version: '19.0.0' },
  'node_modules/vitest': { version: '4.0.0', dev: true },
  'node_modules/typescript': { version: '7.0.0', devOptional: true },
  'node_modules/of-macos': { version: '1.0.0', optional: true },
}

const ALL = { react: '19.0.0', vitest: '4.0.0', typescript: '7.0.0' }

test.each([
  ['nothing', undefined, 'nobody'],
  ['what people need', { react: '19.0.0' }, 'people'],
  ['one tool', { react: '19.0.0', vitest: '4.0.0' }, 'people'],
  ['all', ALL, 'developers'],
  ['all and a package that went', { ...ALL, lodash: '1.0.0' }, 'developers'],
  ['an old tool', { ...ALL, vitest: '3.0.0' }, 'people'],
  ['an old package', { ...ALL, react: '18.0.0' }, 'nobody'],
  ['an old package of this system', { ...ALL, 'of-macos': '0.9.0' }, 'nobody'],
])('a folder with %s is ready for %3$s', (_, installed: Readonly<Record<string, string>> | undefined, readyFor) => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-installed-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ packages: LOCKED }))
  if (installed !== undefined) {
    const packages = Object.entries(installed).map(([name, version]) => [`node_modules/${name}`, { version }])
    mkdirSync(join(folder, 'node_modules'))
    const file = join(folder, 'node_modules/.package-lock.json')
    writeFileSync(file, JSON.stringify({ packages: Object.fromEntries(packages) }))
  }
  const isReady = [isInstalled(folder, { withTools: false }), isInstalled(folder, { withTools: true })]
  expect(isReady).toEqual([readyFor !== 'nobody', readyFor === 'developers'])
})
