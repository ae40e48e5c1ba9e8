/*
 * Reads single rows through binding sources and compares both the value and the warnings that come
 * back. Each test describes a small project, builds its deploy reads, turns a short source into a
 * `BindingSource` and hands the first row of a resource to `resolveBindingSource`. The table runs
 * on one game of ranks below guilds; the tests after it build projects of their own for placed
 * parents, ids that another package changes, and elements in lists. Nothing is shared between
 * cases but constants that describe rows and sources.
 */
import { expect, test } from 'vitest'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { Result } from '#core/values/result.ts'
import { type DeployReads, deployReads, masterDataId } from '#fixtures/deploy-reads.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { resolveBindingSource } from './binding-source-read.ts'
import type { ParentInstanceOverrides } from './source-read-context.ts'

/**
 * Ids of types carry the prefix `dt_`, so `local('Clan')` names the type `dt_Clan`.
 */
const local = (type: string) => ({ kind: 'local', typeId: `dt_${type}` })

/**
 * A source in short form. With `mount` it reads a property of the row that it stands on; without
 * it, the property of a row behind the references in `through`.
 */
type ShortSource = {
  readonly mount?: object
  /** Properties of references, each with the type that it names. */
  readonly through?: readonly (readonly [property: string, type: string])[]
  /**
   * The plain name, without the prefix `prop_`; `id` stands for the id of the row.
   */
  readonly property: string
  readonly scopes?: readonly object[]
}

/**
 * A source with `mount` ignores `through`, since only one kind of terminal can be built. `scopes`
 * are the parents to climb first, nearest first.
 */
const sourceOf = ({ mount, through = [], property, scopes = [] }: ShortSource): BindingSource => {
  // `title` becomes `prop_title`, while `id` is no declared property and must stay as it is.
  const propertyId = property === 'id' ? property : `prop_${property}`
  // One step for each pair: `['clan', 'Clan']` becomes a reference property `prop_clan` that leads
  // to the type `dt_Clan`.
  const refChain = through.map(([name, type]) => ({ refPropertyId: `prop_${name}`, targetMountPath: local(type) }))
  const terminal = mount ? { kind: 'direct', mountPath: mount, propertyId } : { kind: 'idRef', refChain, propertyId }
  return Result.unwrap(BindingSource.restore({ scopes, terminal }))
}

/**
 * A scope that climbs to a master data resource of the same package; `parent('Guilds')` names
 * `md_Guilds`.
 */
const parent = (name: string) => ({ kind: 'parent', parentResourceId: `md_${name}` })

/** What the first row of a resource reads. */
function readFirst(reads: DeployReads, name: string, source: ShortSource, overrides?: ParentInstanceOverrides) {
  const { resource, rows } = reads.resource(name)
  const [row] = rows
  // Without a row there is nothing to read, so a mistake in the fixture stops the test here and is
  // not taken for an empty value.
  if (row === undefined) throw new Error(`${name} has no row`)
  // The context has no `instanceView`, so `isProvenRead` declines and these reads take the full
  // way through the checks. The set of visited parents starts empty because no parent has been
  // climbed yet.
  const { value, warnings } = resolveBindingSource(sourceOf(source), {
    instance: row.instance,
    instanceOrigin: row.origin,
    cells: row,
    sourceResource: resource,
    scope: reads.scope,
    parameterName: 'metadata',
    visitedParentResourceIds: new Set(),
    parentInstanceOverrides: overrides,
    instanceResolver: reads.instanceResolver,
  })
  // Other fields of a result, such as `placementDependentParentIds`, are dropped, so that
  // `toEqual` can be used with just these two.
  return { value, warnings }
}

/**
 * Spread into the definition of a property to make a value required. An empty `power` is read as
 * nothing without a word, while an empty `needed` also gives a warning.
 */
const ALWAYS = { requirement: { kind: 'always' } }

/** Ranks below the guilds of clans; the first rank is the one that reads. */
const game = (rank: object, clans: object = { red: { title: 'Red' } }, properties: object = {}) =>
  deployReads({
    core: {
      types: {
        Clan: { properties: { title: 'string', code: 'string' }, key: ['code'] },
        Rank: {
          properties: {
            power: 'int32',
            powers: 'int32[]',
            clan: 'ref Clan',
            needed: { type: 'string', ...ALWAYS },
            ...properties,
          },
        },
      },
      rows: { Clan: clans, Rank: { first: rank } } as ShortPackage['rows'],
      masterData: {
        Guilds: { model: 'guild/GuildModel', mount: 'Clan' },
        Plain: { model: 'guild/GuildModel' },
        Ranks: { model: 'guild/RoleModel', parent: 'Guilds', mount: 'Rank' },
      },
    },
  })

