/*
 * Checks the sentences that users read for errors by sending errors of several kinds through
 * errorWordingIn with a strict translator. Sweeps over whole lists of codes check the shape and
 * the distinctness of the texts, some of them in each language, while single cases pin exact
 * English sentences. The sweep over refusals takes its parameters from CARRIED and GENERATION,
 * which carriedBy joins for one code. The English wording that the later cases share is made once
 * while the module loads; tests that need another language or mode build their own.
 */
import { describe, expect, test } from 'vitest'
import type { RefusalFacts } from '#codegen/emit/run/refusals.ts'
import { BACKEND_FAILURE_CODES, DeployUiErrorCode } from '#core/contract/backend.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import {
  ADAPTER_ERROR_CODES,
  DIRECTORY_REFUSAL_CODES,
  DisplayError,
  HOST_OBSTACLE_CODES,
} from '#core/values/errors/display-error.ts'
import { IPC_REJECTION_MESSAGES } from '#core/values/errors/ipc-rejection.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { errorWordingIn } from './error-wording.ts'
import { REFUSAL_CODES } from './validation-texts.ts'

/**
 * The await at the top level holds the module until the translator exists, so the cases that share
 * this wording can have synchronous callbacks.
 */
const wording = errorWordingIn({ translations: await strictTranslator('en') })

/**
 * The repair is itself a text key. It is translated first and then put into the headline, so this
 * error covers a text nested in a text.
 */
const tooLarge = DisplayError.adapter(DeployUiErrorCode.TemplateTooLarge, 'too large', {
  params: { length: 12, limit: 10 },
  labelParams: { repair: { kind: 'message', messageKey: 'validation:adapters.kvx.templateTooLargeRepair' } },
})

/**
 * The path is what the text of this code needs. The message can stay empty, because a code with a
 * text of its own shows the message only if it is listed in CODES_WITH_MESSAGE.
 */
const unreadable = DisplayError.adapter(HOST_OBSTACLE_CODES.unreadableFile, '', { params: { path: '/a.json' } })

/** What the refusals name, under the names by which errors carry it. */
const CARRIED = {
  arrayProperty: 'roles',
  count: 2,
  domainTypeName: 'Quest',
  keyName: 'questName',
  modelName: 'QuestModel',
  namespaceName: 'quests',
  name: 'Quest',
  packageId: 'season',
  packageName: 'season',
  packageNames: ['season', 'quests'],
  parameterName: 'name',
  propertyName: 'next',
  resolverSourceName: 'Quest',
  resourceName: 'Quest__Namespace__quests',
  rowId: '1-9',
  rowCount: 2,
  sourceKeyName: 'questName',
  sourcePackageId: 'season',
  suggestion: 'Quest2',
  type: { packageId: 'quests', domainTypeId: 'dt_Quest' },
  values: ['open'],
  viewPackageName: 'quests',
  zuqKeyName: 'questName',
}

/** What each refusal of the generator names. */
const GENERATION: RefusalFacts = {
  'codegen.invalidNamespacePrefix': { namespacePrefix: '1Game' },
  'codegen.dependencyClosureIncomplete': { dependencyId: 'quests' },
  'codegen.reservedName': { word: 'System' },
  'codegen.fileCollision': { fileName: 'Quest.cs' },
  'codegen.definitionFaulty': {},
  'codegen.failedUnexpectedly': { message: 'no binder' },
  'codegen.typeCompositionDisabled': {
    domainTypeName: 'Quest',
    packageNames: ['season', 'quests'],
    readOnlyPackages: ['season'],
  },
  'codegen.compositeKeyMemberUnresolvable': { typeName: 'Quest', cause: 'nestedCompositeRef', propertyName: 'from' },
  'codegen.delegatedActionBlocked': { typeName: 'Quest', methodNames: ['Take'] },
  'codegen.listNotRestorable': { typeName: 'Quest', cause: 'requiredNotCovered', fieldNames: ['reward'] },
  'codegen.parentScopeUnavailable': {
    typeName: 'Quest',
    cause: 'parentHasNoList',
    resourceKey: 'masterData:md_Quests',
    packageId: 'quests',
  },
  'codegen.propertyWrittenTwice': { propertyName: 'reward' },
  'codegen.rowCompositionConflict': { typeName: 'Quest' },
  'codegen.rowCompositionUnresolved': { typeName: 'Quest' },
  'codegen.assetDeliveryInlineUnsupported': {
    typeName: 'Quest',
    propertyPath: ['reward'],
    reason: { kind: 'keyedType' },
  },
  'codegen.assetDeliveryInlineValueUnreadable': { typeName: 'Quest', packageId: 'season' },
  'codegen.assetDeliveryValueInvalid': { typeName: 'Quest', propertyName: 'reward', rowIds: ['1-9'] },
  'codegen.assetMemberNameConflict': { typeName: 'Quest', memberName: 'Reward' },
  'codegen.assetFileNameConflict': { typeName: 'Quest', fileName: 'a-b', rowIds: ['a b', 'a-b'] },
  'codegen.codeTemplateRenderFailed': { fileName: 'Quests.cs', message: 'unexpected token', line: 3 },
  'codegen.csharpSyntaxUnreadable': { fileName: 'Quests.cs' },
  'codegen.csharpTooSlow': { fileName: 'Quests.cs', packageName: 'Season' },
  'codegen.uiComponent.brokenReference': { className: 'QuestPanel' },
  'codegen.uiComponent.unwrittenRead': { typeName: 'Quest', propertyName: 'reward' },
}

