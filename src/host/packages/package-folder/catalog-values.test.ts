import { expect, test } from 'vitest'
import { storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { smallCatalogFiles, storedAction } from '#fixtures/small-catalog.ts'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { withCatalogValues } from './catalog-values.ts'

const time = (type: string) => storedProperty(type, { required: true, condition: null })

const files = smallCatalogFiles({
  'quest/transactions.json': {
    'KvxQuest:Extend': storedAction('QuestModel', {
      category: 'acquire',
      parameters: { until: time('timestamp'), reminders: time('[]timestamp'), note: time('string') },
    }),
  },
})
const catalog = catalogOfFiles((path) => files[path])

const extending = (values: Readonly<Record<string, unknown>>) => {
  const requestBindings = Object.entries(values).map(([parameterName, value]) => ({
    kind: 'static',
    parameterName,
    value,
  }))
  const program = { kind: 'concrete', actionName: 'KvxQuest:Extend', requestBindings }
  return masterDataResource('extend', {
    actionProgram: program,
    actionPropertyBindings: [{ propertyName: 'acquireActions', program }],
  })
}

test('a time that somebody wrote with an offset becomes the stored one, in every request', () => {
  const written = '2026-01-01T09:00:00+09:00'
  const utc = '2026-01-01T00:00:00.000Z'
  const converted = withCatalogValues(extending({ until: written, reminders: [written], note: written }), catalog)
  const expected = extending({ until: utc, reminders: [utc], note: written })
  expect(converted).toEqual(expected)
  expect(withCatalogValues(expected, catalog)).toBe(expected)
})
