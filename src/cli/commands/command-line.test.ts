import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ACCOUNT, PROJECT, startBackend } from '#test-backend/backend-server.ts'

const PROGRAM = join(import.meta.dirname, '../../main.ts')

type Run = { readonly status: number | null; readonly out: string; readonly err: string }

/** Starts the program as its users do, and presses Ctrl+C once its error stream holds the given text. */
function runProgram(args: readonly string[], environment: NodeJS.ProcessEnv = {}, interruptAt?: string): Promise<Run> {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [PROGRAM, ...args], {
      env: { ...process.env, ...environment },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let out = ''
    let err = ''
    child.stdout.setEncoding('utf8').on('data', (text) => {
      out += text
    })
    child.stderr.setEncoding('utf8').on('data', (text) => {
      err += text
      if (interruptAt !== undefined && text.includes(interruptAt)) child.kill('SIGINT')
    })
    child.on('close', (status) => resolve({ status, out, err }))
  })
}

test('the command line alone prints its usage, and its version when asked', async () => {
  const [alone, version] = await Promise.all([runProgram(['cli']), runProgram(['cli', '--version'])])
  expect(alone).toMatchObject({
    status: 2,
    out: '',
    err: expect.stringMatching(/^kvxvarn <command>\n.*\nNo command given\n$/s),
  })
  expect(version).toEqual({ status: 0, out: '2026.11.20\n', err: '' })
})

// Windows has no signal that stands for Ctrl+C.
test.skipIf(process.platform === 'win32')('Ctrl+C ends the watch of a stack with a last line', async () => {
  const backend = await startBackend({ settleAfterReads: 100 })
  const folder = mkdtempSync(join(tmpdir(), 'varn-program-'))
  const template = join(folder, 'template.yaml')
  const certificate = join(folder, 'certificate.pem')
  writeFileSync(template, 'Resources: {}')
  writeFileSync(certificate, backend.certificate)
  const environment = {
    KVX_ENDPOINT: backend.endpoint,
    NODE_EXTRA_CA_CERTS: certificate,
    KVX_EMAIL: ACCOUNT.email,
    KVX_PASSWORD: ACCOUNT.password,
    KVX_PROJECT: PROJECT.name,
    KVX_REGION: 'region-1',
  }
  const { status, out, err } = await runProgram(
    ['cli', 'deploy', 'send', '--template', template, '--stack', 'harbour'],
    environment,
    'CREATE_PROCESSING',
  )
  expect({ status, out, last: err.trimEnd().split('\n').at(-1) }).toEqual({
    status: 1,
    out: '',
    last: 'The wait for harbour was cancelled',
  })
  await backend.close()
  rmSync(folder, { recursive: true })
})