/**
 * What GENERATION holds is spread last and wins over CARRIED: for codegen.propertyWrittenTwice the
 * propertyName is "reward" and not "next". For a code outside GENERATION the right side is false,
 * and spreading false adds nothing.
 */
const carriedBy = (code: string) => ({ ...CARRIED, ...(isGenerationCode(code) && GENERATION[code]) })

/**
 * Asks for own keys, so that a name which objects inherit, such as toString, does not pass for a
 * code. carriedBy can use this constant although it stands above it, because it first runs inside
 * a test.
 */
const isGenerationCode = (code: string): code is keyof RefusalFacts => Object.hasOwn(GENERATION, code)

// Both words arrive under the same code, so the wording has to look at the word itself to choose
// between the two sentences.
test('a class that is called like a device of Windows is no word of C#', async () => {
  const { errorParts } = errorWordingIn({ translations: await strictTranslator('en') })
  const headlineOf = (word: string) =>
    errorParts(typedValidationError({ code: 'codegen.reservedName', context: { word } })).headline
  expect(headlineOf('Con')).toBe('Windows keeps the name "Con" for itself. Enter another name.')
  expect(headlineOf('class')).toBe('"class" is a word of C#. Enter another name.')
})

test('a deployment that fails in simple mode tells it without words for programmers', async () => {
  const translate = await strictTranslator('en')
  const { errorLine } = errorWordingIn({
    // The params are spread after the context, so a variant that an error asks for, such as
    // "retryAfter", replaces "simple" for that one text.
    translations: (key, params) => translate(key, { context: 'simple', ...params }),
  })
  const carried = ['stack', 'status', 'project', 'region', 'source', 'length', 'limit', 'repair']
  // With "x" as each value, a forbidden word found in these lines stems from the text and not from
  // something put into it.
  const params = Object.fromEntries(carried.map((name) => [name, 'x']))
  // Members that are not strings are no codes to look up. WordedCode leaves them out in the same
  // way, with Extract.
  const codes = Object.values(DeployUiErrorCode).filter((code) => typeof code === 'string')
  const failures = [tooLarge, ...codes.map((code) => DisplayError.adapter(code, '', { params }))]
  // Comparing the offending lines with an empty list makes a failure print them. The search
  // ignores case and finds parts of words, so "Deployment" is caught through "deploy".
  expect(failures.map(errorLine).filter((line) => /stack|template|deploy|package/i.test(line))).toEqual([])
})

