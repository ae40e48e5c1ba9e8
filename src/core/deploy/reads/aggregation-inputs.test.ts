/*
 * Checks which rows an aggregate expression sees, depending on how other resources mount the same
 * type. The fixture has two packages, where "core" overlays `Item` of "base" as `Ware`. Some tests
 * expand the guild resource and compare the sum; the others look at the collected inputs directly.
 */
import { expect, test } from 'vitest'
import { type DeployReads, deployReads, expandResource } from '#fixtures/deploy-reads.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { collectResolverAggregationInputs } from './aggregation-inputs.ts'

/**
 * The type is named by its id in the expression, so `Ware` becomes `dt_Ware`, the overlay that
 * "core" declares.
 */
const sumOf = (type: string) => ({
  kind: 'expression',
  expression: `SUM("dt_${type}", "prop_price")`,
  inlineElements: [],
})

/** The package "core" calculates with the items of "base". */
const readsWith = (guilds: object, others: NonNullable<ShortPackage['masterData']> = {}): DeployReads =>
  deployReads({
    base: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { a: { price: 5 }, b: { price: 3 } } } },
    core: {
      on: ['base'],
      types: {
        Clan: {
          properties: { ranks: { elements: { code: { type: 'string', bindingHint: 'masterData' } }, key: ['code'] } },
        },
      },
      overlays: { Ware: { of: 'base.Item' } },
      rows: { Clan: { red: { ranks: [{ code: 'first' }] } } },
      masterData: {
        Guilds: { model: 'guild/GuildModel', bindings: { maximumMemberCount: sumOf('Ware') }, ...guilds },
        ...others,
      },
    },
  })

/** The sum of prices that the only row of a guild resource gets. */
const sumIn = (...resources: Parameters<typeof readsWith>): unknown =>
  expandResource(readsWith(...resources), 'Guilds').entries.map(({ bindings }) => bindings.map(({ value }) => value))

/**
 * A second resource on the same model, there only to make the package read the mounted rows under
 * a given name.
 */
const mountedOn = (mount: string) => ({ model: 'guild/GuildModel', mount })

// The mounts of the other resources must not change the sum. The last case mounts a list, whose
// only element is `first`, so there is again one entry.
test.each<[string, unknown]>([
  ['no resource', sumIn({ mount: 'Clan' })],
  ['a resource by its name in another package', sumIn({ mount: 'Clan' }, { Items: mountedOn('base.Item') })],
  ['resources by both names', sumIn({ mount: 'Clan' }, { Items: mountedOn('base.Item'), Wares: mountedOn('Ware') })],
  ['no resource, for elements of a list', sumIn({ mount: 'Clan/ranks' })],
])('an expression calculates with all rows of a type that is read by %s', (_, sums) => {
  // Prices 5 and 3 add up to 8. The outer list holds the one entry for clan `red`, the inner one
  // its single binding.
  expect(sums).toEqual([[8]])
})

test('an expression names no type that its package does not declare, though a resource reads its rows', () => {
  const reads = readsWith({ mount: 'Clan' }, { Items: mountedOn('base.Item') })
  const { typesById } = collectResolverAggregationInputs(reads.scope.bound, reads.instanceResolver)
  // `dt_Item` is missing although its rows are read, as only "base" declares it.
  expect([...typesById.keys()]).toEqual(['dt_Clan', 'dt_Ware'])
})

test('rows that the package reads under two names are told with both', () => {
  const { scope, instanceResolver } = readsWith(
    { mount: 'Clan' },
    { Items: mountedOn('base.Item'), Wares: mountedOn('Ware') },
  )
  const { ambiguousRows } = collectResolverAggregationInputs(scope.bound, instanceResolver)
  // The id is that of the type in "base", while the names are both ways in which "core" reaches
  // it. Rows are listed once, not once per name.
  expect(ambiguousRows).toEqual([{ typeId: 'dt_Item', typeNames: ['Item', 'Ware'], rowIds: ['a', 'b'] }])
})
