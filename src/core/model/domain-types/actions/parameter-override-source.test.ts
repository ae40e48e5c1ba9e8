import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { STORED_OVERRIDE_SOURCES } from '#fixtures/stored-types.ts'
import { overrideSourcePropertyIds, restoreOverrideSource } from './parameter-override-source.ts'

const entries = (...list: readonly unknown[]) => ({ kind: 'listEntries', entries: list })
const property = { kind: 'domainProperty', propertyId: 'prop_a' }

test.each([
  [
    'a placeholder',
    { kind: 'placeholder', value: 'x' },
    ['kind'],
    'static, domainProperty, actionLiteral or listEntries',
  ],
  ['a member beside the entries', { ...entries(), min: 1 }, ['min'], 'no such field'],
  ['an unknown entry', entries({ kind: 'row' }), ['entries', 0, 'kind'], 'value or fields entry'],
  [
    'a list inside an entry',
    entries({ kind: 'value', source: property }, { kind: 'value', source: entries() }),
    ['entries', 1, 'source', 'kind'],
    'domainProperty or static source',
  ],
])('restoring refuses %s', (_, stored, path, expected) => {
  expect(restoreOverrideSource(stored)).toMatchObject({ error: { path, problem: { expected } } })
})

test('a field of an entry needs the name of a catalog field', () => {
  const stored = entries({ kind: 'fields', fields: [{ name: 'a b', source: property }] })
  expect(restoreOverrideSource(stored)).toMatchObject({ error: { path: ['entries', 0, 'fields', 0, 'name'] } })
})

test.each([
  ['static', []],
  ['domainProperty', ['prop_price']],
  ['actionLiteral', []],
  ['listEntries', ['prop_code', 'prop_price']],
] as const)('a source of kind %s reads %j', (kind, propertyIds) => {
  const source = Result.unwrap(restoreOverrideSource(STORED_OVERRIDE_SOURCES[kind]))
  expect(overrideSourcePropertyIds(source)).toEqual(propertyIds)
})
