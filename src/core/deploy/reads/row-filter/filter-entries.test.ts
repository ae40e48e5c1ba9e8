import { expect, test } from 'vitest'
import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { RowScopeWarning } from '#core/deploy/reads/read-warnings.ts'
import { type DeployReads, deployReads, masterDataId } from '#fixtures/deploy-reads.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import type { ShortType } from '#fixtures/short-form/types.ts'
import { filterEntriesByRowScope } from './filter-entries.ts'
import { type FilterChainLink, RowScopeFilterState } from './row-scope-filter.ts'

const CLANS = { red: {}, blue: {} }

/** Ranks below the guilds of clans, as the rows of a package give them. */
const guildGame = (rank: ShortType, rows: object, more: Partial<ShortMasterData> = {}, clan: ShortType = {}) =>
  deployReads({
    core: {
      types: { Clan: clan, Rank: rank },
      rows: { Clan: CLANS, Rank: {}, ...rows },
      masterData: {
        Root: { model: 'guild/Namespace' },
        Guilds: { model: 'guild/GuildModel', parent: 'Root', mount: 'Clan' },
        Ranks: { model: 'guild/RoleModel', parent: 'Guilds', mount: 'Rank', ...more },
      },
    },
  })

const linkOf = (reads: DeployReads, resource: string, rowId: string): FilterChainLink => {
  const { mount, rows } = reads.resource(resource)
  const row = rows.find(({ instance }) => instance.id === rowId)
  if (row === undefined) throw new Error(`${resource} reads no row ${rowId}`)
  return { resourceId: masterDataId(resource), mount, instanceId: row.instance.id, sourceRow: row }
}

/** What stands below each row of the outer resource; warnings are told once for all of them. */
function placed(reads: DeployReads, inner: string, outer: string, entries = reads.entriesOf(inner)) {
  const warningLog: RowScopeWarning[] = []
  const rowScopeFilterState = new RowScopeFilterState()
  const { resource, mount } = reads.resource(inner)
  const below = reads.resource(outer).rows.map(({ instance }) => [
    instance.id,
    filterEntriesByRowScope({
      entries,
      resource,
      filterChain: [linkOf(reads, outer, instance.id)],
      effectiveMountPaths: new Map([[resource.id, mount]]),
      validationScope: reads.scope,
      instanceResolver: reads.instanceResolver,
      warningLog,
      elementName: 'Element',
      rowScopeFilterState,
    }).map(({ rowId }) => rowId),
  ])
  return { rows: Object.fromEntries(below), warnings: warningLog }
}

const RANKS = { Rank: { r1: { clan: 'red' }, r2: { clan: 'red' }, r3: { clan: 'blue' } } }
const BY_PARENT = { red: ['r1', 'r2'], blue: ['r3'] }
const EVERYWHERE = { red: ['r1', 'r2', 'r3'], blue: ['r1', 'r2', 'r3'] }
const CLAN_OF_RANK = { kind: 'matched', ancestorResourceId: 'md_Guilds', direction: 'childRefToAncestor' }

test.each<[string, DeployReads, object]>([
  ['the only reference', guildGame({ properties: { clan: 'ref Clan' } }, RANKS), BY_PARENT],
  [
    'the chosen one of two references',
    guildGame({ properties: { former: 'ref Clan', clan: 'ref Clan' } }, RANKS, {
      rowSelection: { ...CLAN_OF_RANK, propertyId: 'prop_clan' },
    }),
    BY_PARENT,
  ],
  [
    'the choice of all rows',
    guildGame({ properties: { clan: 'ref Clan' } }, RANKS, { rowSelection: { kind: 'allRows' } }),
    EVERYWHERE,
  ],
  ['nothing that connects them', guildGame({ properties: { clan: 'string' } }, RANKS), EVERYWHERE],
  [
    'the reference of the parent, empty in one',
    guildGame(
      {},
      { Rank: { r1: {}, r2: {} }, Clan: { red: { top: 'r2' }, blue: {} } },
      {},
      {
        properties: { top: 'ref Rank' },
      },
    ),
    { red: ['r2'], blue: [] },
  ],
])('rows stand below their parent by %s', (_, reads, expected) => {
  expect(placed(reads, 'Ranks', 'Guilds')).toEqual({ rows: expected, warnings: [] })
})

test('between two references nobody is guessed: every row stands everywhere, with one warning', () => {
  const reads = guildGame({ properties: { clan: 'ref Clan', former: 'ref Clan' } }, RANKS)
  const { rows, warnings } = placed(reads, 'Ranks', 'Guilds')
  expect(rows).toEqual(EVERYWHERE)
  expect(warnings).toMatchObject([
    {
      kind: 'ambiguousAncestorRef',
      direction: 'childRefToAncestor',
      refCount: 2,
      scopeResolution: 'unresolved',
      refDeclaringPackageIds: ['core', 'core'],
    },
  ])
})

test.each([
  ['a number', 5, 'refValueNotString'],
  ['no row', 'green', 'targetRowMissing'],
])('a reference to %s is told once, however many parent rows there are, and its row left out', (_, clan, issue) => {
  const rows = { Rank: { r1: { clan }, r2: { clan: 'red' } } }
  for (const rowSelection of [undefined, { ...CLAN_OF_RANK, propertyId: 'prop_clan' }]) {
    const reads = guildGame({ properties: { clan: 'ref Clan' } }, rows, rowSelection && { rowSelection })
    const { rows: below, warnings } = placed(reads, 'Ranks', 'Guilds')
    expect(below).toEqual({ red: ['r2'], blue: [] })
    expect(warnings).toMatchObject([{ kind: 'rowScopeUnresolved', instanceId: 'r1', issue: { kind: issue } }])
  }
})