/**
 * Two rows, so that no guild can be the parent merely for being the only one. Each code equals the
 * name of its row, so the key of `Clan` leaves the ids as they are written here.
 */
const CLANS = { red: { code: 'red', title: 'Red' }, blue: { code: 'blue', title: 'Blue' } }
/**
 * Climbs from a rank to its guild. The mount is the type of the parent's rows, not that of the
 * rank which reads.
 */
const TITLE_OF_GUILD = { scopes: [parent('Guilds')], mount: local('Clan'), property: 'title' }
/**
 * `Rank` has no `note` by itself; a case that uses this must add the property through the third
 * argument of `game`.
 */
const NOTE = { mount: local('Rank'), property: 'note' }
/**
 * Reaches a clan by the rank's own reference and climbs no parent. `as const` keeps the pair a
 * tuple, as `ShortSource` asks.
 */
const TITLE_OF_CLAN = { through: [['clan', 'Clan']], property: 'title' } as const

// Each entry holds the end of the test's name, the reads, the source, the expected value and the
// expected warnings. A value that does not fit its type is still read as it stands, with a
// warning; a required value that is empty is read as `undefined`, with a warning.
test.each<[string, DeployReads, ShortSource, unknown, object[]]>([
  ['its id', game({}), { mount: local('Rank'), property: 'id' }, 'first', []],
  ['nothing for an empty property', game({}), { mount: local('Rank'), property: 'power' }, undefined, []],
  [
    'nothing, with a warning, for one that it needs',
    game({}),
    { mount: local('Rank'), property: 'needed' },
    undefined,
    [{ kind: 'propertyNotFound', reason: 'valueMissing', propertyName: 'needed', instanceId: 'first' }],
  ],
  [
    'a list with one wrong element as it is',
    game({ powers: [1, 'two'] }),
    { mount: local('Rank'), property: 'powers' },
    [1, 'two'],
    [{ kind: 'propertyValueTypeMismatch', elementIndex: 1 }],
  ],
  [
    'an object in place of a list as it is',
    game({ powers: { first: 1 } }),
    { mount: local('Rank'), property: 'powers' },
    { first: 1 },
    [{ kind: 'propertyValueTypeMismatch', issue: { kind: 'notArray' } }],
  ],
  [
    'a word that is none of the choices as it is',
    game({ size: 'hgue' }, CLANS, { size: 'enum small huge' }),
    { mount: local('Rank'), property: 'size' },
    'hgue',
    [{ kind: 'propertyValueTypeMismatch', issue: { kind: 'notEnumValue' } }],
  ],
  ['a blank text that it may do without', game({ note: ' ' }, CLANS, { note: 'string' }), NOTE, ' ', []],
  [
    'nothing for a blank text that it needs',
    game({ note: ' ' }, CLANS, { note: { type: 'string', ...ALWAYS } }),
    NOTE,
    undefined,
    [{ kind: 'propertyNotFound', reason: 'valueMissing', propertyName: 'note' }],
  ],
  [
    'nothing for an empty list that it needs',
    game({ note: [] }, CLANS, { note: { type: 'int32[]', ...ALWAYS } }),
    NOTE,
    undefined,
    [{ kind: 'propertyNotFound', reason: 'valueMissing', propertyName: 'note' }],
  ],
  [
    'nothing for an empty reference that it needs',
    game({ leader: '' }, CLANS, { leader: { type: 'ref Clan', ...ALWAYS } }),
    { mount: local('Rank'), property: 'leader' },
    undefined,
    [{ kind: 'propertyNotFound', reason: 'valueMissing', propertyName: 'leader' }],
  ],
  [
    'a number in place of a reference as it is',
    game({ clan: 7 }, CLANS),
    { mount: local('Rank'), property: 'clan' },
    7,
    [{ kind: 'propertyValueTypeMismatch', propertyName: 'clan' }],
  ],
  [
    'a reference to a row that is not sent',
    game({ clan: 'green' }, CLANS),
    { mount: local('Rank'), property: 'clan' },
    'green',
    [{ kind: 'refValueTargetNotSent', refId: 'green', reason: { kind: 'missing' } }],
  ],
  [
    'nothing through a property that is gone',
    game({}),
    { mount: local('Rank'), property: 'gone' },
    undefined,
    [{ kind: 'sourcePathInvalid', issue: { kind: 'propertyMissing' } }],
  ],
  [
    'nothing of another type',
    game({}),
    { mount: local('Clan'), property: 'title' },
    undefined,
    [{ kind: 'propertyNotFound', reason: 'mountTypeMismatch' }],
  ],
  ['the property of the row that it refers to', game({ clan: 'blue' }, CLANS), TITLE_OF_CLAN, 'Blue', []],
  ['nothing through an empty reference', game({}, CLANS), TITLE_OF_CLAN, undefined, []],
  [
    'nothing through a reference to no row',
    game({ clan: 'green' }, CLANS),
    TITLE_OF_CLAN,
    undefined,
    [{ kind: 'refTargetNotFound', reason: 'noInstance', refId: 'green', refChain: [{ propertyName: 'clan' }] }],
  ],
  ['the parent that it refers to', game({ clan: 'blue' }, CLANS), TITLE_OF_GUILD, 'Blue', []],
  [
    'no parent through a number',
    game({ clan: 5 }, CLANS),
    TITLE_OF_GUILD,
    undefined,
    [{ kind: 'ambiguousParentInstance', reason: 'refValueMissing', candidateCount: 2 }],
  ],
  [
    'no parent between two references, though one is empty',
    game({ clan: 'red' }, CLANS, { former: 'ref Clan' }),
    TITLE_OF_GUILD,
    undefined,
    [{ kind: 'ambiguousParentInstance', reason: 'multipleRefProperties', refPropertyCount: 2 }],
  ],
  [
    'no parent that is gone',
    game({}),
    { ...TITLE_OF_GUILD, scopes: [parent('Gone')] },
    undefined,
    [{ kind: 'parentResourceNotFound', reason: 'missing' }],
  ],
  [
    'no parent without rows of its own',
    game({}),
    { ...TITLE_OF_GUILD, scopes: [parent('Plain')] },
    undefined,
    [{ kind: 'parentResourceNotFound', reason: 'mountTypeUnresolved' }],
  ],
  [
    'nothing through a resource of another package',
    game({}),
    {
      ...TITLE_OF_GUILD,
      scopes: [
        parent('Guilds'),
        { kind: 'dependencyResource', sourcePackageId: 'base', resourceKind: 'masterData', resourceId: 'md_X' },
      ],
    },
    undefined,
    [{ kind: 'sourceThroughDependencyResource' }],
  ],
])('a row reads %s', (_, reads, source, value, warnings) => {
  // The reading row is the rank `first`, whichever rows the case gives to the clans.
  const read = readFirst(reads, 'Ranks', source)
  expect(read.value).toEqual(value)
  // Warnings are compared only in the fields that a case names, but their number must agree: an
  // empty list means that no warning may come.
  expect(read.warnings).toMatchObject(warnings)
})

