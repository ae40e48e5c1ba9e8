/*
 * Sends requests from a scripted window through the registered project channels, against real
 * folders under the system's temporary directory, and compares the replies as well as the files
 * left behind. Before a test runs, a new registry, grants store and window are built; the user's
 * part is played by queued folder answers and two mocked folder questions. A test typically writes
 * a fixture to disk, opens it to get a capability id, and passes that id on to load, save or
 * watch. The helpers share the module's variables, so projectDir has to be set before openProject
 * is called.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DirectoryCapability, LoadReply } from '#core/contract/project-channels.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { writePackageFolder } from '#fixtures/package-folders.ts'
import { buildPackages, buildProject } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { createScriptedShell, type ScriptedShell, type ScriptedWindow } from '#fixtures/scripted-shell.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { createRecentProjectsStore } from '#host/app-data/recent-projects.ts'
import { createChannelRegistry } from '#host/channels/channel-registry.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import { LocalDependencyGrants } from '#host/packages/local-dependency-grants.ts'
import { composeRemotePackageAccess } from '#host/packages/remote-package-access.ts'
import type { JsonValue } from '#host/shell/desktop-shell.ts'
import { registerProjectIpc } from './project-channels.ts'
import { type FolderQuestions, OpenProjects } from './project-services.ts'

let folder = ''
let projectDir = ''
let shell: ScriptedShell
let window: ScriptedWindow
let grants: LocalDependencyGrants
let questions: { [Name in keyof FolderQuestions]: ReturnType<typeof vi.fn<FolderQuestions[Name]>> }
let log: string[] = []

beforeEach(async () => {
  // The temporary directory can itself lie behind a link, as on macOS. The handlers reply with
  // canonical paths, so the expected paths are built from a canonical one, too.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-window-')))
  log = []
  // The list of grants is a file in the test's own folder, so that a test can damage it or delete
  // it between two requests.
  grants = new LocalDependencyGrants({ getFilePath: () => join(folder, 'grants.json') })
  // Without an implementation these mocks answer undefined, so a test that expects a question has
  // to set the answer before it loads or saves.
  questions = { requestReadGrants: vi.fn(), pickDependencyForSave: vi.fn() }
  shell = createScriptedShell()
  const channels = createChannelRegistry((line) => log.push(line))
  const recentProjects = createRecentProjectsStore({ getFilePath: () => join(folder, 'recent.json') })
  // registerProjectIpc does not register this channel, and the tests need it to see what was
  // remembered.
  channels.register('listRecentProjects', () => recentProjects.list())
  const { onWindowClosed } = registerProjectIpc(channels, {
    recentProjects,
    localDependencies: grants,
    dialogs: shell.dialogs,
    folderQuestions: questions,
    textFor: () => createTranslator('en'),
    catalog: async () => smallCatalog,
    remoteAccess: (catalog) => composeRemotePackageAccess(catalog, { cacheRoot: join(folder, 'cache') }),
    log: (line) => log.push(line),
  })
  await shell.start({
    origin: { kind: 'appProtocol', base: 'https://app.varn.invalid' },
    // The tests talk to the host through requests alone, so any page or asset gets a 404.
    serve: () => ({ status: 404, headers: {}, body: new Uint8Array() }),
    onRequest: channels.onRequest,
    onWindowClosed,
    onLastWindowClosed() {},
  })
  window = await shell.openWindow()
})
afterEach(async () => {
  // The shell quits first, while the folders that its window works on still exist. With "force", a
  // path that is already gone is no error.
  await shell.quit()
  for (const path of [folder, projectDir]) rmSync(path, { recursive: true, force: true })
})

async function ask<Reply>(channel: string, payload?: Parameters<ScriptedWindow['request']>[1]): Promise<Reply> {
  const outcome = await window.request(channel, payload)
  // A rejection becomes a thrown error that carries the host's log, so that a failing test shows
  // the cause. Tests that expect a rejection call request on the window instead.
  if ('rejection' in outcome) throw new Error(`${outcome.rejection.code} ${log.join('\n')}`)
  // A reply travels as JSON.
  return JSON.parse(JSON.stringify(outcome.reply))
}

/** Opens the project as the user does, and gives its capability. */
async function openProject(): Promise<string> {
  // The answer has to be queued before the request, because the folder dialog is answered while
  // the request runs.
  shell.folderAnswers.push(projectDir)
  const opened = await ask<{ project: DirectoryCapability }>('openProject')
  return opened.project.capabilityId
}

