/*
 * Runs whole saves through saveProjectFromIpc against a real temporary folder, and checks both the
 * reply and what is left on the disk. Many tests save a project with price 1 first and then a
 * changed one, with one thing replaced: the disk, the right to the folder, the known state or a
 * lock. A refused save answers with an error in its reply, whereas a throwing assertAuthorized
 * rejects the call. Where a failure must change nothing, the files are compared with those read
 * before it.
 */
import { once } from 'node:events'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { inCloudFolder } from '#fixtures/cloud-folder.ts'
import { lockInOtherProcess } from '#fixtures/lock-in-other-process.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { filesIn, writeFilesIn } from '#fixtures/project-folders.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { FolderLock, lockFileOf } from '#host/files/folder-lock.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { KnownState } from './known-state.ts'
import { SAVE_DISK, type SaveDisk } from './save-disk.ts'
import { saveProjectFromIpc } from './save-reply.ts'
import { SaveStepFailure } from './save-step-failure.ts'

let projectDir = ''

beforeEach(() => {
  // The real path, because the system's temporary folder can lie behind a link, as on macOS, and
  // the tests compare full paths with those in the replies.
  projectDir = realpathSync(mkdtempSync(join(tmpdir(), 'varn-save-')))
})
afterEach(() => rmSync(projectDir, { recursive: true }))

/**
 * Two projects from here differ in one number of one row, so saving the second over the first has
 * one file to change.
 */
const projectWithPrice = (price: number) =>
  buildProject({
    game: {
      types: { Item: { key: ['code'], properties: { code: 'string', price: 'int32' } } },
      rows: { Item: { sword: { code: 'sword', price } } },
    },
  })

const PIN = Result.unwrap(
  ProjectLockEntry.restore({
    sourceKind: 'npm',
    packageId: 'shop',
    version: '1.0.0',
    integrity: 'sha512-x',
    packageName: 'shop',
    tarballUrl: 'https://registry.test/shop/-/shop-1.0.0.tgz',
  }),
)

/**
 * What is given overrides the defaults, so a test names only what it is about. projectDir is read
 * at each call, after beforeEach has set it.
 */
const save = (given: Partial<Parameters<typeof saveProjectFromIpc>[0]> = {}) =>
  saveProjectFromIpc({
    project: projectWithPrice(1),
    projectDir,
    hostLockEntries: [],
    // Returning means that the window may still write. A refusal is a throw.
    assertAuthorized() {},
    ...given,
  })

test('a project without pins gets no lock file, but keeps the one it has', async () => {
  expect(await save()).toEqual({ kind: 'success', diagnostics: [] })
  expect(readdirSync(projectDir).sort()).toEqual(['packages', 'project.json'])
  expect(filesIn(projectDir)['project.json']).toBe('{\n  "schemaVersion": 1\n}\n')

  await save({ hostLockEntries: [PIN] })
  expect(JSON.parse(filesIn(projectDir)['project-lock.json'] ?? '')).toEqual({ schemaVersion: 1, entries: [PIN] })
  // The pins are gone, but the file stays with an empty list: a save without pins does not delete
  // it.
  await save()
  expect(JSON.parse(filesIn(projectDir)['project-lock.json'] ?? '')).toEqual({ schemaVersion: 1, entries: [] })
})

const asIs = (text: string) => text
const withWindowsLines = (text: string) => text.replaceAll('\n', '\r\n')
const withMark = (text: string) => `\ufeff${text}`