test('of very many parent rows that share an id only some are named', () => {
  const clans = Object.fromEntries(Array.from({ length: 30 }, (_, number) => [`c${number}`, { code: 'x' }]))
  const rows = { Clan: clans, Rank: { r1: { clan: 'x' } } }
  const clan = { key: ['code'], properties: { code: 'string' } }
  const { warnings } = placed(guildGame({ properties: { clan: 'ref Clan' } }, rows, {}, clan), 'Ranks', 'Guilds')
  expect(warnings).toMatchObject([
    {
      kind: 'rowScopeUnresolved',
      issue: { kind: 'rowUnavailable', candidateRows: { length: 20 }, candidateCount: 30 },
    },
  ])
})

test('two references of a type to itself leave nothing open where both resources read the same rows', () => {
  const reads = deployReads({
    core: {
      types: { Clan: { properties: { ally: 'ref Clan', rival: 'ref Clan' } } },
      rows: { Clan: CLANS },
      masterData: {
        Guilds: { model: 'guild/GuildModel', mount: 'Clan' },
        Ranks: { model: 'guild/RoleModel', parent: 'Guilds', mount: 'Clan' },
      },
    },
  })
  expect(placed(reads, 'Ranks', 'Guilds')).toEqual({ rows: { red: ['red'], blue: ['blue'] }, warnings: [] })
})

const KEY = { type: 'string', bindingHint: 'masterData' }

test('elements stand below the row that holds them, and below the element that holds their list', () => {
  const reads = deployReads({
    core: {
      types: {
        Table: {
          properties: {
            prizes: {
              key: ['code'],
              elements: { code: KEY, items: { key: ['code'], elements: { code: KEY } } },
            },
          },
        },
      },
      rows: {
        Table: {
          daily: {
            prizes: [
              { code: 'a', items: [{ code: 'x' }] },
              { code: 'b', items: [{ code: 'x' }, { code: 'y' }] },
            ],
          },
          weekly: { prizes: [{ code: 'a', items: [] }] },
        },
      },
      masterData: {
        Tables: { model: 'guild/GuildModel', mount: 'Table' },
        Prizes: { model: 'guild/RoleModel', parent: 'Tables', mount: 'Table/prizes' },
        Items: { model: 'guild/RoleModel', parent: 'Prizes', mount: 'Table/prizes/items' },
      },
    },
  })
  expect(placed(reads, 'Prizes', 'Tables')).toEqual({
    rows: { daily: ['daily.a', 'daily.b'], weekly: ['weekly.a'] },
    warnings: [],
  })
  expect(placed(reads, 'Items', 'Prizes')).toEqual({
    rows: { 'daily.a': ['daily.a.x'], 'daily.b': ['daily.b.x', 'daily.b.y'], 'weekly.a': [] },
    warnings: [],
  })
})

test('entries that were made for a parent row stand below no other one', () => {
  const reads = guildGame({}, { Rank: { r1: {}, r2: {} } })
  const [r1, r2] = reads.entriesOf('Ranks')
  const madeFor = (entry: ExpandedEntry | undefined, parentId?: string): ExpandedEntry[] => {
    if (entry === undefined) return []
    const parent = parentId === undefined ? undefined : linkOf(reads, 'Guilds', parentId)
    return [{ ...entry, parentInstanceIds: new Map(parent && [[parent.resourceId, parent.instanceId]]) }]
  }
  const pinned = [...madeFor(r1, 'red'), ...madeFor(r2, 'blue'), ...madeFor(r2, 'red')]
  expect(placed(reads, 'Ranks', 'Guilds', pinned)).toEqual({ rows: { red: ['r1', 'r2'], blue: ['r2'] }, warnings: [] })
  const mixed = placed(reads, 'Ranks', 'Guilds', [...madeFor(r1, 'red'), ...madeFor(r2)])
  expect(mixed.warnings).toEqual([{ kind: 'parentInstanceIdsMixed', elementName: 'Element', resourceId: 'md_Ranks' }])
})

test('the marker of a row without a place is told once and written nowhere', () => {
  const rows = { Rank: { lost: { clan: 'green' }, r2: { clan: 'red' } } }
  const rowSelection = { ...CLAN_OF_RANK, propertyId: 'prop_clan' }
  const reads = guildGame({ properties: { clan: 'ref Clan' } }, rows, { rowSelection })
  const red = linkOf(reads, 'Guilds', 'red')
  const entries = reads
    .entriesOf('Ranks')
    .map(
      (entry): ExpandedEntry =>
        entry.rowId === 'lost'
          ? { ...entry, parentInstanceIds: new Map(), unplacedChildScope: true }
          : { ...entry, parentInstanceIds: new Map([[red.resourceId, red.instanceId]]) },
    )
  const { rows: below, warnings } = placed(reads, 'Ranks', 'Guilds', entries)
  expect(below).toEqual({ red: ['r2'], blue: [] })
  expect(warnings).toMatchObject([
    { kind: 'rowScopeUnresolved', instanceId: 'lost', issue: { kind: 'targetRowMissing' } },
  ])
})