const loadProject = (projectCapabilityId: string) => ask<LoadReply>('loadProject', { projectCapabilityId })

async function saveLoaded(projectCapabilityId: string, loaded: LoadReply): Promise<unknown> {
  // A failed load has no project to save. Throwing its messages here keeps the test from failing
  // later on an unrelated comparison.
  if (loaded.kind === 'failed') throw new Error(loaded.errors.map(({ message }) => message).join())
  // The project goes back in the form in which a window holds it, as plain JSON.
  const projectDto = JSON.parse(JSON.stringify(loaded.project))
  return ask('saveProject', { projectCapabilityId, projectDto, lockEntries: [...loaded.lockEntries] })
}

/**
 * One table with one row, whose price of 1 is what the tests change on disk to tell an old state
 * from a new one.
 */
const GAME = buildProject({
  game: {
    types: { Item: { key: ['code'], properties: { code: 'string', price: 'int32' } } },
    rows: { Item: { sword: { code: 'sword', price: 1 } } },
  },
})
/**
 * Where the row "sword" of GAME lies within the saved folder. It has to follow the layout that the
 * project store writes.
 */
const ROW = 'packages/game/instances/authored/p-game/dt_Item/row_sword.json'

test('a project is created, saved, opened and then remembered', async () => {
  shell.folderAnswers.push(folder)
  const parent = await ask<DirectoryCapability>('selectDirectory')
  const create = (dirName: string) =>
    ask<object>('createProjectDirectory', { parentCapabilityId: parent.capabilityId, dirName })
  // Windows reserves the name "con". The refusal must not use up the right to the parent, since
  // the next call creates "duel" with the same capability id.
  expect(await create('con')).toMatchObject({ kind: 'failure', error: { code: 'DIRECTORY_INVALID_NAME' } })
  const created = await create('duel')
  expect(created).toMatchObject({ kind: 'success', path: join(folder, 'duel'), project: { name: 'duel' } })

  projectDir = await savedProjectFolder(GAME)
  const capabilityId = await openProject()
  // Opening only hands out a right. The project enters the list of recent ones once it has been
  // loaded, as the next lines show.
  expect(await ask('listRecentProjects')).toEqual([])
  expect(await loadProject(capabilityId)).toMatchObject({ kind: 'loaded', errors: [], warnings: [] })
  const [recent] = await ask<{ id: string; displayPath: string }[]>('listRecentProjects')
  expect(recent?.displayPath).toBe(projectDir)
  const reopened = await ask('openRecentProject', { recentProjectId: recent?.id ?? '' })
  expect(reopened).toMatchObject({ kind: 'open', project: { path: projectDir } })
})

test('a link is as good as the folder to which it leads', async () => {
  projectDir = await savedProjectFolder(GAME)
  symlinkSync(projectDir, join(folder, 'link'))
  // Two answers, one for each of the two dialogs below. Both replies must name the folder itself
  // and not the link, or one project could be known under two paths.
  shell.folderAnswers.push(join(folder, 'link'), join(folder, 'link'))
  const place = { path: realpathSync.native(projectDir) }
  expect(await ask('openProject')).toMatchObject({ kind: 'open', project: place })
  expect(await ask('selectDirectory')).toMatchObject(place)
})

