import { expect, test } from 'vitest'
import { SAVE_WARNING_CODES } from '#core/contract/failure-kinds.ts'
import { formatSaveWarningNotice } from '#core/messages/save-notice.ts'
import { ProjectDiagnostics, RowIdWarning } from '#core/rows/identity/findings/identity-diagnostics.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { errorWordingIn } from './error-wording.ts'
import { judgedSaveReasonError } from './save-reason.ts'

const t = await strictTranslator('en')
const lineOf = errorWordingIn({ translations: t }).errorLine

const lock = {
  messageKey: 'validation:folderLock.leftBehind.save',
  params: { lockFile: '/p/varn-save.lock', process: '4711', time: '10:32' },
} as const

test.each<[string, Parameters<typeof judgedSaveReasonError>[0], string]>([
  [
    'who holds the lock',
    { code: 'lockHeld', params: { lockFile: '/p/varn-save.lock' }, backups: null, lock },
    'process 4711) ended without deleting its lock file. Delete /p/varn-save.lock',
  ],
  [
    'the steps after an interrupted save',
    {
      code: 'interruptedSave',
      params: { backupDirs: '/p/varn-save-backup' },
      backups: { state: 'swapComplete', dirs: ['/p/varn-save-backup'] },
    },
    'Then move that folder out of the project folder',
  ],
  [
    'what to do about a full disk',
    {
      code: 'writeFailed',
      params: { file: '/p/project.json', cause: 'ENOSPC: no space left on device' },
      judgment: 'file',
      failureKind: 'diskFull',
    },
    '/p/project.json could not be written (the disk is full). Free some space',
  ],
  [
    'which id is too long',
    {
      code: 'writeFailed',
      params: { packageId: 'long', name: 'long', bytes: '300', maxBytes: '240', projectDir: '/p' },
      judgment: 'packageIdName',
      failureKind: 'nameTooLong',
    },
    'Shorten the package ID, then save again.',
  ],
])('a refused save tells %s', (_, reason, expected) => {
  expect(lineOf(judgedSaveReasonError(reason))).toContain(expected)
})

test.each([
  [{ files: 'packages/foo', madeFrom: 'Foo, foo' }, 'would be saved in one folder'],
  [{ files: 'x.json', madeFrom: 'a.b, a-b', packageName: 'a' }, 'would be saved as one file'],
  [{ files: 'A.json, a.json', packageName: 'a' }, 'which ignore letter case'],
])('a collision is told by what collides', (context, expected) => {
  expect(lineOf(typedValidationError({ code: 'projectSave.fileNameCollision', context }))).toContain(expected)
})

test('packages without a pin share one line of the notice after a save', () => {
  const project = buildProject({ shop: { from: 'npm' }, chat: { from: 'npm' } })
  const unpinned = (packages: string) => ({
    ...DiagnosticResult.warning(SAVE_WARNING_CODES.unpinnedPackage, ''),
    metadata: { packages },
  })
  const notice = formatSaveWarningNotice(project, [unpinned('shop'), unpinned('chat')])
  expect({ ...notice, text: notice.text(t) }).toEqual({
    text: expect.stringMatching(/^project-lock.json pins no version of shop, chat,.*$/),
    confirmsSave: false,
  })
})

test('rows with ids that cannot be deployed share a line for each package', () => {
  const rows = Object.fromEntries(Array.from({ length: 7 }, (_, index) => [`item${index}`, {}]))
  const project = buildProject({
    game: { types: { Item: { key: ['code'], properties: { code: 'string' } } }, rows: { Item: rows } },
  })
  const warnings = ProjectDiagnostics.analyzeInstanceIdentity(project).diagnostics.map(RowIdWarning.from)
  expect(formatSaveWarningNotice(project, warnings).text(t)).toBe(
    'In the package "game", rows have key values that give no ID: item0, item1, item2, item3, item4, and 2 more. Correct the values before you deploy.',
  )
})
