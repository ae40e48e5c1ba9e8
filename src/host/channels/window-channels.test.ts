/*
 * Drives the window channels through a scripted shell, with small fakes for the path command, the
 * language setter and the download page. Recent projects live in a real file in a temporary
 * folder, and everything is built anew before each test. Some tests leave or reload the page in
 * the middle of a request and check that it is rejected and nothing has changed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createScriptedShell, type ScriptedShell, type ScriptedWindow } from '#fixtures/scripted-shell.ts'
import { createRecentProjectsStore, type RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import { createWindowChannels } from './window-channels.ts'

let folder = ''
let shell: ScriptedShell
let window: ScriptedWindow
let recentProjects: RecentProjectsStore
let hostLog: string[] = []
let languages: string[] = []
let installed = 0

const question = {
  type: 'question',
  message: 'Install?',
  buttons: ['Yes', 'No'],
  defaultButton: 0,
  cancelButton: 1,
} as const
const done = { type: 'info', message: 'Done', buttons: ['OK'], defaultButton: 0, cancelButton: 0 } as const

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varn-channels-'))
  hostLog = []
  languages = []
  installed = 0
  recentProjects = createRecentProjectsStore({ getFilePath: () => join(folder, 'recent.json') })
  shell = createScriptedShell()
  const { onRequest } = createWindowChannels({
    recentProjects,
    pathCommand: {
      dialogs: shell.dialogs,
      // Asks first and installs only on button 0, then shows a second box. An agreed installation
      // thus uses two button answers and a refused one uses one.
      async install(_, messageBox) {
        if ((await messageBox(question)) !== 0) return false
        installed += 1
        await messageBox(done)
        return true
      },
    },
    setWindowLanguage: (from, language) => languages.push(`${from.id}: ${language}`),
    // Only ja opens a page here, so the two replies differ only if the requested language gets
    // this far.
    openLocalizedPage: async (language) => language === 'ja',
    log: (line) => hostLog.push(line),
  })
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest, onWindowClosed() {}, onLastWindowClosed() {} })
  window = await shell.openWindow()
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a window lists and forgets recent projects', async () => {
  await recentProjects.remember({ canonicalPath: '/a', name: 'A' })
  const [project] = await recentProjects.list()
  expect(await window.request('listRecentProjects')).toEqual({ reply: [project] })
  expect(await window.request('removeRecentProject', { recentProjectId: project?.id ?? '' })).toEqual({ reply: true })
  expect(await window.request('listRecentProjects')).toEqual({ reply: [] })
})

test('a window answers its own close request once', async () => {
  const other = await shell.openWindow()
  const answer = { requestId: window.requestClose(), decision: 'discard' }
  // The id is right but the window is not, so the answer counts for nothing and leaves the request
  // open for its owner.
  expect(await other.request('respondToAppClose', answer)).toEqual({ reply: false })
  expect(await window.request('respondToAppClose', answer)).toEqual({ reply: true })
  expect(window.isDestroyed()).toBe(true)
})

test('a window tells its language and opens the download page in it', async () => {
  expect(await window.request('setAppLanguage', { language: 'ko' })).toEqual({ reply: null })
  expect(languages).toEqual([`${window.id}: ko`])
  expect(await window.request('openDownloadPage', { language: 'ja' })).toEqual({ reply: true })
  expect(await window.request('openDownloadPage', { language: 'fr' })).toEqual({ reply: false })
})

test('the command is installed when the user agrees, with every box over the window that asked', async () => {
  // The first request takes 0 for Yes and 0 for OK, the second takes 1 for No, which makes three
  // boxes.
  shell.buttonAnswers.push(0, 0, 1)
  expect(await window.request('installPathCommand')).toEqual({ reply: true })
  expect(await window.request('installPathCommand')).toEqual({ reply: false })
  expect(installed).toBe(1)
  expect(shell.shownDialogs.map((dialog) => dialog.window.id)).toEqual([window.id, window.id, window.id])
})

test.each([
  ['reloads', () => window.reload()],
  ['is closed', () => window.close()],
])('a window that %s while the question is open gets nothing installed and no further box', async (_, leave) => {
  // The page goes while the box is open, and the box is still answered with Yes. The request has
  // to fail at that point, before the counter rises or the second box appears.
  shell.buttonAnswers.push(() => {
    leave()
    return 0
  })
  const outcome = await window.request('installPathCommand')
  expect(outcome).toMatchObject({ rejection: { code: 'IPC_NAVIGATION_INTERRUPTED' } })
  expect(installed).toBe(0)
  expect(shell.shownDialogs).toHaveLength(1)
})

test('a page that has been left changes no file', async () => {
  await recentProjects.remember({ canonicalPath: '/a', name: 'A' })
  const [project] = await recentProjects.list()
  // Not awaited yet, so that the page is reloaded while the request is still under way.
  const removal = window.request('removeRecentProject', { recentProjectId: project?.id ?? '' })
  window.reload()
  expect(await removal).toMatchObject({ rejection: { code: 'IPC_NAVIGATION_INTERRUPTED' } })
  expect(await recentProjects.list()).toEqual([project])
})

test('an unreadable file of recent projects fails its requests; the window learns its path, the log the reason', async () => {
  // This content cannot be read as a list of projects. The exact comparison below also shows that
  // the reply names the path but not the underlying error.
  writeFileSync(join(folder, 'recent.json'), 'secret')
  const outcome = await window.request('listRecentProjects')
  expect(outcome).toEqual({
    rejection: {
      code: 'IPC_INTERNAL_ERROR',
      message: 'The IPC request could not be completed',
      requestId: expect.any(String),
      obstacle: { kind: 'unreadableFile', path: join(folder, 'recent.json') },
    },
  })
  // The same id appears in the reply and in the log, so a failure seen in the window can be
  // matched to its logged reason.
  const requestId = 'rejection' in outcome ? outcome.rejection.requestId : ''
  expect(hostLog).toEqual([
    expect.stringContaining(`listRecentProjects failed, request ${requestId}: Error: ${folder}`),
  ])
  // A channel that does not need the file goes on answering after the failure.
  expect(await window.request('setAppLanguage', { language: 'ja' })).toEqual({ reply: null })
})