// `Rank` has no properties here, so nothing in the row can name its guild. Only the number of
// guild rows or a row chosen by the caller can decide.
test('of a type without a reference, a row reads its only parent or the one below which it was placed', () => {
  const unrelated = (clans: object) =>
    deployReads({
      core: {
        types: { Clan: { properties: { title: 'string' } }, Rank: {} },
        rows: { Clan: clans, Rank: { first: {} } } as ShortPackage['rows'],
        masterData: {
          Guilds: { model: 'guild/GuildModel', mount: 'Clan' },
          Ranks: { model: 'guild/RoleModel', parent: 'Guilds', mount: 'Rank' },
        },
      },
    })
  // A single guild needs no reference, so it is taken as the parent.
  expect(readFirst(unrelated({ red: { title: 'Red' } }), 'Ranks', TITLE_OF_GUILD)).toEqual({
    value: 'Red',
    warnings: [],
  })
  // With two guilds the same read must refuse and not take the first one.
  const two = unrelated(CLANS)
  expect(readFirst(two, 'Ranks', TITLE_OF_GUILD).warnings).toMatchObject([
    { kind: 'ambiguousParentInstance', reason: 'noRefProperty', candidateCount: 2 },
  ])
  const guilds = two.resource('Guilds').rows
  // Overrides are keyed by the id of the parent resource and hold one of its rows, here the guild
  // `blue`.
  const blue = new Map(
    guilds.filter(({ instance }) => instance.id === 'blue').map((row) => [masterDataId('Guilds'), row]),
  )
  // The chosen row is used before references or the number of candidates are looked at, so two
  // guilds are no obstacle.
  expect(readFirst(two, 'Ranks', TITLE_OF_GUILD, blue).value).toBe('Blue')
  // Puts a rank where a guild is expected. It is not found among the rows of `Guilds`, and the
  // read reports that and does not fall back to another way of finding the parent.
  const stranger = new Map(two.resource('Ranks').rows.map((row) => [masterDataId('Guilds'), row]))
  expect(readFirst(two, 'Ranks', TITLE_OF_GUILD, stranger).warnings).toMatchObject([{ reason: 'overrideTypeMismatch' }])
})