// `written` turns each file of a fresh save into what another program would have left, and
// `edited` is what becomes of the one file whose content changes. Line ends and the mark survive
// the edit. A compact layout does not: the edited file comes back in the layout of a save, while
// its neighbours stay compact.
test.each<[string, written: (text: string) => string, edited: (text: string) => string]>([
  ['with the line ends of Windows', withWindowsLines, withWindowsLines],
  ['with the mark of some editors', withMark, withMark],
  ['in another layout', (text) => JSON.stringify(JSON.parse(text)), asIs],
])('of files that others have written %s only the edited one changes', async (_, written, edited) => {
  await save()
  const own = filesIn(projectDir)
  const others = Object.fromEntries(Object.entries(own).map(([path, text]) => [path, written(text)]))
  writeFilesIn(projectDir, others)
  await save({ project: projectWithPrice(2) })
  const row = 'packages/game/instances/authored/p-game/dt_Item/row_sword.json'
  const text = own[row]?.replace('"prop_price": 1', '"prop_price": 2') ?? ''
  // Every other file must still have the foreign text, so rewriting a file whose content is the
  // same fails here.
  expect(filesIn(projectDir)).toEqual({ ...others, [row]: edited(text) })
})

test('a project in a folder of OneDrive is saved and read like any other', async () => {
  await save()
  const { replies, loaded } = await inCloudFolder(async () => ({
    replies: [await save({ project: projectWithPrice(2) }), await save({ project: projectWithPrice(3) })],
    loaded: await loadProjectFolder(projectDir, smallCatalog),
  }))
  // One success for each of the two saves; the numbers only give the list its length.
  expect(replies).toEqual([1, 2].map(() => ({ kind: 'success', diagnostics: [] })))
  expect(readdirSync(projectDir).sort()).toEqual(['packages', 'project.json'])
  expect(loaded).toEqual(await loadProjectFolder(projectDir, smallCatalog))
})

test('a full disk leaves the project as it was', async () => {
  await save()
  const before = filesIn(projectDir)
  const reply = await save({
    project: projectWithPrice(2),
    disk: {
      ...SAVE_DISK,
      write(path, content) {
        // The write goes to a staged copy, since `wx` refuses a file that exists. The reply still
        // has to name the file at its place in the project, which is the one the user knows.
        if (path.includes('project.json')) throw Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC' })
        SAVE_DISK.write(path, content)
      },
    },
  })
  expect(reply).toMatchObject({
    error: {
      kind: 'reason',
      message: expect.stringContaining('ENOSPC'),
      reason: {
        code: 'writeFailed',
        judgment: 'file',
        failureKind: 'diskFull',
        params: { file: join(projectDir, 'project.json'), cause: 'ENOSPC: no space left' },
      },
    },
  })
  expect(filesIn(projectDir)).toEqual(before)
  // Neither a staging nor a backup folder may remain, or the next save would meet the leftovers of
  // this one.
  expect(readdirSync(projectDir).sort()).toEqual(['packages', 'project.json'])
})

test.each([
  ['linux', 'accessDenied', 'Check that you may write to the folder'],
  ['win32', 'inUse', 'Close the program that is using it'],
])('on %s packages that cannot be moved away are told as "%s"', async (platform, failureKind, remedy) => {
  await save()
  const own = Object.getOwnPropertyDescriptor(process, 'platform') ?? {}
  // Registered before the platform is changed, so the real one comes back even when an expectation
  // fails.
  onTestFinished(() => void Object.defineProperty(process, 'platform', own))
  Object.defineProperty(process, 'platform', { ...own, value: platform })
  // The same EPERM is read differently: as missing rights on Linux, as a file that some program
  // has open on Windows.
  const refusal = Object.assign(new Error('EPERM'), { code: 'EPERM' })
  const rename: SaveDisk['rename'] = (from, to) => {
    if (from === join(projectDir, 'packages')) throw refusal
    SAVE_DISK.rename(from, to)
  }
  const reply = await save({ project: projectWithPrice(2), disk: { ...SAVE_DISK, rename } })
  expect(reply).toMatchObject({ error: { reason: { code: 'renameFailed', failureKind } } })
  // Commands say the same.
  expect(SaveStepFailure.renameFailed({ projectDir, location: 'packages' }, refusal).message).toContain(remedy)
})

test('names are refused before the folder is touched', async () => {
  // The two names differ only in case and would share one folder where the file system ignores
  // case. The path is told in lower case, together with both names it was made from.
  const reply = await save({ project: buildProject({ Foo: {}, foo: {} }) })
  const reason = { code: 'fileNameCollision', params: { files: 'packages/foo', madeFrom: 'Foo, foo' } }
  expect(reply).toMatchObject({ error: { kind: 'reason', reason } })
  expect(readdirSync(projectDir)).toEqual([])
})

