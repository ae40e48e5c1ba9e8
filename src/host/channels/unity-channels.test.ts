/*
 * Runs the Unity channels against temporary folders on disk: requests come from a scripted window,
 * pass through the channel registry, and dialogs take their answers from queues on the scripted
 * shell. The tests push those answers in order before they send a request, so a question too many
 * fails. Generated files travel as entries with hashes, and a helper repeats a request until the
 * host lacks no text. The last test also signs in to a local backend to write the environment
 * asset.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setDefaultCACertificates } from 'node:tls'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { generatedTextHash } from '#codegen/emit/layout/file-layout.ts'
import { folderGuid } from '#codegen/emit/layout/unity-guids.ts'
import type { GeneratedFileEntry } from '#core/contract/unity-channels.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { filesIn, writeFilesIn } from '#fixtures/project-folders.ts'
import { createScriptedShell, type ScriptedWindow } from '#fixtures/scripted-shell.ts'
import { DeploySessions } from '#host/backend/sessions/deploy-sessions.ts'
import { filesystemCapabilities } from '#host/files/directory-capabilities.ts'
import { ACCOUNT, startBackend } from '#test-backend/backend-server.ts'
import { registerBackendChannels } from './backend-channels.ts'
import { createChannelRegistry } from './channel-registry.ts'
import { registerUnityChannels } from './unity-channels.ts'

let folder = ''
let unity = ''
beforeEach(() => {
  // The host resolves a picked folder to its canonical path, so the tests start from one too.
  // Where the temporary folder is reached through a link, the comparisons with targetDir would
  // fail otherwise.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-unity-')))
  unity = join(folder, 'hero-client')
  mkdirSync(join(folder, 'game'))
  mkdirSync(join(unity, 'Library'), { recursive: true })
  writeFilesIn(unity, {
    'ProjectSettings/ProjectVersion.txt':
      'm_EditorVersion: 6000.0.23f1\nm_EditorVersionWithRevision: 6000.0.23f1 (a)\n',
    'Packages/manifest.json': '{ "dependencies": { "com.unity.ugui": "2.0.0" } }\n',
  })
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Builds a fresh host with the project folder already granted to the window, so no folder answer
 * is spent on it. A line logged by the registry fails the test, whereas the log of the services is
 * dropped.
 */
async function openWindow(variables = {}) {
  const shell = createScriptedShell()
  const channels = createChannelRegistry((line) => expect.unreachable(line))
  const { dialogs } = shell
  const services = { appDataFolder: join(folder, 'app-data'), sessions: new DeploySessions(), log() {} }
  registerBackendChannels(channels, { ...services, variables })
  const host = registerUnityChannels(channels, { ...services, dialogs, textFor: () => createTranslator('en') })
  const origin = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const
  const serve = () => ({ status: 404, headers: {}, body: new Uint8Array() })
  await shell.start({ origin, serve, onRequest: channels.onRequest, ...host, onLastWindowClosed() {} })
  const window = await shell.openWindow()
  const { capabilityId: projectCapabilityId } = filesystemCapabilities.issueDirectory(
    window,
    'project',
    join(folder, 'game'),
  )
  return { shell, window, projectCapabilityId }
}

/**
 * The GUID comes from the name and the hash from the text, so an edited file keeps its GUID and
 * only its hash changes. Names under hats/ are marked as code of the foreign package Hats.
 */
const entryOf = ([name, text]: readonly [string, string]): GeneratedFileEntry => ({
  fileName: `Assets/VarnGenerated/${name}`,
  guid: folderGuid(name),
  hash: generatedTextHash(text),
  ...(name.startsWith('hats/') && { foreignPackage: 'Hats' }),
})

/** Sends texts as the window does: only those that the host asks for. Tells how many they were. */
async function send(window: ScriptedWindow, texts: Readonly<Record<string, string>>, channel: string, payload = {}) {
  const files = Object.entries(texts).map(entryOf)
  let offered = 0
  // The first request carries no texts. With HANDLER and an empty project the host answers
  // textsNeeded, gets two texts and succeeds on the repeated request, so offered is 2.
  for (;;) {
    const answer = await window.request(channel, { files, ...payload })
    const reply = 'reply' in answer ? (answer.reply as { kind: string; hashes?: string[] }) : expect.unreachable()
    if (reply.kind !== 'textsNeeded') return { reply, offered }
    const needed = Object.values(texts).filter((text) => reply.hashes?.includes(generatedTextHash(text)))
    // If the host asked for a hash that none of the texts has, nothing would be offered and the
    // loop would never end.
    expect(needed).not.toEqual([])
    offered += needed.length
    await window.request('offerGeneratedTexts', { texts: needed })
  }
}

