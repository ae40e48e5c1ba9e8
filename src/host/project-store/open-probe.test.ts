/*
 * Tries the probe on a small project in a temporary folder, which each test damages in one way
 * before it looks. The table pairs each kind of damage with the failure kind, a part of the
 * message and the parameters that the user's text needs. The last tests cover paths through links,
 * the remains of a save that broke off, and a save that is still running.
 */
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
  // The probe refuses a path that is not canonical, and the temporary folder itself may lie behind
  // a link.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'varn-probe-')))
  project = join(root, 'duel')
  mkdirSync(join(project, 'packages', 'game'), { recursive: true })
  writeFileSync(join(project, 'packages', 'game', 'package.json'), '{}')
  writeHeader('{ "schemaVersion": 1 }')
})
afterEach(() => rmSync(root, { recursive: true }))

const header = () => join(project, 'project.json')
const scripts = () => join(project, 'packages', 'game', 'scripts')
const writeHeader = (text: string) => writeFileSync(header(), text)

test('a project of plain files opens, whatever else lies beside them', async () => {
  // Only the managed entries are checked for links, and "notes" is not one of them.
  symlinkSync(root, join(project, 'notes'))
  expect(await probeProjectDirectory(project)).toEqual({ kind: 'open', targetPath: project })
})

/**
 * These are functions because the paths are known only once the setup before each test has run.
 */
const atProject = () => ({ path: project })
const atScripts = () => ({ path: scripts() })
const atHeader = () => ({ file: header() })
const versions = (version: string) => () => ({ version, supported: '1' })

/**
 * The link leads to a complete project, so that nothing but the link itself can be the cause of
 * the refusal.
 */
function replaceByLink(): void {
  renameSync(project, join(root, 'moved'))
  symlinkSync(join(root, 'moved'), project)
}

/**
 * A folder passes the check of the managed content, which allows folders, and is refused only when
 * the header is read.
 */
function replaceByFolder(): void {
  rmSync(header())
  mkdirSync(header())
}

test.each<[string, () => void, string, string, () => object]>([
  ['a missing folder', () => rmSync(project, { recursive: true }), 'directoryMissing', 'missing: ', atProject],
  ['a link to a project', () => replaceByLink(), 'notPlainDirectory', 'is not a regular directory', atProject],
  [
    'a link in a package',
    () => symlinkSync(root, scripts()),
    'notPlainContent',
    'not contain symbolic links',
    atScripts,
  ],
  ['a folder without a project', () => rmSync(header()), 'projectFileMissing', 'Project file not found', atProject],
  ['a folder as header', () => replaceByFolder(), 'projectFileInvalid', 'is not a bounded regular file', atHeader],
  ['a merge conflict', () => writeHeader('<<<<<<< HEAD'), 'projectFileInvalid', 'format is invalid', atHeader],
  ['a header without version', () => writeHeader('{}'), 'projectFileInvalid', 'format is invalid', atHeader],
  ['a newer form', () => writeHeader('{"schemaVersion":2,"a":1}'), 'savedByNewerVersion', '(schema 2)', versions('2')],
  ['an older form', () => writeHeader('{"schemaVersion":0}'), 'unsupportedVersion', 'version 0 is not', versions('0')],
])('%s does not open', async (_, change, kind, message, params) => {
  change()
  expect(await probeProjectDirectory(project)).toEqual({
    kind: 'failure',
    message: expect.stringContaining(message),
    localization: { messageKey: `validation:adapters.project.open.${kind}`, params: params() },
  })
})

test('a path that leads through a link is not canonical', async () => {
  // Here "duel" is a real folder and only its parent is a link, so the refusal comes from
  // comparing the canonical path with the given one.
  symlinkSync(root, join(root, 'games'))
  expect(await probeProjectDirectory(join(root, 'games', 'duel'))).toMatchObject({
    message: 'Project path is not canonical',
  })
})

test('what an interrupted save left is told in place of all else', async () => {
  mkdirSync(saveFoldersOf(project).backupDir)
  // The missing header alone would give "projectFileMissing"; the backup folder is looked for
  // earlier and decides the outcome.
  rmSync(header())
  expect(await probeProjectDirectory(project)).toMatchObject({
    kind: 'failure',
    localization: { messageKey: 'validation:projectSave.interruptedSave.empty' },
  })
})

test('a project whose files a save is just replacing opens once they are there', async () => {
  writeFileSync(lockFileOf(project), '')
  renameSync(header(), join(root, 'staged.json'))
  // Not awaited yet: the first look has to find the lock in place and the header gone.
  const outcome = probeProjectDirectory(project)
  setTimeout(() => {
    // The header returns before the lock goes, as in a save, and 100 ms is well within the time
    // that the probe waits.
    renameSync(join(root, 'staged.json'), header())
    rmSync(lockFileOf(project))
  }, 100)
  expect(await outcome).toEqual({ kind: 'open', targetPath: project })
})