test.each(LANGUAGES)('every refused edit says why, and what to do (%s)', async (language) => {
  const { errorParts } = errorWordingIn({ translations: await strictTranslator(language) })
  for (const code of REFUSAL_CODES) {
    const { headline } = errorParts(typedValidationError({ code, context: carriedBy(code) }))
    // The headline must end in two sentences: text, a stop, perhaps a space, text without a stop,
    // and a last stop. "Enter another name." alone fails, since no stop comes before it, while
    // "Quest is taken. Enter another name." passes. The space is optional for languages that write
    // 。 without one.
    expect(headline).toMatch(/[^.。]([.。] ?)[^.。]+[.。]$/)
    // Empty quotes, or a colon followed by a bare stop, betray a parameter that came out empty.
    // The braces and "$t(" betray a placeholder or a nested text that was left unresolved.
    expect(headline).not.toMatch(/""|「」|: [.。]|\{\{|\$t\(/)
  }
})

test.each(LANGUAGES)('every error code that can occur has its own text (%s)', async (language) => {
  const { errorLine } = errorWordingIn({ translations: await strictTranslator(language) })
  // Gathered from the lists of codes themselves, so a code added to one of them enters this test
  // without further work. The directory codes are nested by kind of folder and have to be
  // flattened.
  const codes = [
    ...Object.values(ADAPTER_ERROR_CODES),
    ...Object.keys(IPC_REJECTION_MESSAGES),
    ...Object.values(DIRECTORY_REFUSAL_CODES).flatMap((codesOfKind) => Object.values(codesOfKind)),
    ...BACKEND_FAILURE_CODES,
    HOST_OBSTACLE_CODES.noDialogProgram,
    DeployUiErrorCode.StackStatusEmpty,
  ]
  // tooLarge and unreadable carry the params that their texts show; the other codes are tried
  // bare, with an empty message.
  const lines = [tooLarge, unreadable, ...codes.map((code) => DisplayError.adapter(code, ''))].map(errorLine)
  // A set as large as the list proves that no two errors share a sentence; the 2 stands for
  // tooLarge and unreadable. A code that stood in two of the lists would shrink the set as well,
  // so the lists must not overlap.
  expect(new Set(lines).size).toBe(codes.length + 2)
  // A line that contains a code comes from the fallback for codes without a text. The comparison
  // heeds case, so the word "conflict" in a sentence is not taken for CONFLICT.
  expect(lines.filter((line) => codes.some((code) => line.includes(code)))).toEqual([])
})

describe('an error is shown with', () => {
  test('the number under which the host has noted it', () => {
    // The number travels from requestId to an item of its own. The message "x" is not shown,
    // because this code has a text and is not among those whose message is kept.
    const error = DisplayError.fromUnknown({ code: 'IPC_INTERNAL_ERROR', message: 'x', requestId: '7f3a' })
    expect(wording.errorAlert(error)).toEqual({
      description: 'KVX Varn could not complete this. Try again; if it keeps failing, restart KVX Varn.',
      items: ['Number for an error report: 7f3a'],
    })
  })

  test('what the backend objects to', () => {
    // The details are a list here, so they are read as reasons of the backend and not searched for
    // a request number. The bare string is expected to leave no line.
    const details = [{ component: 'stack', message: 'The name is taken' }, 'noise']
    expect(wording.errorParts(DisplayError.adapter('CONFLICT', '', { details })).details).toEqual([
      'stack: The name is taken',
    ])
  })

  test('the repair that it names', () => {
    expect(wording.errorLine(tooLarge)).toBe(
      'The deploy template has 12 characters, but one request can carry only 10. Move some of the types and their rows into a package of their own, then deploy both.',
    )
  })

  // Two paths lead to the same fallback: the validation error goes through applicationErrorParts,
  // the adapter error through adapterParts. The kind of the cause only repeats the code and is
  // left out, and a message that is present comes before the params.
  test('its code and what it carries while it has no text', () => {
    const error = typedValidationError({ code: 'duplicate', cause: { kind: 'duplicate', entity: 'X', value: 3 } })
    const expected = { headline: 'This did not work (code duplicate).', details: ['entity: X', 'value: 3'] }
    expect(wording.errorParts(error)).toEqual(expected)
    expect(wording.errorParts(DisplayError.adapter('NEW_CODE', 'Too new', { params: { age: 1 } }))).toEqual({
      headline: 'This did not work (code NEW_CODE).',
      details: ['Too new', 'age: 1'],
    })
  })

  // In the last case two rows fail with the same sentence, as the text does not tell their ids.
  // That sentence appears once, yet the headline still counts 3 items.
  test.each<[string, DisplayError, string]>([
    [
      'the own message of an unexpected one',
      DisplayError.fromUnknown(new Error('out of cards')),
      'Something unexpected happened. Try again; if it keeps happening, restart KVX Varn. out of cards',
    ],
    [
      'each of several problems',
      ApplicationError.structuralProblems([
        ApplicationError.storageError('Disk full'),
        ApplicationError.notFound('Package', 'quests'),
      ]),
      'There are 2 problems to solve first. The project files could not be read or written. Disk full. The package "quests" was not found. It may have been deleted; choose again.',
    ],
    [
      'why each item was refused, equal reasons once',
      {
        kind: 'allRefused',
        scope: 'step',
        single: false,
        diagnostics: [
          { kind: 'row', error: ApplicationError.notFound('Instance', 'a') },
          { kind: 'row', error: ApplicationError.notFound('Instance', 'b') },
          { kind: 'cell', error: { kind: 'cellChangedBeforeClear' } },
        ],
      },
      'Nothing was changed, because 3 items were refused. The row was not found. It may have been deleted; choose again. The cell was changed meanwhile, so it was not cleared.',
    ],
  ])('%s', (_, error, line) => {
    expect(wording.errorLine(error)).toBe(line)
  })

  test('the diagnostics gathered on the way to it', () => {
    const diagnostics = [
      { code: 'a', severity: 'warning', message: 'Old format', messageKey: 'common:notices' },
      { code: 'b', severity: 'warning', message: 'Plain' },
    ] as const
    // The details of the error come first, then the diagnostics in their order. The first has a
    // messageKey, so "Notices" replaces "Old format"; the second has none and shows its message.
    const error = DisplayError.withDiagnostics(ApplicationError.storageError('Disk full'), diagnostics)
    expect(wording.errorLine(error)).toBe('The project files could not be read or written. Disk full. Notices. Plain')
  })
})