const HANDLER = { 'social/GuildHandler.cs': 'class GuildHandler', 'social/Guild.cs': 'class Guild' }

test('the user is asked where there is something to decide, and only then', async () => {
  const { shell, window, projectCapabilityId } = await openWindow()
  const update = (texts: Readonly<Record<string, string>>, options = {}) =>
    send(window, texts, 'updateUnityProjectWithGeneratedFiles', { projectCapabilityId, options })
  const linked = () => window.request('getLinkedUnityProject', { projectCapabilityId })
  expect(await linked()).toEqual({ reply: { kind: 'unlinked' } })

  const before = filesIn(unity)
  // The folder is picked twice because a cancelled update leaves no link. The button answers are 1
  // for Cancel and then 0 for Update.
  shell.folderAnswers.push(unity, unity)
  shell.buttonAnswers.push(1, 0)
  expect(await update(HANDLER)).toMatchObject({ reply: { kind: 'cancelled' } })
  expect(shell.shownDialogs.at(-1)).toMatchObject({
    detail: expect.stringContaining('The generated code needs the KVX SDK and UniTask.'),
  })
  expect(filesIn(unity)).toEqual(before)
  expect(await linked()).toEqual({ reply: { kind: 'unlinked' } })
  // Both texts count as offered here, whatever the first attempt sent: the host forgets the texts
  // of a write that ended in anything but textsNeeded.
  expect(await update(HANDLER)).toMatchObject({
    reply: { kind: 'success', targetDir: unity, fileCount: 2 },
    offered: 2,
  })
  const project = { displayName: 'hero-client', displayPath: unity, unityVersion: '6000.0.23f1' }
  expect(await linked()).toEqual({ reply: { kind: 'linked', project, environmentFile: null } })

  // Only the text of Guild.cs differs from what lies in the project, so one text is sent and no
  // question comes up.
  const changed = { ...HANDLER, 'social/Guild.cs': 'class Guild // new' }
  expect(await update(changed)).toMatchObject({
    reply: { changedFiles: ['Assets/VarnGenerated/social/Guild.cs'], removedFiles: [] },
    offered: 1,
  })
  expect(shell.shownDialogs).toHaveLength(4)

  // The scene refers to the script by the GUID that entryOf gives GuildHandler.cs, so the host can
  // find Main.unity as a user of it. Other.unity has no such reference and must not be listed.
  const scene = `%YAML 1.1\n  m_Script: {fileID: 11500000, guid: ${folderGuid('social/GuildHandler.cs')}, type: 3}\n`
  writeFilesIn(unity, { 'Assets/Scenes/Main.unity': scene, 'Assets/Scenes/Other.unity': '%YAML 1.1\n' })
  shell.buttonAnswers.push(0)
  expect(await update({ 'social/Guild.cs': 'class Guild // new' })).toMatchObject({
    reply: {
      removedFiles: ['Assets/VarnGenerated/social/GuildHandler.cs'],
      removedScriptReferences: {
        scripts: [{ className: 'GuildHandler', referencedBy: ['Assets/Scenes/Main.unity'] }],
        unread: [],
      },
    },
  })
  expect(shell.shownDialogs.at(-1)).toMatchObject({
    message: 'Update hero-client?',
    detail: [
      'What people made in Assets/VarnGenerated stays.',
      '',
      'Deletes: social/GuildHandler.cs',
      'Used by: Assets/Scenes/Main.unity',
    ].join('\n'),
    buttons: ['Update', 'Cancel'],
  })
})

