import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { atOnce } from '#core/values/steps.ts'
import { deployReads, expandResource, masterDataId } from '#fixtures/deploy-reads.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { expandMasterDataBindings } from './expand-master-data-bindings.ts'
import { ExpandableResource } from './expansion-context.ts'

const expression = (text: string) => ({ kind: 'expression', expression: text, inlineElements: [] })

const clans = (
  bindings: ShortBindings,
  rows: object = { red: { title: 'Red', power: 4 }, blue: { title: 'Blue', power: 5 } },
) =>
  deployReads({
    core: {
      types: {
        Clan: {
          properties: { title: { type: 'string', requirement: { kind: 'always' } }, power: 'int32' },
        },
      },
      rows: { Clan: rows } as ShortPackage['rows'],
      masterData: { Guilds: { model: 'guild/GuildModel', mount: 'Clan', bindings } },
    },
  })

/** The fields of each entry, and the warnings by kind. */
function fieldsOf(expansion: ReturnType<typeof expandResource>) {
  return {
    entries: expansion.entries.map(({ rowId, bindings }) => [
      rowId,
      Object.fromEntries(bindings.map(({ parameterName, value }) => [parameterName, value])),
    ]),
    warnings: expansion.warnings.map((warning) => ({ ...warning })),
  }
}

test('each row fills the fields by its bindings, then by expressions over them and over all rows', () => {
  const expansion = expandResource(
    clans({
      maximumMemberCount: expression('SUM("dt_Clan", "prop_power") + $defaultMaximumMemberCount'),
      name: 'Clan.id',
      defaultMaximumMemberCount: 'static 10',
    }),
    'Guilds',
  )
  expect(fieldsOf(expansion)).toEqual({
    entries: [
      ['red', { name: 'red', defaultMaximumMemberCount: 10, maximumMemberCount: 19 }],
      ['blue', { name: 'blue', defaultMaximumMemberCount: 10, maximumMemberCount: 19 }],
    ],
    warnings: [],
  })
  expect(expansion.hasUnplacedSourceRows).toBeUndefined()
})

test('a field of whole numbers gets the number for which an ID stands', () => {
  const reads = clans(
    {
      name: 'Clan.id',
      defaultMaximumMemberCount: 'Clan.id',
      maximumMemberCount: expression('$defaultMaximumMemberCount + 1'),
    },
    { 7: {}, gold: {} },
  )
  expect(fieldsOf(expandResource(reads, 'Guilds'))).toMatchObject({
    entries: [
      ['7', { name: '7', defaultMaximumMemberCount: 7, maximumMemberCount: 8 }],
      ['gold', { name: 'gold' }],
    ],
    warnings: [
      { kind: 'propertyValueTypeMismatch', instanceId: 'gold', issue: { kind: 'idNotNumber' } },
      { kind: 'expressionUnresolvedRef', instanceId: 'gold' },
    ],
  })
})

test('a fault that several rows share is told once, and expressions over it do not run', () => {
  const reads = clans({ metadata: 'Clan.title', name: expression('$metadata + "!"') }, { red: {}, blue: {} })
  expect(fieldsOf(expandResource(reads, 'Guilds'))).toMatchObject({
    entries: [
      ['red', {}],
      ['blue', {}],
    ],
    warnings: [
      { kind: 'propertyNotFound', instanceId: 'red', parameterName: 'metadata', reason: 'valueMissing' },
      { kind: 'expressionUnresolvedRef', instanceId: 'red', unresolvedRef: 'metadata', reason: 'upstreamSkipped' },
    ],
  })
})

test('a mount that leads into another package is refused before any row is read', () => {
  const { scope, instanceResolver } = deployReads({
    base: { types: { Item: { properties: {} } } },
    core: { on: ['base'], masterData: { Guilds: { model: 'guild/GuildModel', mount: 'base.Item' } } },
  })
  const [authored] = scope.pkg.masterDataResources
  if (authored === undefined) throw new Error('The package has no resource')
  const resource = ExpandableResource.of(authored, scope)
  expect(atOnce(expandMasterDataBindings({ resource, scope, instanceResolver }))).toEqual(
    Result.failure({
      kind: 'nonLocalMountPath',
      resourceId: 'md_Guilds',
      source: { ownerPackageId: 'core', ownerResourceId: 'md_Guilds' },
    }),
  )
})

const TITLE_OF_GUILD = {
  kind: 'domainProperty',
  source: {
    scopes: [{ kind: 'parent', parentResourceId: masterDataId('Guilds') }],
    terminal: { kind: 'direct', mountPath: { kind: 'local', typeId: 'dt_Clan' }, propertyId: 'prop_title' },
  },
}

const ranks = (clan: Record<string, string>, rank: Record<string, string>, rows: object, more: object = {}) =>
  deployReads({
    core: {
      types: { Clan: { properties: { title: 'string', ...clan } }, Rank: { properties: rank } },
      rows: rows as ShortPackage['rows'],
      masterData: {
        Guilds: { model: 'guild/GuildModel', mount: 'Clan' },
        Ranks: {
          model: 'guild/RoleModel',
          parent: 'Guilds',
          mount: 'Rank',
          bindings: { name: 'Rank.id', metadata: TITLE_OF_GUILD },
          ...more,
        },
      },
    },
  })

test('a row is filled once for each parent row that it belongs to, and reads that one', () => {
  const expansion = expandResource(
    ranks(
      {},
      { clan: 'ref Clan' },
      {
        Clan: { red: { title: 'Red' }, blue: { title: 'Blue' } },
        Rank: { r1: { clan: 'red' }, lost: {}, r2: { clan: 'blue' } },
      },
    ),
    'Ranks',
  )
  expect(fieldsOf(expansion)).toEqual({
    entries: [
      ['r1', { name: 'r1', metadata: 'Red' }],
      ['r2', { name: 'r2', metadata: 'Blue' }],
    ],
    warnings: [],
  })
  expect(expansion.entries.map(({ parentInstanceIds }) => [...(parentInstanceIds ?? [])])).toEqual([
    [['md_Guilds', 'red']],
    [['md_Guilds', 'blue']],
  ])
  expect(expansion.hasUnplacedSourceRows).toBe(true)
})

test('parent rows that choose no single row are marked first, and faulty definitions are told once', () => {
  const rowSelection = {
    kind: 'matched',
    ancestorResourceId: 'md_Guilds',
    direction: 'ancestorRefToChild',
    propertyId: 'prop_top',
  }
  const bindings = { metadata: TITLE_OF_GUILD, policyDocument: expression('1 +') }
  const expansion = expandResource(
    ranks(
      { top: 'ref Rank' },
      {},
      {
        Clan: { red: { title: 'Red', top: 'r2' }, gone: { top: 'x' }, none: {} },
        Rank: { r1: {}, r2: {} },
      },
      { rowSelection, bindings },
    ),
    'Ranks',
  )
  expect(
    expansion.entries.map((entry) => [entry.rowId, entry.unplacedParentScope, [...(entry.parentInstanceIds ?? [])]]),
  ).toEqual([
    ['r1', true, [['md_Guilds', 'gone']]],
    ['r1', true, [['md_Guilds', 'none']]],
    ['r2', undefined, [['md_Guilds', 'red']]],
  ])
  expect(expansion.warnings.map(({ kind }) => kind)).toEqual(['expressionParseError'])
})
