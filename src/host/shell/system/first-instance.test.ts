import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { claimFirstInstance, type InstanceClaim, type InstanceSettings } from './first-instance.ts'

let folder: string
let notices: string[]
let launches: (readonly string[])[]
let claims: InstanceClaim[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-first-'))
  notices = []
  launches = []
  claims = []
})

afterEach(() => {
  for (const claim of claims) if (claim.kind === 'first') claim.release()
  rmSync(folder, { recursive: true, force: true })
})

const settingsFor = (appDataFolder: string): InstanceSettings => ({
  platform: process.platform === 'win32' || process.platform === 'darwin' ? process.platform : 'linux',
  appDataFolder,
  tempFolder: folder,
  log: (line) => notices.push(line),
})

async function claim(args: readonly string[], appDataFolder = join(folder, 'data')): Promise<InstanceClaim['kind']> {
  const launch = async (launchArgs: readonly string[]) => void launches.push(launchArgs)
  const made = await claimFirstInstance(settingsFor(appDataFolder), args, launch)
  claims.push(made)
  return made.kind
}

test.each([
  ['a short folder', 'data'],
  ['a folder too long for the path of a socket', `${'long/'.repeat(30)}data`],
])('later copies hand their arguments to the first: %s', async (_, name) => {
  const appDataFolder = join(folder, name)
  expect(await claim([], appDataFolder)).toBe('first')
  expect(await claim(['--open', 'ä\n'], appDataFolder)).toBe('forwarded')
  expect(launches).toEqual([['--open', 'ä\n']])
  expect(await claim([], join(folder, 'other'))).toBe('first')
})

test.skipIf(process.platform === 'win32')(
  'a killed copy leaves its socket, and one of the next copies takes over',
  async () => {
    mkdirSync(join(folder, 'data'))
    const socket = join(folder, 'data', 'instance.sock')
    const killed = `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`
    spawnSync(process.execPath, ['-e', killed])
    expect(existsSync(socket)).toBe(true)

    const kinds = await Promise.all(['a', 'b', 'c', 'd'].map((name) => claim([name])))
    expect(kinds.filter((kind) => kind === 'first').length).toBe(1)
    expect(launches.length).toBe(3)
  },
)

test('a copy that ends while another one asks leaves its place to that one', async () => {
  const ending = await claimFirstInstance(settingsFor(join(folder, 'data')), [], async () => {
    if (ending.kind === 'first') ending.release()
  })
  expect(await claim([])).toBe('first')
})

test.skipIf(process.platform === 'win32')('what no copy of the program sends launches nothing', async () => {
  await claim([])
  for (const text of ['launch\n', '{}\n', '[1]\n']) {
    const socket = connect(join(folder, 'data', 'instance.sock'), () => socket.write(text))
    await once(socket, 'close')
  }
  expect(launches).toEqual([])
  expect(await claim(['a'])).toBe('forwarded')
})

test.skipIf(process.platform === 'win32')('whoever gets no answer learns which process to end', async () => {
  const appDataFolder = join(folder, 'data')
  const silence = Promise.withResolvers<void>()
  claims.push(await claimFirstInstance(settingsFor(appDataFolder), [], () => silence.promise))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const waiting = claim([])
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  vi.advanceTimersByTime(5000)
  expect(notices).toEqual([expect.stringContaining(`"kill -9 ${process.pid}"`)])
  silence.resolve()
  expect(await waiting).toBe('forwarded')
})

test.skipIf(process.platform === 'win32')('only its user can open the data folder', async () => {
  await claim([], join(folder, 'new', 'data'))
  expect(statSync(join(folder, 'new', 'data')).mode & 0o777).toBe(0o700)
})

test('a data folder that cannot be used is named with the setting for another', async () => {
  writeFileSync(join(folder, 'data'), '')
  const problem = claim([])
  await expect(problem).rejects.toThrow(join(folder, 'data'))
  await expect(problem).rejects.toThrow('VARN_DATA_HOME')
})