test('C# of a stranger is asked about once for each text, and told of where nobody is asked', async () => {
  const { shell, window, projectCapabilityId } = await openWindow()
  const update = (texts: Readonly<Record<string, string>>) =>
    send(window, texts, 'updateUnityProjectWithGeneratedFiles', { projectCapabilityId })
  const line = 'Hats contains C# that runs in the game and in the Unity editor: Hats.cs'
  shell.folderAnswers.push(unity)
  shell.buttonAnswers.push(0)
  await update(HANDLER)
  // Cancel settles nothing, so the same files raise the question again; Update settles it until
  // the text changes, which the second turn of the loop shows.
  for (const text of ['class Hats', 'class Hats // new']) {
    const files = { ...HANDLER, 'hats/Hats.cs': text }
    shell.buttonAnswers.push(1, 0)
    expect(await update(files)).toMatchObject({ reply: { kind: 'cancelled' } })
    const { reply } = await update(files)
    expect(reply).toMatchObject({ kind: 'success', changedFiles: ['Assets/VarnGenerated/hats/Hats.cs'] })
    expect(reply).not.toHaveProperty('foreignCode')
    expect(shell.shownDialogs.at(-1)).toMatchObject({ detail: expect.stringContaining(line) })
    // A dialog without an answer fails.
    expect(await update(files)).toMatchObject({ reply: { kind: 'success', changedFiles: [] } })
  }
  const out = join(folder, 'out')
  mkdirSync(out)
  shell.folderAnswers.push(out, out)
  // An export asks nothing about foreign code and reports it in the reply instead. The second
  // export into the same folder brings the same text and reports nothing.
  const exported = () => send(window, { 'hats/Hats.cs': 'class Hats' }, 'exportGeneratedFiles')
  const foreignCode = [{ packageName: 'Hats', files: ['Assets/VarnGenerated/hats/Hats.cs'] }]
  expect(await exported()).toMatchObject({ reply: { foreignCode } })
  expect((await exported()).reply).not.toHaveProperty('foreignCode')
})

test('files that go while the user thinks are asked about once more', async () => {
  const { shell, window, projectCapabilityId } = await openWindow()
  const update = (texts: Readonly<Record<string, string>>) =>
    send(window, texts, 'updateUnityProjectWithGeneratedFiles', { projectCapabilityId })
  shell.folderAnswers.push(unity)
  shell.buttonAnswers.push(0)
  await update(HANDLER)
  const copy = join(unity, 'Assets/VarnGenerated/social')
  const details: (string | undefined)[] = []
  // The answers are functions, so they run while the dialog is open. The first adds Old.cs to the
  // folder and then agrees; the host finds one more file to delete than it asked about and asks
  // again, and the second answer refuses.
  shell.buttonAnswers.push(
    ({ detail }) => {
      details.push(detail)
      writeFileSync(join(copy, 'Old.cs'), 'class Old')
      writeFileSync(join(copy, 'Old.cs.meta'), `guid: ${folderGuid('old')}\n`)
      return 0
    },
    ({ detail }) => {
      details.push(detail)
      return 1
    },
  )
  expect(await update({ 'social/Guild.cs': 'class Guild' })).toMatchObject({ reply: { kind: 'cancelled' } })
  expect(details[1]).toContain('Deletes: social/GuildHandler.cs, social/Old.cs')
  expect(readFileSync(join(copy, 'Old.cs'), 'utf8')).toBe('class Old')
})

// Each row is a folder inside the project and the kind of refusal expected for it. No button
// answer is queued, as the refusal has to come before any question.
test.each([
  ['Assets', 'insideUnityProject'],
  ['Packages', 'filesMissing'],
])('whoever picks %s in place of the project is told so', async (inner, kind) => {
  const { shell, window, projectCapabilityId } = await openWindow()
  mkdirSync(join(unity, 'Assets'))
  const picked = join(unity, inner)
  shell.folderAnswers.push(picked)
  const { reply } = await send(window, HANDLER, 'updateUnityProjectWithGeneratedFiles', { projectCapabilityId })
  expect(reply).toMatchObject({ kind: 'refused', refusal: { kind, path: picked } })
})