test('what an editor writes while a project is open is told once and not saved over', async () => {
  projectDir = await savedProjectFolder(GAME)
  const projectCapabilityId = await openProject()
  const loaded = await loadProject(projectCapabilityId)
  expect(await ask('watchProjectChanges', { projectCapabilityId })).toBe(true)

  // This save also brings the host's record of the folder up to date, so what follows is measured
  // against the files as just written.
  expect(await saveLoaded(projectCapabilityId, loaded)).toMatchObject({ kind: 'success' })
  // The price goes from 1 to 5 behind the host's back, as a text editor would do it.
  const edited = readFileSync(join(projectDir, ROW), 'utf8').replace('"prop_price": 1', '"prop_price": 5')
  writeFileSync(join(projectDir, ROW), edited)
  // The watcher reports some time after the write, hence the polling. The comparison is exact: a
  // second event, or a payload with isKnown or isGone, would not match.
  await expect.poll(() => window.sent).toEqual([{ event: 'projectChanged', payload: { projectCapabilityId } }])
  // The window still holds the price 1, and the host's record still describes that file. Writing
  // now would lose the 5, so the save is refused and the file must stay as the editor left it.
  expect(await saveLoaded(projectCapabilityId, loaded)).toMatchObject({
    error: { kind: 'reason', reason: { code: 'changedOnDisk' } },
  })
  expect(readFileSync(join(projectDir, ROW), 'utf8')).toBe(edited)

  // Loading again takes the 5 into both the window's project and the host's record. The same save
  // then succeeds and leaves the file's text as it was.
  const again = await loadProject(projectCapabilityId)
  expect(await saveLoaded(projectCapabilityId, again)).toMatchObject({ kind: 'success' })
  expect(readFileSync(join(projectDir, ROW), 'utf8')).toBe(edited)
  expect(await ask('unwatchProjectChanges', { projectCapabilityId })).toBe(true)
  // The first call ended the watch, so the second finds none to stop and says so.
  expect(await ask('unwatchProjectChanges', { projectCapabilityId })).toBe(false)
})

test('what is known of a folder is let go when its tab closes', async () => {
  // The spy still calls the real method and records what it returns, which makes the state used by
  // each load comparable by identity.
  const knownStateOf = vi.spyOn(OpenProjects.prototype, 'knownStateOf')
  onTestFinished(() => knownStateOf.mockRestore())
  projectDir = await savedProjectFolder(GAME)
  const projectCapabilityId = await openProject()
  await loadProject(projectCapabilityId)
  await loadProject(projectCapabilityId)
  // No watch was started here. The request must drop the record all the same, as a tab can close
  // without ever having watched.
  await ask('unwatchProjectChanges', { projectCapabilityId })
  await loadProject(projectCapabilityId)
  // The first two loads share one state. The request in between deletes it, so the third load gets
  // a new one: second equals first, third does not.
  const [first, second, third] = knownStateOf.mock.results.map(({ value }) => value)
  expect([second === first, third === first]).toEqual([true, false])
})

test('a window reaches no project that another one opened', async () => {
  projectDir = await savedProjectFolder(GAME)
  const projectCapabilityId = await openProject()
  const other = await shell.openWindow()
  // A capability belongs to the window for which it was issued, so knowing the id is not enough.
  expect(await other.request('loadProject', { projectCapabilityId })).toMatchObject({ rejection: {} })
  // Closing takes away the window's rights and watches but must leave the project's files alone.
  window.close()
  expect(existsSync(join(projectDir, 'project.json'))).toBe(true)
})

/** The project needs "lib", and that "base" beside it. */
async function projectWithLibrary(): Promise<string> {
  const library = join(folder, 'library/packages')
  mkdirSync(library, { recursive: true })
  // "lib" and "base" become neighbouring folders. The game names only "lib", so the need for
  // "base" shows up only once "lib" can be read.
  for (const pkg of buildPackages({ lib: { on: ['base'] }, base: {} })) writePackageFolder(library, pkg)
  const source = { kind: 'localFile', path: join(library, 'lib') }
  projectDir = await savedProjectFolder(buildProject({ game: { dependencies: [{ packageId: 'lib', source }] } }))
  return library
}

