import { expect, test } from 'vitest'
import type { HostFileFailureKind, LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { DirectoryCreationError, LoadFailure, SaveError, SaveReason } from '#core/contract/project-channels.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { damagedFiles } from './damaged-files.ts'
import { directoryCreationFailure } from './directory-creation-failure.ts'
import { resolveLoadErrorHint } from './load-error-hint.ts'
import { failureFromWire, readLoadReply } from './load-reply.ts'
import { restoreFetchedAtByPackageId } from './restore-reply.ts'
import { saveFailureError } from './save-reply.ts'

const t = createTranslator('en')
const params = { file: 'a' }
const reason = (judged: SaveReason): SaveError => ({ kind: 'reason', message: '', reason: judged })
const backups = { state: 'swapIncomplete', dirs: ['old'], backupEntries: ['a'], strayEntries: [] } as const
const selection = 'localDependencySelectionOutsidePackages'

test.each<[string, SaveError, object]>([
  ['a message', { kind: 'message', message: 'full' }, ApplicationError.storageError('full')],
  [
    'a refused folder',
    { kind: 'refusal', refusal: { code: selection, params: { packageId: 'lib' } } },
    { code: selection, context: { packageId: 'lib' } },
  ],
  ['a plain reason', reason({ code: 'fileTooLarge', params }), { code: 'projectSave.fileTooLarge', context: params }],
  [
    'a file failure',
    reason({ code: 'renameFailed', params, failureKind: 'inUse' }),
    { code: 'projectSave.renameFailed', context: { file: 'a', failureKind: 'inUse' } },
  ],
  [
    'what an interrupted save left',
    reason({ code: 'interruptedSave', params, backups }),
    { code: 'projectSave.interruptedSave', messageKey: 'validation:projectSave.interruptedSave.swapIncomplete' },
  ],
  [
    'a judged write',
    reason({ code: 'writeFailed', params, failureKind: 'nameTooLong', judgment: 'package' }),
    { code: 'projectSave.writeFailed', messageKey: 'validation:projectSave.writeFailed.package' },
  ],
])('a save failure that is %s', (_, error, expected) => {
  expect(saveFailureError(error)).toMatchObject(expected)
})

const failure = (kind: LoadFailureKind, more: Partial<LoadFailure> = {}): LoadFailure => ({
  kind,
  message: kind,
  ...more,
})
const frame = { path: ['id'], problem: { kind: 'invalidField', expected: 'text' } }
const restore = { frame, package: { packageId: 'shop', packageName: 'Shop' } }

test.each<[string, Parameters<typeof failureFromWire>[1], object]>([
  [
    'a folder that may not be read',
    [failure('project_missing'), failure('local_dependency_refused')],
    { code: 'localDependencyAuthorizationRequired' },
  ],
  ['a missing project', [failure('project_missing')], ApplicationError.notFound('Project', 'c')],
  [
    'several storage problems',
    [failure('project_missing'), failure('io_error')],
    ApplicationError.storageError('project_missing; io_error'),
  ],
  [
    'damaged files, each once',
    [
      failure('restore_failed', { file: 'a', restore }),
      failure('parse_error', { file: 'a' }),
      failure('parse_error', { file: 'b' }),
      failure('parse_error', { file: 'b' }),
      failure('io_error', { file: 'c' }),
    ],
    { kind: 'restoreFailed', restores: [{ ...restore, file: 'a' }], unchained: { files: ['b'], unnamed: 0 } },
  ],
  ['damage without a file', [failure('parse_error')], ApplicationError.serializationError('parse_error')],
  [
    'a restore failure that is none',
    [failure('restore_failed', { restore: { ...restore, package: { packageId: 'no id', packageName: '' } } })],
    ApplicationError.serializationError('restore_failed'),
  ],
])('%s is one error', (_, failures, expected) => {
  expect(failureFromWire('c', failures)).toMatchObject(expected)
})

test('a project that did not open is told once, in the language of the user, with what to do', async () => {
  const localization = { messageKey: 'validation:adapters.projectNotLoaded', params: {} } as const
  const errors = [failure('lock_unavailable', { file: 'varn.lock', localization })]
  const read = await readLoadReply('c', { kind: 'failed', errors, warnings: [] })
  const { error, diagnostics } = read.kind === 'failure' ? read.error : expect.unreachable()
  const shown = DisplayError.withDiagnostics(error, diagnostics)
  const [line, ...more] = errorWordingIn({ translations: t }).errorParts(shown).details
  expect([line, more]).toEqual([t('validation:adapters.projectNotLoaded'), []])
  expect(diagnostics[0]?.metadata).toEqual({ file: 'varn.lock' })
  expect(resolveLoadErrorHint(shown, t)).toBe('')
  expect(resolveLoadErrorHint(ApplicationError.serializationError('x'), t)).toMatch(/^\n\w/)
})

test('only what keeps a project from opening is named as damaged, in the words of commands', async () => {
  const messageKey = 'validation:adapters.project.load.otherFileName'
  const params = { path: '/game/dt_Offers.json', expected: 'dt_Offer.json' }
  const errors = [failure('invalid_entry', { file: 'dt_Offers.json', localization: { messageKey, params } })]
  const warnings = [failure('stray_entries'), failure('parse_error', { file: 'b.json' })]
  const read = await readLoadReply('c', { kind: 'failed', errors, warnings })
  const { error, diagnostics } = read.kind === 'failure' ? read.error : expect.unreachable()
  const damaged = damagedFiles(DisplayError.withDiagnostics(error, diagnostics), t, errorWordingIn({ translations: t }))
  expect(damaged).toMatchObject([{ file: 'dt_Offers.json', problems: [expect.stringContaining('dt_Offer.json')] }])
  expect(damaged.map(({ problems }) => `${params.path}: ${problems}`)).toEqual([t(messageKey, params)])
})

test('fetch times are read by package', () => {
  const times = { shop: '2026-01-01T00:00:00Z' }
  expect(restoreFetchedAtByPackageId(times)).toEqual(Result.success(new Map([[PackageId.trusted('shop'), times.shop]])))
  expect(restoreFetchedAtByPackageId({ 'a b': '' })).toMatchObject({ error: { kind: 'validationError' } })
})

test.each<[string, DirectoryCreationError, string, string]>([
  [
    'a reserved name',
    { code: 'DIRECTORY_INVALID_NAME', message: '', reason: 'reservedName' },
    'Linux',
    'Windows keeps the name',
  ],
  ['a folder', { code: 'DIRECTORY_ALREADY_EXISTS', message: '' }, 'Linux', 'already a folder "duel" in /games'],
  [
    'a project',
    { code: 'DIRECTORY_ALREADY_EXISTS', message: '', existingProject: true },
    'Linux',
    'already a project "duel"',
  ],
  ['a full disk', createFailed('diskFull'), 'Linux', 'Free some space'],
  ['a protected folder', createFailed('missing'), 'Win32', 'Controlled folder access'],
  ['anything else', createFailed('other'), 'Linux', 'The system says: EIO'],
])('a new folder that meets %s', (_, error, platform, text) => {
  const refusal = directoryCreationFailure(error, 'duel', '/games', platform)
  expect(errorWordingIn({ translations: t }).errorLine(refusal)).toContain(text)
})

function createFailed(failureKind: HostFileFailureKind): DirectoryCreationError {
  return { code: 'DIRECTORY_CREATE_FAILED', message: '', failureKind, cause: 'EIO' }
}
