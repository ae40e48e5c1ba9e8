import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { runCommand } from '#fixtures/cli-host.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { lockFileOf } from '#host/files/folder-lock.ts'
import { type Backend, startBackend } from '#test-backend/backend-server.ts'

const PROGRAM = join(import.meta.dirname, '../../main.ts')

/** A program that relied on process.exit could wait for ever: here it does not end at all. */
const WITHOUT_EXIT = 'process.exit = () => {}'

const folder = mkdtempSync(join(tmpdir(), 'varn-program-'))
const template = join(folder, 'template.yaml')
const certificate = join(folder, 'certificate.pem')
/** A stack that is still being changed takes no other template. */
let stackCount = 0
let backend: Backend
let onSilence: () => void

beforeAll(async () => {
  backend = await startBackend({
    settleAfterReads: 1000,
    answer({ line }) {
      if (line.endsWith('/silent/status')) onSilence()
      return undefined
    },
  })
  writeFileSync(template, 'Resources: {}')
  writeFileSync(certificate, backend.certificate)
})
afterAll(async () => {
  await backend.close()
  rmSync(folder, { recursive: true })
})

type Run = {
  /** The exit status, or the signal that ended the process. */
  readonly status: number | string | null
  readonly out: string
  readonly err: string
}

/** Starts the program as its users do, after a script that changes its surroundings. */
function startProgram(args: readonly string[], surroundings = ''): { child: ChildProcess; ended: Promise<Run> } {
  const preload = `data:text/javascript,${encodeURIComponent(`${WITHOUT_EXIT};${surroundings}`)}`
  const child = spawn(process.execPath, ['--import', preload, PROGRAM, 'cli', ...args], {
    env: { ...process.env, ...backend.environment, NODE_EXTRA_CA_CERTS: certificate },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<Run>((resolve) => {
    let out = ''
    let err = ''
    child.stdout.setEncoding('utf8').on('data', (text) => {
      out += text
    })
    child.stderr.setEncoding('utf8').on('data', (text) => {
      err += text
    })
    child.on('close', (status, signal) => resolve({ status: status ?? signal, out, err }))
  })
  return { child, ended }
}

/** Sends signals to the program while it watches a stack. */
async function signalDuringWatch(signals: readonly NodeJS.Signals[], surroundings?: string): Promise<Run> {
  stackCount += 1
  const { child, ended } = startProgram(
    ['deploy', 'send', '--template', template, '--stack', `harbour-${stackCount}`],
    surroundings,
  )
  child.stderr?.on('data', (text) => {
    if (text.includes('_PROCESSING')) for (const signal of signals) child.kill(signal)
  })
  return ended
}

test('the command line alone prints its usage, and its version when asked', async () => {
  const [alone, version] = await Promise.all([startProgram([]).ended, startProgram(['--version']).ended])
  expect(alone).toMatchObject({
    status: 2,
    out: '',
    err: expect.stringMatching(/^kvxvarn <command>\n.*\nNo command given\n$/s),
  })
  expect(version).toEqual({ status: 0, out: '2026.11.20\n', err: '' })
})

test('a command ends by itself after an answer that unfolds beyond its cap', async () => {
  const { status, err } = await startProgram(['stack', 'status', '--stack', 'gzip-bomb']).ended
  expect({ status, isTold: err.includes('The answer of KVX is too large') }).toEqual({ status: 1, isTold: true })
})

/** Surroundings of a program that does this when it has locked the project: it has the lock for moments only. */
const whenLocked = (projectDir: string, action: string): string => `
  import fs from 'node:fs'
  import { syncBuiltinESMExports } from 'node:module'
  const { openSync } = fs
  fs.openSync = (path, ...options) => {
    const file = openSync(path, ...options)
    if (path === ${JSON.stringify(lockFileOf(projectDir))} && options[0] === 'wx') {
      ${action}
    }
    return file
  }
  syncBuiltinESMExports()`

// Windows has no signal that stands for Ctrl+C.
describe.skipIf(process.platform === 'win32')('an interrupted program', () => {
  test.each([
    ['by a terminal', ['SIGINT']],
    ['through "npm start"', ['SIGUSR2']],
    ['by a terminal that tells both processes', ['SIGINT', 'SIGUSR2']],
  ] as const)('%s ends the watch of a stack with a last line', async (_, signals) => {
    const { status, out, err } = await signalDuringWatch(signals)
    expect({ status, out, last: err.trimEnd().split('\n').at(-1) }).toEqual({
      status: 1,
      out: '',
      last: expect.stringMatching(/KVX goes on with it: kvxvarn stack status --stack harbour-\d shows where it stands/),
    })
  })

  test.each([
    ['ends without the answer that the backend owes', '', 1],
    ['is ended when something else holds it', 'setInterval(() => {}, 1000)', 'SIGKILL'],
  ])('%s', async (_, surroundings, status) => {
    const { child, ended } = startProgram(['stack', 'status', '--stack', 'silent'], surroundings)
    onSilence = () => child.kill('SIGTERM')
    expect(await ended).toEqual({
      status,
      out: '',
      err: 'The command was cancelled before it was done. What KVX had received by then still takes effect\n',
    })
  })

  test('reports an exception that nobody caught, once, and ends', async () => {
    const surroundings = "process.on('SIGWINCH', () => { throw new Error('boom') })"
    const { status, out, err } = await signalDuringWatch(['SIGWINCH'], surroundings)
    expect({ status, out }).toEqual({ status: 1, out: '' })
    expect(err).toMatch(/_PROCESSING\nThe command failed unexpectedly: boom\..*\n$/)
  })

  test.each([
    ['closed terminal', 1],
    ['second signal', 2],
  ])('a %s leaves no lock file in a project', async (_, signals) => {
    const projectDir = copySampleProject()
    onTestFinished(() => rmSync(projectDir, { recursive: true }))
    const surroundings = whenLocked(
      projectDir,
      `console.log('locked')
      for (let sent = 0; sent < ${signals}; sent += 1) setTimeout(() => process.kill(process.pid, 'SIGHUP'), 5 * sent)`,
    )
    const preload = `data:text/javascript,${encodeURIComponent(surroundings)}`
    const remove = ['cli', 'package', 'remove', '--dir', projectDir, '--package', 'x']
    const child = spawn(process.execPath, ['--import', preload, PROGRAM, ...remove])
    let told = ''
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (text) => {
        told += text
      })
    }
    await once(child, 'close')
    expect(told).toMatch(/^locked\n/)
    expect(existsSync(lockFileOf(projectDir))).toBe(false)
  })

  test('builds nothing from a script when it was told to end while it read the project', async () => {
    await runCommand(['project', 'create', folder, '--name', 'duel'])
    const projectDir = join(folder, 'duel')
    await runCommand(['dsl', 'init', '--dir', projectDir, '--package', 'goods'])
    const interrupted = whenLocked(projectDir, "process.kill(process.pid, 'SIGINT')")
    const build = startProgram(['dsl', 'build', '--dir', projectDir, '--write-ledger'], interrupted)
    expect(await build.ended).toEqual({
      status: 1,
      out: '',
      err: 'The command was cancelled. Nothing was changed\n',
    })
    expect(existsSync(join(projectDir, 'packages/goods'))).toBe(false)
  })
})
