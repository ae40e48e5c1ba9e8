import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setDefaultCACertificates } from 'node:tls'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runCommand } from '#fixtures/cli-host.ts'
import { jsonAnswer } from '#test-backend/answers.ts'
import { type Backend, startBackend } from '#test-backend/backend-server.ts'

const SECRET = 'a "secret" of the game'
const GUID = '0123456789abcdef0123456789abcdef'

let backend: Backend
let folder = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-environment-'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
  await backend.close()
})

async function connectTo(outputs: Readonly<Record<string, string>>): Promise<void> {
  const items = Object.entries(outputs).map(([name, value]) => ({ name, value }))
  backend = await startBackend({
    answer: ({ line }) => (line === 'GET deploy /stack/default/output' ? jsonAnswer({ items }) : undefined),
  })
  setDefaultCACertificates([backend.certificate])
  const variables = { ...backend.environment, KVX_OTP: undefined, VARN_DATA_HOME: join(folder, 'data') }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
}

function unityProject(files: Readonly<Record<string, string>> = {}): string {
  const all = {
    'ProjectSettings/ProjectVersion.txt': 'm_EditorVersion: 6000.0.32f1\n',
    'Packages/manifest.json': '{ "dependencies": {} }',
    'Assets/Scenes/Main.unity': '',
    ...files,
  }
  for (const [name, text] of Object.entries(all)) {
    const path = join(folder, 'game', name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  return join(folder, 'game')
}

const META = `fileFormatVersion: 2\nguid: ${GUID}\n`
const SDK = { 'Library/PackageCache/kvx@1/Runtime/KvxEnvironment.cs.meta': META }

test('the game gets with what it signs in, and nobody else reads the secret', async () => {
  await connectTo({ ClientId: 'game-1', ClientSecret: SECRET })
  const game = unityProject(SDK)
  const file = join(game, 'Assets/KvxEnvironment.asset')
  expect(await runCommand(['code', 'environment', '--out', game])).toEqual({ status: 0, out: file, err: '' })
  const asset = readFileSync(file, 'utf8')
  for (const part of [GUID, SECRET, 'game-1', 'region-1']) expect(asset).toContain(part)
  expect((await runCommand(['code', 'environment', '--out', game, '--json'])).out).not.toContain('secret')
})

test.each([
  ['no Unity project', {}, () => join(folder, 'data'), /data is not there: pass --out with/],
  ['a project without the SDK', {}, () => unityProject(), /Open the project in Unity, add the SDK/],
  ['a backend without credentials', { ClientId: '' }, () => unityProject(SDK), /"default".* no client ID/],
])('%s: the command says so and writes nothing', async (_, outputs, folderOf, told) => {
  await connectTo({ ClientId: 'game-1', ClientSecret: SECRET, ...outputs })
  const out = folderOf()
  const { err } = await runCommand(['code', 'environment', '--out', out])
  expect(err).toMatch(told)
  expect(existsSync(join(out, 'Assets/KvxEnvironment.asset'))).toBe(false)
})

test('an SDK that was imported among the assets is found', async () => {
  await connectTo({ ClientId: 'game-1', ClientSecret: SECRET })
  const game = unityProject({ 'Assets/Plugins/Kvx/KvxEnvironment.cs.meta': META })
  expect(await runCommand(['code', 'environment', '--out', game])).toMatchObject({ status: 0, err: '' })
  expect(readFileSync(join(game, 'Assets/KvxEnvironment.asset'), 'utf8')).toContain(GUID)
})

test.skipIf(process.getuid?.() === 0 || process.platform === 'win32')(
  'a package that may not be read is named unless the SDK is elsewhere',
  async () => {
    await connectTo({ ClientId: 'game-1', ClientSecret: SECRET })
    const game = unityProject({ 'Packages/locked/package.json': '{}' })
    const locked = join(game, 'Packages/locked')
    chmodSync(locked, 0)
    try {
      expect((await runCommand(['code', 'environment', '--out', game])).err).toContain(`The folder ${locked} cannot be`)
      unityProject(SDK)
      expect((await runCommand(['code', 'environment', '--out', game])).status).toBe(0)
    } finally {
      chmodSync(locked, 0o755)
    }
  },
)
