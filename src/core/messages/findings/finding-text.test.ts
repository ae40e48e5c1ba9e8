import { describe, expect, test } from 'vitest'
import { LANGUAGES } from '#core/messages/language.ts'
import findings from '#core/messages/locales/en/findings.json' with { type: 'json' }
import { CELLS, cellFinding, KEY_VALUES } from '#fixtures/findings/cell-samples.ts'
import { LOCALIZED_TEXTS, PRIMITIVE_VALUES, REQUESTS } from '#fixtures/findings/value-samples.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { findingText } from './finding-text.ts'
import { findingNamesOf } from './project-names.ts'

const project = buildProject({
  quests: { types: { Quest: { properties: { next: 'ref Quest' } } }, transforms: {} },
  season: {},
  roles: { from: 'npm' },
})

const row = { rowPackageEditable: true } as const

const SAMPLES = [
  ...Object.values(CELLS),
  ...Object.values(KEY_VALUES).map(
    (failure) => ({ kind: 'compositeKeyValueInvalid', readBy: 'deploy', ...row, ...failure }) as const,
  ),
  ...Object.values(PRIMITIVE_VALUES).map(
    (issue) => ({ kind: 'valueTypeMismatch', primitiveType: 'int32', issue, ...row }) as const,
  ),
  ...Object.values(LOCALIZED_TEXTS).map((issue) => ({ kind: 'localizedTextInvalid', issue, ...row }) as const),
  ...Object.values(REQUESTS).map((issue) => ({ kind: 'storedActionInvalid', issue, ...row }) as const),
].map(cellFinding)

describe.each(LANGUAGES)('in %s', async (language) => {
  const t = await strictTranslator(language)
  const names = findingNamesOf({
    structure: project.structure,
    catalog: realCatalog,
    t,
    language,
    reader: 'window',
  })

  test('every kind of finding says what is wrong and what to do', () => {
    for (const finding of SAMPLES) {
      const { fact, remedy = '' } = findingText(finding, names)
      expect([finding.key, fact, remedy]).toEqual([
        finding.key,
        expect.stringMatching(/[^.。]$/),
        expect.stringMatching(/[.。]$/),
      ])
      expect(fact + remedy).not.toMatch(/\{\{|\$t\(|undefined|\[object/)
    }
  })
})

const textsIn = (part: object): readonly string[] =>
  Object.values(part).flatMap((text) => (typeof text === 'string' ? [text] : textsIn(text)))

test('words of the code never reach people', () => {
  const word = /\b(instance|overlay|suppress|mount|composite|inline|binding|expression)/i
  expect(textsIn(findings).filter((text) => word.test(text))).toEqual([])
})
