import { cpSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { cliHost } from '#fixtures/cli-host.ts'
import { whileHeld } from '#fixtures/held-file.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { assembleCatalogForCommand } from './catalog.ts'
import { loadProjectForCommand } from './load-project.ts'
import { projectDirHint } from './project-dir.ts'
import { saveProjectForCommand } from './save-project.ts'

let folder = ''
let projectDir = ''

beforeEach(() => {
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-load-')))
  projectDir = copySampleProject()
})
afterEach(() => {
  for (const path of [folder, projectDir]) rmSync(path, { recursive: true })
})

const host = cliHost({ remotePackages: { cacheRoot: join(tmpdir(), 'varn-no-cache') } })

const load = (more: { readonly refuseIncomplete?: boolean; readonly signal?: AbortSignal } = {}) =>
  loadProjectForCommand(
    { projectDir, catalogsDir: host.defaultCatalogsDir, allowedExternalRoots: [] },
    { host, ...more },
  )

test('a directory that holds no project is told from one that does not exist, and from a file', async () => {
  const file = join(folder, 'file')
  writeFileSync(file, '')
  const remedy = 'pass --dir with the project directory (the one holding project.json)'
  expect(await Promise.all([projectDir, folder, file, join(folder, 'gone')].map(projectDirHint))).toEqual([
    undefined,
    `${folder} holds no project.json: ${remedy}.`,
    `${file} is not a directory: ${remedy}.`,
    `${join(folder, 'gone')} does not exist: ${remedy}, or create a project there with project create <parent-dir> ` +
      '--name <projectName>.',
  ])
})

test('a save that was killed while it replaced the header is told, and no other directory is asked for', async () => {
  mkdirSync(join(projectDir, 'varn-save-backup'))
  renameSync(join(projectDir, 'project.json'), join(projectDir, 'varn-save-backup/project.json'))
  expect(await load()).toMatchObject({
    kind: 'failure',
    error: { message: expect.stringMatching(/varn-save-backup/) },
  })
})

test('the shipped catalog is known by any path, and another one that fails is not blamed on the installation', () => {
  const { defaultCatalogsDir } = host
  const asTyped = `${relative('', defaultCatalogsDir)}/`
  expect(assembleCatalogForCommand(asTyped, host)).toMatchObject({ kind: 'success', value: { diagnostics: [] } })
  const messageFor = (catalogsDir: string, shipped: string) => {
    const assembled = assembleCatalogForCommand(catalogsDir, { ...host, defaultCatalogsDir: shipped })
    return assembled.kind === 'failure' ? assembled.error.message : ''
  }
  expect(messageFor(folder, folder)).toMatch(/\. Install the program again$/)
  expect(messageFor(folder, defaultCatalogsDir)).toContain(`or leave --catalogs out to read ${defaultCatalogsDir},`)
})

test('a save deletes nothing that its command never showed', async () => {
  const note = join(projectDir, 'packages/notes.txt')
  writeFileSync(note, 'ideas')
  const files = filesIn(projectDir)
  const loaded = Result.unwrap(await load())
  const saved = await saveProjectForCommand({ loaded, edited: loaded.data.project, failureMessage: 'It was not saved' })
  expect(saved).toMatchObject({ error: { code: 'CLI_PROJECT_SAVE_FAILED' } })
  expect(saved).toMatchObject({ error: { message: expect.stringContaining('notes.txt. The next save removes them') } })
  expect(filesIn(projectDir)).toEqual(files)

  const refused = await load({ refuseIncomplete: true })
  expect(refused).toMatchObject({
    error: {
      code: 'CLI_PROJECT_INCOMPLETE',
      message: expect.stringMatching(
        /loaded with 1 diagnostic\(s\), .*\n {2}\[warning\] .* notes\.txt\. The next save/,
      ),
      detail: [{ code: 'stray_entries', severity: 'warning' }],
    },
  })
})

function rewrite(path: string, text: string, other: string): void {
  const file = join(projectDir, path)
  writeFileSync(file, readFileSync(file, 'utf8').replace(text, other))
}

const ROLE_ROWS = 'packages/roles/instances/authored/p-roles/dt_Role'

test.each<[string, () => void, RegExp]>([
  [
    'a folder without its manifest',
    () => rmSync(join(projectDir, 'packages/season/package.json')),
    /packages\/season has no package\.json\. Restore the file, or delete the folder[^\n]*$/,
  ],
  [
    'a row under another name',
    () => renameSync(join(projectDir, ROLE_ROWS, 'row_master.json'), join(projectDir, ROLE_ROWS, 'copy.json')),
    /^Could not load the project .*:\n.*\/copy\.json: By its content, it should be called row_master\.json\.[^\n]*$/,
  ],
  [
    'a change of a row that names another one',
    () => rewrite('packages/season/instances/overlay/p-guilds/dt_GuildKind/clan.json', '"clan"', '"klan"'),
    /clan\.json: .* called klan\.json\. .*, or correct the ID in it\./,
  ],
  [
    'a row beside its copy',
    () => cpSync(join(projectDir, ROLE_ROWS, 'row_master.json'), join(projectDir, ROLE_ROWS, 'row_master (1).json')),
    /row_master\.json is there too\. Keep the right one, and delete the other\./,
  ],
  [
    'a package whose ID was changed in its manifest alone',
    () => rewrite('packages/roles/package.json', '"id": "roles"', '"id": "ranks"'),
    /^Could not load the project .*:\n.*\/package\.json: .* as "roles"\. Change its ID to "roles"\.$/,
  ],
  [
    'a newer format',
    () => writeFileSync(join(projectDir, 'project.json'), '{"schemaVersion": 2}'),
    /newer version .*Update KVX Varn, then open the project again\.$/,
  ],
  [
    'an interrupted save',
    () => mkdirSync(join(projectDir, 'varn-save-backup')),
    /no other KVX Varn window or kvxvarn command.*delete that folder and try again/,
  ],
  [
    'a damaged manifest of a package that others need',
    () => writeFileSync(join(projectDir, 'packages/roles/package.json'), '{'),
    /^Could not load the project .*:\n.*roles\/package\.json: This is not valid JSON\. [^\n]*$/,
  ],
])('%s is told with its place and the way out', async (_, damage, message) => {
  damage()
  expect(await load()).toMatchObject({ error: { message: expect.stringMatching(message) } })
})

test('nobody is asked to correct or restore a file that another program holds', async () => {
  const failed = await whileHeld(join(projectDir, 'packages/roles/package.json'), load)
  const message = /roles\/package\.json could not be read\. Check that .* EBUSY[^\n]*$/
  expect(failed).toMatchObject({ error: { message: expect.stringMatching(message) } })
})

test('a package in a folder that may not be read is told with the option that allows it', async () => {
  const manifest = { id: 'shared', name: 'Shared', version: '1.0.0' }
  writeFileSync(join(folder, 'package.json'), JSON.stringify(manifest))
  const dependencies = { shared: `file:${folder}` }
  writeFileSync(
    join(projectDir, 'packages/roles/package.json'),
    JSON.stringify({ id: 'roles', name: 'Roles', version: '1.0.0', dependencies }),
  )
  const { diagnostics } = Result.unwrap(await load())
  expect(diagnostics.map(({ message }) => message)).toEqual([
    expect.stringContaining(`In the CLI, that is --allow-external ${folder}.`),
  ])
})

test('an interrupted load ends the command', async () => {
  const signal = AbortSignal.abort()
  expect(await load({ signal })).toMatchObject({ error: { code: 'CLI_COMMAND_CANCELLED' } })
})