/** The user allows all that is asked for. */
const allowFolders = () =>
  questions.requestReadGrants.mockImplementation(async ({ assertCurrent }, projectRoot, missing) => {
    for (const { packageId, path: selectedPath } of missing) {
      // Granting goes through the real store, so later loads and saves find the grant in its file
      // just as they would after a real dialog.
      await grants.grantSelectedPackage({ projectRoot, packageId, selectedPath, assertCurrent })
    }
    return 'granted'
  })

/**
 * Takes back what was allowed while the project stays open, so that the next save has to ask for
 * the folders again.
 */
const forgetAllowedFolders = () => rmSync(join(folder, 'grants.json'))

test('the user is asked for the folders of all packages that the project needs, then not again', async () => {
  const library = await projectWithLibrary()
  allowFolders()
  const capabilityId = await openProject()
  const packages = [{ id: 'game' }, { id: 'lib' }, { id: 'base' }]
  expect(await loadProject(capabilityId)).toMatchObject({ kind: 'loaded', project: { packages }, errors: [] })
  const asked = questions.requestReadGrants.mock.calls.map(([, , missing]) => missing)
  // Two rounds of one folder each: first "lib", which the game names, then "base", which is known
  // only from the manifest of "lib".
  expect(asked).toMatchObject([[{ path: join(library, 'lib') }], [{ path: join(library, 'base') }]])

  const again = await loadProject(capabilityId)
  expect(await saveLoaded(capabilityId, again)).toMatchObject({ kind: 'success' })
  // Still the two questions of the first load: neither the second load nor the save added one.
  expect(questions.requestReadGrants).toHaveBeenCalledTimes(2)
})

test.each([
  ['openWithout', { kind: 'loaded', errors: [{ kind: 'external_dependency_unavailable' }] }],
  ['cancelled', { kind: 'failed', errors: [{ kind: 'local_dependency_refused' }] }],
] as const)('a user who answers "%s" gets the project accordingly', async (answer, expected) => {
  // The mock grants nothing, so the answer alone decides: "openWithout" gives a project with an
  // error for the missing package, "cancelled" gives no project.
  await projectWithLibrary()
  questions.requestReadGrants.mockResolvedValue(answer)
  expect(await loadProject(await openProject())).toMatchObject(expected)
})

test('a project without other folders opens and is saved whatever became of the list of those allowed', async () => {
  // This text is no valid JSON. A project that needs no outside folder must not fail over it,
  // neither on loading nor on saving.
  writeFileSync(join(folder, 'grants.json'), 'damaged')
  projectDir = await savedProjectFolder(GAME)
  const capabilityId = await openProject()
  expect(await saveLoaded(capabilityId, await loadProject(capabilityId))).toMatchObject({ kind: 'success' })
})

test('the window learns what on this computer keeps a project from being saved', async () => {
  await projectWithLibrary()
  allowFolders()
  const projectCapabilityId = await openProject()
  const { project: projectDto } = await ask<{ project: JsonValue }>('loadProject', { projectCapabilityId })
  // The load needed the grants, but the save has to find them gone, or it would never reach the
  // question that fails below.
  forgetAllowedFolders()
  const obstacle = { kind: 'noDialogProgram' } as const
  questions.pickDependencyForSave.mockRejectedValue(new ObstacleError(obstacle, 'No program shows dialogs'))
  // The obstacle arrives as a rejection and not as a failure reply, so the request is sent without
  // ask, which would turn it into a plain error.
  const outcome = await window.request('saveProject', { projectCapabilityId, projectDto, lockEntries: [] })
  expect(outcome).toMatchObject({ rejection: { obstacle } })
})

test('a user who opens a project without one package gets those that were allowed before', async () => {
  const library = await projectWithLibrary()
  questions.requestReadGrants.mockImplementation(async ({ assertCurrent }, projectRoot) => {
    const selectedPath = join(library, 'lib')
    // Only "lib" is granted before the answer "openWithout". The load must look at the grants once
    // more after that answer: "lib" appears, "base" does not.
    await grants.grantSelectedPackage({ projectRoot, packageId: 'lib', selectedPath, assertCurrent })
    return 'openWithout'
  })
  expect(await loadProject(await openProject())).toMatchObject({
    project: { packages: [{ id: 'game' }, { id: 'lib' }] },
  })
})