// The key of `Clan` is its code. When `event` changes the code of `red` to `crimson`, the row is
// sent as `crimson`, though the cells of the rank still store `red`.
test('a reference is read as the id under which its row is sent, also when another package has changed that', () => {
  const reads = deployReads({
    core: {
      types: {
        Clan: { key: ['code'], properties: { code: 'string' } },
        Rank: { properties: { clan: 'ref Clan', clans: 'ref Clan[]' } },
      },
      rows: { Clan: { red: { code: 'red' } }, Rank: { first: { clan: 'red', clans: ['red', 'gone'] } } },
      masterData: { Ranks: { model: 'guild/RoleModel', mount: 'Rank' } },
    },
    event: { on: ['core'], changes: { 'core.Clan': { red: { code: 'crimson' } } } },
  })
  expect(readFirst(reads, 'Ranks', { mount: local('Rank'), property: 'clan' }).value).toBe('crimson')
  // In a list each element is translated by itself; `gone` names no row and stays as it is stored.
  expect(readFirst(reads, 'Ranks', { mount: local('Rank'), property: 'clans' }).value).toEqual(['crimson', 'gone'])
})

// `event` gives `Item` the key `code`, which swaps the ids: the row stored as `sword` is sent as
// `axe`, and the one stored as `axe` as `sword`. An id must therefore be translated exactly once,
// from what the cell stores.
test('it names the row that its author sees, also when another package gives the ids of two rows to each other', () => {
  const reads = deployReads({
    base: {
      types: { Item: { properties: { code: 'string' } } },
      rows: { Item: { sword: { code: 'axe' }, axe: { code: 'sword' } } },
    },
    core: {
      on: ['base'],
      types: { Rank: { properties: { item: 'ref Item' } } },
      rows: { Rank: { first: { item: 'axe' } } },
      masterData: { Ranks: { model: 'guild/RoleModel', mount: 'Rank' } },
    },
    event: { on: ['base'], overlays: { Item: { of: 'base.Item', key: ['code'] } } },
  })
  // The cell stores `axe`, and that row has the code `sword`. Reading `axe` here would point at
  // the other row.
  expect(readFirst(reads, 'Ranks', { mount: local('Rank'), property: 'item' }).value).toBe('sword')
})

// Three levels: tables hold prizes, and prizes hold items. The only item is `x`, in the prize `a`
// of the table `daily`.
test('an element reads the row that holds it, and the element in whose list it stands', () => {
  const KEY = { type: 'string', bindingHint: 'masterData' }
  const reads = deployReads({
    core: {
      types: {
        Table: {
          properties: {
            title: 'string',
            prizes: { key: ['code'], elements: { code: KEY, items: { key: ['code'], elements: { code: KEY } } } },
          },
        },
      },
      rows: {
        Table: {
          daily: {
            title: 'Daily',
            prizes: [
              { code: 'a', items: [{ code: 'x' }] },
              { code: 'b', items: [] },
            ],
          },
          weekly: { title: 'Weekly', prizes: [{ code: 'a', items: [] }] },
        },
      },
      masterData: {
        Tables: { model: 'guild/GuildModel', mount: 'Table' },
        Prizes: { model: 'guild/RoleModel', parent: 'Tables', mount: 'Table/prizes' },
        Items: { model: 'guild/RoleModel', parent: 'Prizes', mount: 'Table/prizes/items' },
      },
    },
  })
  // The prizes are elements of a list, so their mount is the host type with the path of properties
  // down to the list.
  const ofPrize = { kind: 'inlineElement', host: local('Table'), propertyPath: ['prop_prizes'] }
  // Three prizes could be the parent, and the one below `weekly` has the code `a` too. This check
  // rules out prize `b`; the title below tells the two tables apart.
  expect(readFirst(reads, 'Items', { scopes: [parent('Prizes')], mount: ofPrize, property: 'code' })).toEqual({
    value: 'a',
    warnings: [],
  })
  // The parents are climbed in order, from the item to its prize and from there to the table.
  // `Weekly` would show that a prize of the wrong table was taken on the way.
  const ofTable = { scopes: [parent('Prizes'), parent('Tables')], mount: local('Table'), property: 'title' }
  expect(readFirst(reads, 'Items', ofTable)).toEqual({ value: 'Daily', warnings: [] })
})
