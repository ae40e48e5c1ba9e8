import { expect, test } from 'vitest'
import type { BindingExpansionWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { deployReads, expandResource } from '#fixtures/deploy-reads.ts'
import { deduplicateBindingExpansionWarnings } from './warning-deduplicator.ts'

const { warnings } = expandResource(
  deployReads({
    core: {
      types: {
        Clan: { properties: {} },
        Rank: { properties: { clan: 'ref Clan', title: { type: 'string', requirement: { kind: 'always' } } } },
      },
      rows: { Clan: { red: {} }, Rank: { a: { clan: 'x' }, b: { clan: 'x' } } },
      masterData: {
        Ranks: { model: 'guild/RoleModel', mount: 'Rank', bindings: { name: 'Rank.clan', metadata: 'Rank.title' } },
      },
    },
  }),
  'Ranks',
)
const references = warnings.filter(({ kind }) => kind === 'refValueTargetNotSent')
const [missing, ...others] = warnings.filter(({ kind }) => kind === 'propertyNotFound')

test('a reference to a missing row is told for each cell, a missing value once', () => {
  expect(references).toMatchObject([{ instanceId: 'a' }, { instanceId: 'b' }])
  expect([missing, ...others]).toMatchObject([{ instanceId: 'a', parameterName: 'metadata' }])
})

test.each<[string, (warning: BindingExpansionWarning) => readonly BindingExpansionWarning[], number]>([
  ['of two action properties', (warning) => ['a', 'b'].map((actionProperty) => ({ ...warning, actionProperty })), 2],
  [
    'twice of one',
    (warning) => [
      { ...warning, actionProperty: 'a' },
      { ...warning, actionProperty: 'a' },
    ],
    1,
  ],
])('the same fault %s', (_, warningsOf, count) => {
  if (missing === undefined) throw new Error('No value is missing')
  expect(deduplicateBindingExpansionWarnings(warningsOf(missing))).toHaveLength(count)
})

test('references in cells that nobody can name are all kept', () => {
  const unknown = references.map((warning) => ({ ...warning, referenceRead: { kind: 'unknown' } as const }))
  expect(deduplicateBindingExpansionWarnings([...unknown, ...unknown] as BindingExpansionWarning[])).toHaveLength(4)
})
