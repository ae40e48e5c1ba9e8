/*
 * Runs the project create command against a real temporary directory and checks its output, its
 * exit status and what is on the disk afterwards. The directory is filled once with a taken
 * folder, a leftover of an interrupted save, an existing project and three links, and the tests
 * share it. Refused commands must leave it unchanged, while successful ones add projects that stay
 * until the end, so a new test needs a name that is still free.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runCommand } from '#fixtures/cli-host.ts'
import { filesIn } from '#fixtures/project-folders.ts'

let folder = ''

beforeAll(() => {
  // Resolves links in the temporary path, so that the paths expected below do not depend on
  // whether the command resolves them.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-create-')))
  writeFileSync(join(folder, 'file'), '')
  mkdirSync(join(folder, 'taken'))
  writeFileSync(join(folder, 'taken/notes.txt'), '')
  // A directory that holds nothing but a staging folder still counts as free for a new project,
  // which the test of the killed command relies on.
  mkdirSync(join(folder, 'left/varn-save-staging'), { recursive: true })
  mkdirSync(join(folder, 'game/packages'), { recursive: true })
  // Together with the packages folder this makes game a project, though the file is empty.
  writeFileSync(join(folder, 'game/project.json'), '')
  // The targets are relative to the folder of the link. Nothing named gone is ever made, so this
  // link stays broken.
  symlinkSync('gone', join(folder, 'dangling'))
  symlinkSync('file', join(folder, 'to-file'))
  symlinkSync('taken', join(folder, 'to-folder'))
})
afterAll(() => rmSync(folder, { recursive: true }))

const create = (parentDir: string, ...args: readonly string[]) =>
  runCommand(['project', 'create', join(folder, parentDir), ...args])

test('a project has one package of its name, and is made once', async () => {
  const projectDir = join(folder, 'my duel')
  expect(await create('', '--name', 'my duel')).toEqual({ status: 0, out: projectDir, err: '' })
  expect(filesIn(projectDir)).toEqual({
    'packages/game/package.json': '{\n  "id": "game",\n  "name": "my duel",\n  "version": "1.0.0"\n}\n',
    'project.json': '{\n  "schemaVersion": 1,\n  "namespacePrefix": "MyDuelData"\n}\n',
  })
  // With --json the refusal comes on the standard output. The path holds a blank, so the suggested
  // option has to quote it.
  const again = await create('', '--name', 'my duel', '--json')
  expect(JSON.parse(again.out).error).toEqual({
    code: 'DIRECTORY_ALREADY_EXISTS',
    message:
      `Directory already exists: ${projectDir}. It already holds a project: work on that one with --dir ` +
      `'${projectDir}', or run project create again with another --name or <parent-dir>`,
  })
})

/**
 * Each letter takes two bytes in UTF-8. 150 letters make 300 bytes, more than the 255 that common
 * file systems allow for a name; 70 letters make 140 bytes, which fit, but exceed the 64
 * characters of a project name. So the two cases reach different checks.
 */
const long = (length: number) => 'ä'.repeat(length)

test.each<[string, readonly [string, ...string[]], string]>([
  ['a folder that is taken', ['', '--name', 'taken'], 'To make a new project, run project create again with another'],
  ['a missing parent', ['nowhere/x', '--name', 'a'], '/nowhere/x does not exist: create it first, or run project'],
  ['a parent below a file', ['file/x', '--name', 'a'], '/file is a file, not a folder: run project create again with'],
  ['a link to nothing', ['dangling', '--name', 'a'], 'to gone, which leads to nothing that exists: run project create'],
  ['a link to a file', ['to-file/x', '--name', 'a'], 'to file, which is not a folder: run project create again with a'],
  ['a missing folder below a link', ['to-folder/x', '--name', 'a'], '/to-folder/x does not exist: create it first'],
  ['a reserved name', ['', '--name', 'con'], 'Directory name "con" is a reserved name'],
  ['a place among packages', ['game/packages', '--name', 'a'], 'packages of the project and nothing else. Run project'],
  ['no name', [''], 'No name is given: pass --name'],
  ['a name without its option', ['', 'my duel'], "Pass the name of the project as --name 'my duel'"],
  ['an id without letters', ['', '--name', 'a', '--package-id', '-.-'], 'No folder name can be made from this package'],
  ['an id that Windows takes for a device', ['', '--name', 'a', '--package-id', 'con'], 'Pass another --package-id'],
  ['an id that is too long', ['', '--name', 'a', '--package-id', 'a'.repeat(300)], '(300 bytes), longer than the file'],
  ['a name that is too long', ['', '--name', long(150)], 'bytes), a path longer than the file system allows. Run'],
  ['a name that no package can have', ['', '--name', long(70)], 'cannot name a project: pass --name with at most 64'],
])('%s is refused with what to do, and nothing is made', async (_, [parentDir, ...args], message) => {
  // Listed with all subfolders, to notice a file that a refused command leaves deeper down.
  const before = readdirSync(folder, { recursive: true })
  const { status, err } = await create(parentDir, ...args)
  expect({ status, err }).toEqual({ status: 2, err: expect.stringContaining(message) })
  expect(readdirSync(folder, { recursive: true })).toEqual(before)
})

test('the rest of a killed command becomes the project', async () => {
  expect(await create('', '--name', 'left')).toMatchObject({ status: 0, err: '' })
  // The staging folder is gone once the save has succeeded.
  expect(readdirSync(join(folder, 'left')).toSorted()).toEqual(['packages', 'project.json'])
})

// The administrator may write everywhere.
test.skipIf(process.getuid?.() === 0 || process.platform === 'win32')('a closed parent is named', async () => {
  mkdirSync(join(folder, 'closed'))
  // The owner may list and enter the folder but not write to it. It stays empty, so the cleanup
  // can still remove it.
  chmodSync(join(folder, 'closed'), 0o500)
  const { err } = await create('closed', '--name', 'a')
  expect(err).toContain(`may not write to ${join(folder, 'closed')}: run project create again with a <parent-dir>`)
})