test('a save asks for no folder of a package that the project holds itself', async () => {
  // Nothing exists at this path. If the save looked there instead of at the project's own "lib",
  // it would have to ask for a folder.
  const source = { kind: 'localFile', path: join(folder, 'gone/packages/lib') }
  projectDir = await savedProjectFolder(
    buildProject({ game: { dependencies: [{ packageId: 'lib', source }] }, lib: {} }),
  )
  const capabilityId = await openProject()
  expect(await saveLoaded(capabilityId, await loadProject(capabilityId))).toMatchObject({ kind: 'success' })
  expect(questions.pickDependencyForSave).not.toHaveBeenCalled()
})

test('a project that is open is read again without a question, and with all that is allowed', async () => {
  await projectWithLibrary()
  allowFolders()
  const projectCapabilityId = await openProject()
  await loadProject(projectCapabilityId)
  const manifest = join(projectDir, 'packages/game/package.json')
  const maps = join(folder, 'maps/packages')
  mkdirSync(maps, { recursive: true })
  for (const pkg of buildPackages({ maps: {} })) writePackageFolder(maps, pkg)
  const text = readFileSync(manifest, 'utf8')
  // Adds "maps" as the first dependency of the game, as someone would by editing the manifest
  // while the project is open.
  writeFileSync(manifest, text.replace('"dependencies": {', `"dependencies": {\n    "maps": "file:${maps}/maps",`))
  // Forgets the calls of the first load but keeps the implementation, so that the counts below
  // start at zero and a question would still be answered.
  questions.requestReadGrants.mockClear()

  const reread = () => ask<LoadReply>('loadProject', { projectCapabilityId, reread: { lockEntries: [] } })
  const loaded = await reread()
  // What was granted earlier is read without asking, while "maps", which nobody has allowed yet,
  // turns up as an error.
  expect(loaded).toMatchObject({
    project: { packages: [{ id: 'game' }, { id: 'lib' }, { id: 'base' }] },
    errors: [{ localization: { params: { packageId: 'maps' } } }],
  })
  expect(await saveLoaded(projectCapabilityId, loaded)).toMatchObject({ kind: 'success' })
  expect([questions.requestReadGrants, questions.pickDependencyForSave].map(({ mock }) => mock.calls)).toEqual([[], []])

  // This request, unlike the reread, may ask. The one question grants "maps", and the next reread
  // finds all four packages: game, lib, base and maps.
  expect(await ask('fetchMissingPackages', { projectCapabilityId })).toEqual({ lockEntries: [], errors: [] })
  expect(questions.requestReadGrants).toHaveBeenCalledOnce()
  expect(await reread()).toMatchObject({ errors: [], project: { packages: { length: 4 } } })
})

test('a save asks for the folders that the project would lack when it opens again', async () => {
  await projectWithLibrary()
  allowFolders()
  // Answers false for the first question only, as if the user had closed the dialog. The second
  // save gets the implementation set further down.
  questions.pickDependencyForSave.mockResolvedValueOnce(false)
  const capabilityId = await openProject()
  const loaded = await loadProject(capabilityId)
  forgetAllowedFolders()
  expect(await saveLoaded(capabilityId, loaded)).toMatchObject({
    error: { kind: 'reason', reason: { code: 'localDependencyPickCancelled', params: { packageId: 'lib' } } },
  })
  questions.pickDependencyForSave.mockImplementation(async ({ assertCurrent }, projectRoot, { packageId }) => {
    // The folder chosen here is not a package in a folder of packages, so granting throws. The
    // save has to report that as a refusal, which differs from a cancelled choice.
    await grants.grantSelectedPackage({ projectRoot, packageId, selectedPath: folder, assertCurrent })
    return true
  })
  expect(await saveLoaded(capabilityId, loaded)).toMatchObject({
    error: { kind: 'refusal', refusal: { code: 'localDependencySelectionOutsidePackages' } },
  })
})
