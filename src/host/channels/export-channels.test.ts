/*
 * Exercises the export channel against real folders in the temporary directory, with a scripted
 * shell in place of the folder dialog. Each test queues the answers of the dialog, sends requests
 * and then compares both the reply and the files on disk. Together they fix which folders are
 * accepted, what happens to existing files, and that a vanished page causes no write.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import { temporaryId } from '#host/files/replace-file.ts'
import { createChannelRegistry } from './channel-registry.ts'
import { registerExportChannels } from './export-channels.ts'

let folder = ''
beforeEach(() => {
  // The temporary directory may itself lie behind a link. Replies name resolved paths, so the
  // expected ones must start from a resolved folder, too.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-export-')))
})
afterEach(() => rmSync(folder, { recursive: true }))

const files = [
  { fileName: 'shop.yaml', content: 'new' },
  { fileName: 'guilds.yaml', content: 'new' },
]

/**
 * Gives the shell along with the window, since the tests queue dialog answers on the shell but
 * send requests through the window.
 */
async function openWindow() {
  const shell = createScriptedShell()
  const channels = createChannelRegistry(() => {})
  registerExportChannels(channels, { dialogs: shell.dialogs, textFor: () => createTranslator('en') })
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest: channels.onRequest, onWindowClosed() {}, onLastWindowClosed() {} })
  return { shell, window: await shell.openWindow() }
}

test('templates are written for their owner only, and replace no other file', async () => {
  const { shell, window } = await openWindow()
  // Starts out readable for others, so the later check of the mode proves that a replaced file
  // does not keep its old permissions.
  writeFileSync(join(folder, 'shop.yaml'), 'old', { mode: 0o644 })
  writeFileSync(join(folder, 'notes.txt'), 'mine')
  // Answers are used in order: the first request gets the folder, the second gets null, which
  // stands for a dismissed dialog.
  shell.folderAnswers.push(folder, null)
  const written = { kind: 'success', targetDir: folder, writtenFiles: ['shop.yaml', 'guilds.yaml'] }
  expect(await window.request('exportDeployTemplates', { files })).toEqual({ reply: written })
  expect(filesIn(folder)).toEqual({ 'shop.yaml': 'new', 'guilds.yaml': 'new', 'notes.txt': 'mine' })
  // The mask strips the bits for the file type: 0o100600 & 0o777 gives 0o600.
  expect(statSync(join(folder, 'shop.yaml')).mode & 0o777).toBe(0o600)
  expect(await window.request('exportDeployTemplates', { files })).toEqual({ reply: { kind: 'cancelled' } })
})

test('a file that cannot be written is named, and a name that leads out of the folder is refused', async () => {
  const { shell, window } = await openWindow()
  const out = join(folder, 'out')
  // A directory that bears the name of a template blocks that one file, while guilds.yaml can
  // still be written.
  mkdirSync(join(out, 'shop.yaml'), { recursive: true })
  shell.folderAnswers.push(out, out)
  const outside = { fileName: '../escaped.yaml', content: 'new' }
  expect(await window.request('exportDeployTemplates', { files: [...files, outside] })).toMatchObject({
    reply: {
      kind: 'partialSuccess',
      writtenFiles: ['guilds.yaml'],
      failedFiles: [
        { fileName: 'shop.yaml', reason: 'occupied' },
        { fileName: '../escaped.yaml', reason: 'unsafeName' },
      ],
    },
  })
  // Alone, the unsafe name leaves no file written, which turns the partial success into a failure.
  expect(await window.request('exportDeployTemplates', { files: [outside] })).toMatchObject({
    reply: { kind: 'failure' },
  })
  // Looks from the parent of the chosen folder, because that is where ../escaped.yaml would have
  // landed.
  expect(filesIn(folder)).toEqual({ 'out/guilds.yaml': 'new' })
})

test('nothing is written among the packages of any project, also through a link', async () => {
  const { shell, window } = await openWindow()
  const packages = join(folder, 'game/packages/goods')
  mkdirSync(packages, { recursive: true })
  writeFileSync(join(folder, 'game/project.json'), '{}')
  symlinkSync(packages, join(folder, 'link'))
  // Two answers lead to the packages, directly and through the link, and both must be refused with
  // the same project folder. The third is the project folder itself, which is allowed.
  shell.folderAnswers.push(packages, join(folder, 'link'), join(folder, 'game'))
  for (const _ of ['itself', 'through a link']) {
    expect(await window.request('exportDeployTemplates', { files })).toMatchObject({
      reply: { kind: 'insidePackages', projectFolder: join(folder, 'game') },
    })
  }
  expect(await window.request('exportDeployTemplates', { files })).toMatchObject({ reply: { kind: 'success' } })
  expect(filesIn(packages)).toEqual({})
})

test('a link to a folder is as good as the folder, and what a killed export has left there goes', async () => {
  const { shell, window } = await openWindow()
  const out = join(folder, 'out')
  mkdirSync(out)
  symlinkSync(out, join(folder, 'link'))
  // spawnSync returns only after the child has ended, so its pid belongs to a process that no
  // longer runs.
  const killed = spawnSync(process.execPath, ['-e', ''])
  // A temporary id carries the pid of its maker between dashes. Putting in the pid of the ended
  // child makes the file look like the remains of another export; with the pid of this process it
  // would seem to be still in use.
  const id = temporaryId().replace(`-${process.pid}-`, `-${killed.pid}-`)
  writeFileSync(join(out, `.varn-${id}.tmp`), '')
  // Makes sure that the leftover is there before the export, as otherwise its absence afterwards
  // would prove nothing.
  expect(Object.keys(filesIn(out))).toHaveLength(1)
  shell.folderAnswers.push(join(folder, 'link'))
  expect(await window.request('exportDeployTemplates', { files })).toMatchObject({
    reply: { kind: 'success', targetDir: out },
  })
  expect(Object.keys(filesIn(out)).sort()).toEqual(['guilds.yaml', 'shop.yaml'])
})

test('a page that left while its user was choosing writes nothing', async () => {
  const { shell, window } = await openWindow()
  // An answer given as a function runs while the dialog is open, so the reload falls exactly
  // between the question and the check after it.
  shell.folderAnswers.push(() => {
    window.reload()
    return folder
  })
  expect(await window.request('exportDeployTemplates', { files })).toMatchObject({
    rejection: { code: 'IPC_NAVIGATION_INTERRUPTED' },
  })
  expect(filesIn(folder)).toEqual({})
})
