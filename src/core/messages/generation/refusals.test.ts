import { expect, test } from 'vitest'
import { generationRefusal } from '#codegen/emit/run/refusals.ts'
import { wordError } from '#core/messages/errors/application-error-texts.ts'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { textLine } from '#core/messages/findings/wording-table.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { KEY_REFUSAL_CAUSES, LIST_REFUSAL_CAUSES } from './refusals.ts'

const kindsOf = <Kind extends string>(causes: Readonly<Record<Kind, unknown>>) => Object.keys(causes) as Kind[]

const KEY_REFUSALS = kindsOf(KEY_REFUSAL_CAUSES).map((cause) =>
  generationRefusal('codegen.compositeKeyMemberUnresolvable', {
    typeName: 'Road',
    cause,
    propertyName: 'to',
    rootTypeName: 'Road',
    resourceKey: 'masterData:md_Roads',
    packageId: 'game',
  }),
)

const LIST_REFUSALS = kindsOf(LIST_REFUSAL_CAUSES).map((cause) =>
  generationRefusal('codegen.listNotRestorable', {
    typeName: 'Gift',
    cause,
    fieldNames: ['amount'],
    packageIds: [PackageId.trusted('season')],
    reason: { kind: 'storedActionsFirst' },
  }),
)

test.each(['en', 'ja', 'ko'] as const)('each refused binder says why, and what to do (%s)', async (language) => {
  const names = createFindingNames(await strictTranslator(language))
  const lines = [...KEY_REFUSALS, ...LIST_REFUSALS].map((error) => textLine(wordError(error, names), names.t))
  for (const line of lines) expect(line).not.toMatch(/""|「」|\{\{|undefined/)
  expect(new Set(lines).size).toBe(lines.length)
})
