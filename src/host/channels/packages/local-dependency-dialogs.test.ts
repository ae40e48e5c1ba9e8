/*
 * Plays through the dialogs that ask for access to packages outside a project, with scripted
 * buttons and folders and a mocked grant. One part covers opening a project, where the answer is
 * granted, openWithout or cancelled; the last test covers picking a folder for a save. The mock
 * records which path was granted and which was expected, and its errors stand for folders that are
 * refused.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import { createScriptedShell, type ScriptedShell, type ScriptedWindow } from '#fixtures/scripted-shell.ts'
import { createHandlerContext, DocumentGoneError, type HandlerContext } from '#host/channels/handler-context.ts'
import type { FolderQuestions } from '#host/channels/projects/project-services.ts'
import { type LocalDependencyGrants, LocalDependencySelectionError } from '#host/packages/local-dependency-grants.ts'
import { createFolderQuestions } from './local-dependency-dialogs.ts'

/**
 * Button positions, counted from 0. ALLOW and PICK_AGAIN share a number because they belong to
 * different message boxes.
 */
const ALLOW = 0
const PICK_AGAIN = 0
const OPEN_WITHOUT = 1

let shell: ScriptedShell
let window: ScriptedWindow
let context: HandlerContext
let questions: FolderQuestions
const grantSelectedPackage = vi.fn<LocalDependencyGrants['grantSelectedPackage']>()

beforeEach(async () => {
  // The mock is shared by all tests, so its calls and behaviour are cleared each time. By default
  // every grant succeeds.
  grantSelectedPackage.mockReset().mockResolvedValue()
  shell = createScriptedShell()
  window = await shell.openWindow()
  // The context is tied to the document shown now, so a later reload of the window makes it
  // outdated.
  const document = window.currentDocument()
  if (document === null) throw new Error('The window shows no document')
  context = createHandlerContext({ window, document })
  const textFor = () => createTranslator('en')
  questions = createFolderQuestions({ dialogs: shell.dialogs, grants: { grantSelectedPackage }, textFor })
})

/**
 * The two samples differ in their selection: the exact one can be granted at its known path, while
 * the moved one has to be picked by the user.
 */
const items = { packageId: 'items', path: '/b/packages/items', selection: 'exact' } as const
const maps = { packageId: 'maps', path: '/a/packages/maps', selection: 'moved' } as const
const ask = (...missing: Parameters<FolderQuestions['requestReadGrants']>[2]) =>
  questions.requestReadGrants(context, '/project', missing)

const wrongPackage = () => {
  const params = { packageId: 'maps', selectedPackageId: 'music', selectedPath: '/music' }
  return new LocalDependencySelectionError('localDependencySelectionPackageMismatch', 'Another package', params)
}

test('one question names all packages; one that has moved is picked, until it is the right one', async () => {
  // The first button allows the question, the second answers the refusal of /music. The two
  // folders are the wrong pick and the right one.
  shell.buttonAnswers.push(ALLOW, PICK_AGAIN)
  shell.folderAnswers.push('/music', '/c/packages/maps')
  grantSelectedPackage.mockImplementation(async ({ selectedPath }) => {
    if (selectedPath === '/music') throw wrongPackage()
  })
  expect(await ask(maps, items)).toBe('granted')
  const granted = grantSelectedPackage.mock.calls.map(([{ selectedPath, expectedPath }]) => [
    selectedPath,
    expectedPath,
  ])
  // The moved package comes first and without an expected path, since its old place no longer
  // counts. The exact one is granted at its own path, which is also the expected one.
  expect(granted).toEqual([
    ['/music', undefined],
    ['/c/packages/maps', undefined],
    ['/b/packages/items', '/b/packages/items'],
  ])
  // The skipped entry is the first folder dialog, which lies between the question and the refusal.
  const [question, , refusal] = shell.shownDialogs
  expect(question).toMatchObject({
    detail: expect.stringMatching(/^Packages:\nitems: \/b\/packages\/items\nmaps: \/a\/packages\/maps\n\n/),
  })
  expect(refusal).toMatchObject({ detail: expect.stringContaining('The folder /music holds the package "music"') })
})

// The last column counts the dialogs: one question must be enough, with no folder dialog after it.
test.each([
  ['opens without them', [OPEN_WITHOUT], 'openWithout', 1],
  ['cancels', [2], 'cancelled', 1],
])('a user who %s grants nothing', async (_, buttons, answer, boxes) => {
  shell.buttonAnswers.push(...buttons)
  expect(await ask(items, maps)).toBe(answer)
  expect(shell.shownDialogs).toHaveLength(boxes)
  expect(grantSelectedPackage).not.toHaveBeenCalled()
})

test('a folder that cannot be granted leaves the choice to open the project without it', async () => {
  grantSelectedPackage.mockRejectedValue(new Error('gone'))
  // The first button allows the question, the second answers the box that follows the failed
  // grant.
  shell.buttonAnswers.push(ALLOW, 0)
  expect(await ask(items)).toBe('openWithout')
})

test('a page that has gone sees no further dialog', async () => {
  shell.buttonAnswers.push(() => {
    window.reload()
    return ALLOW
  })
  await expect(ask(items)).rejects.toThrow(DocumentGoneError)
  // Only the question itself was shown. The check after its answer throws before any folder is
  // granted.
  expect(shell.shownDialogs).toHaveLength(1)
  expect(grantSelectedPackage).not.toHaveBeenCalled()
})

test('a save takes the folder that the project names, and tells why it refuses another', async () => {
  const pick = () => questions.pickDependencyForSave(context, '/project', items)
  // One answer for each of the three picks: the expected folder, a cancelled dialog, and a folder
  // whose grant is rejected.
  shell.folderAnswers.push('/b/packages/items', null, '/music')
  expect(await pick()).toBe(true)
  expect(grantSelectedPackage.mock.lastCall?.[0]).toMatchObject({ expectedPath: items.path })
  expect(await pick()).toBe(false)
  grantSelectedPackage.mockRejectedValue(wrongPackage())
  // Unlike on opening, the refusal is not turned into another question but reaches the caller as
  // the error.
  await expect(pick()).rejects.toThrow('Another package')
})
