/*
 * Tries the claim on one data folder with real sockets in a temporary folder. Several claims
 * within one process play the copies of the program, and the launch callback records what the
 * first one receives. Each test starts with a new folder and empty lists; afterwards the listening
 * servers are closed and the folder is removed.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { claimFirstInstance, type InstanceClaim, type InstanceSettings } from './first-instance.ts'

let folder: string
let launches: (readonly string[])[]
let claims: InstanceClaim[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-first-'))
  launches = []
  claims = []
})

afterEach(() => {
  // Forwarded claims hold no server and have nothing to release.
  for (const claim of claims) if (claim.kind === 'first') claim.release()
  rmSync(folder, { recursive: true, force: true })
})

async function claim(args: readonly string[], appDataFolder = join(folder, 'data')): Promise<InstanceClaim['kind']> {
  const platform = process.platform === 'win32' || process.platform === 'darwin' ? process.platform : 'linux'
  // The test's folder is also the temporary folder, so that a socket moved there for its long path
  // is cleaned up as well.
  const settings: InstanceSettings = { platform, appDataFolder, tempFolder: folder }
  // The first copy answers after this callback has resolved, so launches is complete once a later
  // claim returns as forwarded.
  const made = await claimFirstInstance(settings, args, async (launchArgs) => void launches.push(launchArgs))
  claims.push(made)
  return made.kind
}

test.each([
  ['a short folder', 'data'],
  ['a folder too long for the path of a socket', `${'long/'.repeat(30)}data`],
])('later copies hand their arguments to the first: %s', async (_, name) => {
  const appDataFolder = join(folder, name)
  expect(await claim([], appDataFolder)).toBe('first')
  // A newline ends the message on the socket. The one inside the argument must travel escaped by
  // JSON, or it could be taken for that end.
  expect(await claim(['--open', 'ä\n'], appDataFolder)).toBe('forwarded')
  expect(launches).toEqual([['--open', 'ä\n']])
  // Another data folder leads to another socket, so this copy is a first one too.
  expect(await claim([], join(folder, 'other'))).toBe('first')
})

test.skipIf(process.platform === 'win32')(
  'a killed copy leaves its socket, and one of the next copies takes over',
  async () => {
    mkdirSync(join(folder, 'data'))
    const socket = join(folder, 'data', 'instance.sock')
    // SIGKILL leaves the process no chance to remove its socket, unlike an orderly close.
    const killed = `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`
    spawnSync(process.execPath, ['-e', killed])
    expect(existsSync(socket)).toBe(true)

    // All four start at once and find the dead socket. One may take its place; the other three
    // must reach the new server, which gives three launches.
    const kinds = await Promise.all(['a', 'b', 'c', 'd'].map((name) => claim([name])))
    expect(kinds.filter((kind) => kind === 'first').length).toBe(1)
    expect(launches.length).toBe(3)
  },
)
