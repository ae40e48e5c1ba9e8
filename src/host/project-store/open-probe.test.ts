import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { lockFileOf } from '#host/files/folder-lock.ts'
import { saveFoldersOf } from '#host/project-store/save/save-folders.ts'
import { probeProjectDirectory } from './open-probe.ts'

let root = ''
let project = ''

beforeEach(() => {
  root = realpathSync(mkdtempSync(join(tmpdir(), 'varn-probe-')))
  project = join(root, 'duel')
  mkdirSync(join(project, 'packages', 'game'), { recursive: true })
  writeFileSync(join(project, 'packages', 'game', 'package.json'), '{}')
  writeHeader('{ "schemaVersion": 1 }')
})
afterEach(() => rmSync(root, { recursive: true }))

const writeHeader = (text: string) => writeFileSync(join(project, 'project.json'), text)

test('a project of plain files opens, whatever else lies beside them', async () => {
  symlinkSync(root, join(project, 'notes'))
  expect(await probeProjectDirectory(project)).toEqual({ kind: 'open', targetPath: project })
})

const headerPath = () => join(project, 'project.json')
const scripts = () => join(project, 'packages', 'game', 'scripts')

test.each<[string, () => void, string, string, () => Record<string, string>]>([
  [
    'a missing folder',
    () => rmSync(project, { recursive: true }),
    'directoryMissing',
    'Project directory is missing: ',
    () => ({ path: project }),
  ],
  [
    'a link to a project',
    () => {
      renameSync(project, join(root, 'moved'))
      symlinkSync(join(root, 'moved'), project)
    },
    'notPlainDirectory',
    'Project path is not a regular directory',
    () => ({ path: project }),
  ],
  [
    'a link inside a package',
    () => symlinkSync(root, scripts()),
    'notPlainContent',
    'Project managed content must not contain symbolic links',
    () => ({ path: scripts() }),
  ],
  [
    'a folder without a project',
    () => rmSync(headerPath()),
    'projectFileMissing',
    'Project file not found',
    () => ({ path: project }),
  ],
  [
    'a folder in place of the header',
    () => {
      rmSync(headerPath())
      mkdirSync(headerPath())
    },
    'projectFileInvalid',
    'Project header is not a bounded regular file',
    () => ({ file: headerPath() }),
  ],
  ...['<<<<<<< HEAD', '{}', '{ "schemaVersion": 1, "namespacePrefix": 2 }'].map(
    (text): [string, () => void, string, string, () => Record<string, string>] => [
      `the header ${text}`,
      () => writeHeader(text),
      'projectFileInvalid',
      'Project header format is invalid',
      () => ({ file: headerPath() }),
    ],
  ),
  [
    'a newer header of another form',
    () => writeHeader('{ "schemaVersion": 2, "name": "duel" }'),
    'savedByNewerVersion',
    'Project was saved by a newer version (schema 2)',
    () => ({ version: '2', supported: '1' }),
  ],
  [
    'an older header',
    () => writeHeader('{ "schemaVersion": 0 }'),
    'unsupportedVersion',
    'Project schema version 0 is not supported',
    () => ({ version: '0', supported: '1' }),
  ],
])('%s does not open', async (_, change, kind, message, params) => {
  change()
  expect(await probeProjectDirectory(project)).toEqual({
    kind: 'failure',
    message: expect.stringContaining(message),
    localization: { messageKey: `validation:adapters.project.open.${kind}`, params: params() },
  })
})

test('a path that leads through a link is not canonical', async () => {
  symlinkSync(root, join(root, 'games'))
  expect(await probeProjectDirectory(join(root, 'games', 'duel'))).toMatchObject({
    message: 'Project path is not canonical',
  })
})

test('what an interrupted save left is told in place of all else', async () => {
  mkdirSync(saveFoldersOf(project).backupDir)
  rmSync(headerPath())
  expect(await probeProjectDirectory(project)).toMatchObject({
    kind: 'failure',
    localization: { messageKey: 'validation:projectSave.interruptedSave.empty' },
  })
})

test('a project whose files a save is just replacing opens once they are there', async () => {
  writeFileSync(lockFileOf(project), '')
  renameSync(headerPath(), join(root, 'staged.json'))
  const outcome = probeProjectDirectory(project)
  setTimeout(() => {
    renameSync(join(root, 'staged.json'), headerPath())
    rmSync(lockFileOf(project))
  }, 100)
  expect(await outcome).toEqual({ kind: 'open', targetPath: project })
})
