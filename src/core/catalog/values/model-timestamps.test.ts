/*
 * Checks both ways of turning times into numbers: one refuses a value with an issue, the other
 * keeps what does not convert and reports each place. A small catalog supplies a model that holds
 * itself directly and in a list, so the tests also cover recursion.
 */
import { expect, test } from 'vitest'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { catalogType, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { convertModelTimestampFields, lowerModelTimestampValue } from './model-timestamps.ts'

const files = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    /** Holds itself. */
    QuestModel: storedModel({
      name: 'string',
      opensAt: 'timestamp',
      days: '[]timestamp',
      state: storedProperty('string', { values: { open: { ja: 'x', en: 'x' } } }),
      next: 'quest::QuestModel',
      steps: '[]quest::QuestModel',
    }),
  },
})
const catalog = catalogOfFiles((path) => files[path])
const DAY = '2026-11-20T00:00:00Z'
const TIME = Date.parse(DAY)

/**
 * The type is a quest and nothing is filled in at run time unless a test says otherwise.
 */
const lower = (value: StaticValue, type = 'quest::QuestModel', runtimePaths: readonly ValuePath[] = []) =>
  lowerModelTimestampValue({ value, type: catalogType(type), catalog, runtimePaths })

test('times become numbers wherever the type has them, but for those that the game fills in', () => {
  const quest = { name: DAY, opensAt: DAY, next: { opensAt: DAY, days: [DAY, TIME] } }
  const lowered = { name: DAY, opensAt: TIME, next: { opensAt: TIME, days: [TIME, TIME] } }
  expect(lower(quest)).toEqual(Result.success(lowered))
  // The path covers next of item 0, so the whole object there keeps its texts while opensAt beside
  // it is converted.
  expect(lower([quest], '[]quest::QuestModel', [[0, 'next']])).toEqual(Result.success([{ ...quest, opensAt: TIME }]))
  // The comparison is by identity: a value whose times are already numbers comes back as the same
  // object, not as an equal copy.
  expect(Result.unwrap(lower(lowered))).toBe(lowered)
})

test.each([
  ['a text that is no time', { next: { days: [DAY, 'soon'] } }, 'primitiveInvalid', ['next', 'days', 1]],
  ['one time for a list', { days: DAY }, 'expectedArray', ['days']],
])('%s is refused', (_, value, kind, path) => {
  expect(lower(value)).toMatchObject({ error: { kind, path } })
})

test('a row keeps what does not convert, and all such places are told', () => {
  const model = catalog.getModel(KvxServiceName.trusted('quest'), KvxModelName.trusted('QuestModel'))
  if (model === undefined) throw new Error('The catalog has the model')
  // The null is kept without a report, but the empty text in steps counts as no time. For days,
  // the first item converts although the second does not, and the report names the list as a
  // whole, not days[1]. In steps the path leads to the exact item, while fieldName stays the field
  // of the row.
  const row = { opensAt: 'soon', days: [DAY, 'late'], next: null, steps: [{ opensAt: DAY }, { opensAt: '' }] }
  expect(convertModelTimestampFields(row, model, catalog)).toEqual({
    row: { opensAt: 'soon', days: [TIME, 'late'], next: null, steps: [{ opensAt: TIME }, { opensAt: '' }] },
    unconverted: [
      { fieldName: 'opensAt', path: 'opensAt' },
      { fieldName: 'days', path: 'days' },
      { fieldName: 'steps', path: 'steps[1].opensAt' },
    ],
  })
})