test('a text longer than can be read back is not stored', async () => {
  // One character over the limit: 1048577 against 1048576. The reply carries both numbers as
  // strings.
  const template = { outputFileName: 'Big.cs', templateSource: 'x'.repeat(2 ** 20 + 1) }
  const reply = await save({ project: buildProject({ game: { codeTemplates: [template] } }) })
  const file = 'packages/game/code-templates/Big.cs.njk'
  const params = { file, fileKind: 'codeTemplate', size: String(2 ** 20 + 1), limit: String(2 ** 20) }
  expect(reply).toMatchObject({ error: { reason: { code: 'fileTooLarge', params } } })
  expect(readdirSync(projectDir)).toEqual([])
})

test('a save waits for whoever uses the folder, then says who that is', async () => {
  const lock = Result.unwrap(await FolderLock.acquire(projectDir, 'load'))
  // The save runs inside the hold, so the lock cannot go away before the reply: the save has to
  // stop waiting by itself. The holder it names is this very process.
  const reply = await lock.hold(() => save())
  const lockFile = lockFileOf(projectDir)
  expect(reply.value).toMatchObject({
    error: {
      kind: 'reason',
      reason: {
        code: 'lockHeld',
        params: { lockFile },
        backups: null,
        lock: { params: { process: `${process.pid}` } },
      },
    },
  })
})

test('a lock whose process was killed is told as left behind, until somebody deletes it', async () => {
  await save()
  const other = await lockInOtherProcess(projectDir)
  const lockFile = lockFileOf(projectDir)
  // A held lock and one left behind have the same code, lockHeld. Only the messageKey of the lock
  // tells them apart.
  const held = { code: 'lockHeld', params: { lockFile }, lock: { messageKey: 'validation:folderLock.heldHere.save' } }
  expect(await save()).toMatchObject({ error: { reason: held } })

  other.kill('SIGKILL')
  // kill only sends the signal. Until the process has really ended, its lock could still count as
  // held.
  await once(other, 'exit')
  expect(await save()).toMatchObject({
    error: {
      message: expect.stringContaining(`Delete ${lockFile} and try again`),
      reason: { code: 'lockHeld', lock: { messageKey: 'validation:folderLock.leftBehind.save' } },
    },
  })
  const loaded = await loadProjectFolder(projectDir, smallCatalog)
  expect(loaded).toMatchObject({ kind: 'failure', error: { error: { errors: [{ kind: 'lock_unavailable' }] } } })
  // Neither the save nor the load before has removed the file, otherwise this call would throw.
  // Only deleting it by hand lets the next save through.
  rmSync(lockFile)
  expect(await save()).toMatchObject({ kind: 'success' })
})

test('an editor that writes while a save fills its staging folder keeps its text', async () => {
  // The same object goes into all three saves, so the later ones can tell what the first one left
  // from what somebody else wrote.
  const knownState = new KnownState()
  await save({ knownState })
  const path = join(projectDir, 'packages/game/package.json')
  const edited = readFileSync(path, 'utf8').replace('1.0.0', '1.0.1')
  const disk: SaveDisk = {
    ...SAVE_DISK,
    write(file, content) {
      // Happens with each file the save writes, so the edit lands after the save has begun and
      // before the new state is swapped in.
      writeFileSync(path, edited)
      SAVE_DISK.write(file, content)
    },
  }
  const reply = await save({ knownState, disk, project: projectWithPrice(2) })
  expect(reply).toMatchObject({ error: { reason: { code: 'changedOnDisk' } } })
  expect(readFileSync(path, 'utf8')).toBe(edited)
  // Nobody writes any more, yet the save is refused again: a refusal does not make the foreign
  // text a known one.
  expect(await save({ knownState })).toMatchObject({ error: { reason: { code: 'changedOnDisk' } } })
})