test('an export asks for its folder once, and deletes what is no longer generated', async () => {
  const { shell, window } = await openWindow()
  const out = join(folder, 'out')
  mkdirSync(out)
  // One answer for each export: the folder is remembered between the request that lacks texts and
  // its repetition, but not for the next export. The null is a dismissed dialog.
  shell.folderAnswers.push(out, out, null)
  expect(await send(window, HANDLER, 'exportGeneratedFiles')).toMatchObject({ reply: { kind: 'success' }, offered: 2 })
  // Guild.cs is already in the folder with the same text, so nothing is offered. No button answer
  // is queued: an export deletes without a question.
  expect(await send(window, { 'social/Guild.cs': 'class Guild' }, 'exportGeneratedFiles')).toMatchObject({
    reply: { kind: 'success', removedFiles: ['Assets/VarnGenerated/social/GuildHandler.cs'] },
    offered: 0,
  })
  expect(Object.keys(filesIn(out)).filter((name) => !name.endsWith('.meta'))).toEqual([
    'Assets/VarnGenerated/social/Guild.cs',
  ])
  expect(await send(window, HANDLER, 'exportGeneratedFiles')).toMatchObject({ reply: { kind: 'cancelled' } })
})

test('two exports at once keep their folders, and the texts that both need', async () => {
  const { shell, window } = await openWindow()
  const folders = ['first', 'second'].map((name) => join(folder, name))
  for (const out of folders) mkdirSync(out)
  shell.folderAnswers.push(...folders)
  // Both games contain the same Shared.cs, while the second file makes the lists differ, so the
  // host keeps two separate writes.
  const games = ['Guild', 'Hero'].map((name) => ({ 'Runtime/Shared.cs': 'class Shared', [`game/${name}.cs`]: name }))
  const write = (texts: Readonly<Record<string, string>>) =>
    window.request('exportGeneratedFiles', { files: Object.entries(texts).map(entryOf) })
  // The requests are interleaved by hand, because send would finish one export before the next
  // began. After the first export is written, the text of Shared.cs has to survive for the second.
  for (const game of games) expect(await write(game)).toMatchObject({ reply: { kind: 'textsNeeded' } })
  for (const game of games) await window.request('offerGeneratedTexts', { texts: Object.values(game) })
  for (const [index, game] of games.entries()) {
    expect(await write(game)).toMatchObject({ reply: { kind: 'success', targetDir: folders[index] } })
  }
})

test('the game gets what it signs in with, and the window never sees it', async () => {
  const backend = await startBackend({ settleAfterReads: 0 })
  setDefaultCACertificates([backend.certificate])
  try {
    const { shell, window, projectCapabilityId } = await openWindow(backend.environment)
    await window.request('accountSignIn', { email: ACCOUNT.email, password: ACCOUNT.password })
    const target = { projectName: 'harbour', region: 'region-1' }
    const { reply } = (await window.request('deployAcquireSession', target)) as {
      reply: { data: { sessionId: string } }
    }
    const { sessionId } = reply.data
    const write = (id = sessionId) => window.request('writeUnityEnvironment', { projectCapabilityId, sessionId: id })
    // The session is looked up before the link, so an unknown id fails as a backend matter even
    // while no Unity project is linked.
    expect(await write('other')).toMatchObject({ reply: { kind: 'backendFailed' } })
    expect(await write()).toEqual({ reply: { kind: 'unlinked' } })
    shell.folderAnswers.push(unity)
    shell.buttonAnswers.push(0)
    await send(window, HANDLER, 'updateUnityProjectWithGeneratedFiles', { projectCapabilityId })
    writeFilesIn(unity, { 'Packages/sdk/KvxEnvironment.cs.meta': `guid: ${'d'.repeat(32)}\n` })
    // The project is linked by now, but the backend has had no template yet, so reading the client
    // credentials fails until deploySendTemplate has run.
    expect(await write()).toMatchObject({ reply: { kind: 'backendFailed' } })
    await window.request('deploySendTemplate', { sessionId, stackName: 'default', yaml: 'Resources: {}' })
    const answer = await write()
    // Exact equality matters here: a credential added to the reply would fail the test. The secret
    // is looked for only in the asset on disk.
    expect(answer).toEqual({ reply: { kind: 'success', file: join(unity, 'Assets/KvxEnvironment.asset') } })
    expect(readFileSync(join(unity, 'Assets/KvxEnvironment.asset'), 'utf8')).toContain(
      "  name: 'harbour'\n  region: region-1\n  clientId: 'client-1'\n  clientSecret: 'secret-1'\n",
    )
  } finally {
    await backend.close()
  }
})