test.each([
  [
    'what Git writes at that moment is not mixed with the new state',
    0,
    { error: { reason: { code: 'changedOnDisk' } } },
  ],
  ['a lock that a killed Git has left holds up no save', 3600, { kind: 'success' }],
])('%s', async (_, secondsAgo, expected) => {
  await save()
  const [gitDir, row] = [join(projectDir, '.git'), 'packages/game/instances/authored/p-game/dt_Item/row_sword.json']
  const lock = join(gitDir, 'index.lock')
  mkdirSync(gitDir)
  writeFileSync(join(gitDir, 'HEAD'), 'ref: refs/heads/main')
  let isBegun = false
  const reply = await save({
    project: projectWithPrice(2),
    // Asked several times during a save. The flag makes the lock appear once, at the first
    // question after the staging folder exists.
    assertAuthorized() {
      // The new state is about to take its place.
      if (isBegun || !readdirSync(projectDir).includes('varn-save-staging')) return
      isBegun = true
      writeFileSync(lock, '')
      // utimesSync takes seconds, Date.now gives milliseconds. With 3600 the lock looks an hour
      // old.
      utimesSync(lock, Date.now() / 1000 - secondsAgo, Date.now() / 1000 - secondsAgo)
      if (secondsAgo > 0) return
      // Runs only once the save yields to the event loop. The row changes before the lock goes, so
      // whoever waits for the lock to vanish finds the change complete.
      setTimeout(() => {
        writeFilesIn(projectDir, { [row]: filesIn(projectDir)[row]?.replace('"sword"', '"saber"') ?? '' })
        rmSync(lock)
      })
    },
  })
  // isBegun is checked too, because the case with the old lock would also succeed if the lock had
  // never been made.
  expect([isBegun, reply]).toMatchObject([true, expected])
})

test('an interrupted save comes first', async () => {
  mkdirSync(join(projectDir, 'varn-save-backup'))
  expect(await save()).toMatchObject({ error: { reason: { code: 'interruptedSaveEmpty' } } })
  // The backup now holds the old header, while the project folder has neither packages nor
  // project.json. Nothing would be merged by moving it back, so the state is swapIncomplete
  // instead of empty.
  writeFileSync(join(projectDir, 'varn-save-backup/project.json'), '{}')
  expect(await save()).toMatchObject({
    error: {
      reason: { code: 'interruptedSave', backups: { state: 'swapIncomplete', backupEntries: ['project.json'] } },
    },
  })
  expect(readdirSync(projectDir)).toEqual(['varn-save-backup'])
})

test('names that are too long are told by what the user can change', async () => {
  // Longer than the 255 that common file systems allow for one name. The reply blames the package
  // id, which the user can change, and not a path.
  const longId = PackageId.trusted('x'.repeat(260))
  expect(await save({ project: Project.createLocal(longId, PackageName.trusted('Long')) })).toMatchObject({
    error: { reason: { code: 'writeFailed', judgment: 'packageIdName', params: { packageId: longId, name: longId } } },
  })
  expect(readdirSync(projectDir)).toEqual([])
})

test.each<[string, unknown]>([
  ['no list', {}],
  ['an entry without a version', [{ ...PIN, version: '' }]],
])('lock entries that do not restore are refused: %s', async (_, hostLockEntries) => {
  expect(await save({ hostLockEntries })).toMatchObject({ error: { kind: 'message', message: 'Invalid lock entries' } })
})

test('a window that lost its right to the folder changes nothing', async () => {
  await save()
  const before = filesIn(projectDir)
  // Each round lets the callback pass `allowed` times and throw at the next question: with 2, the
  // third one throws. The files must be untouched wherever the refusal comes.
  for (let allowed = 0; allowed < 4; allowed += 1) {
    let asked = 0
    const assertAuthorized = () => {
      if (asked++ === allowed) throw new Error('gone')
    }
    // Also shows that a save asks at least four times: with fewer questions the last round would
    // succeed instead of rejecting.
    await expect(save({ project: projectWithPrice(2), assertAuthorized })).rejects.toThrow('gone')
    expect(filesIn(projectDir)).toEqual(before)
  }
})
