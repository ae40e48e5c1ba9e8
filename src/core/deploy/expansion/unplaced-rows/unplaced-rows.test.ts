/*
 * Checks which reason, keys and warnings an unplaced row gets, and when such rows are summed up
 * for their parent. `ranks` sets up a guild resource with a rank resource below it, and `built`
 * imitates a build that wrote only the named rows. The tests then pass that build to
 * `collectUnplacedRows` and, for the summary, on to `collectRowsWithoutParentRowWarnings`.
 */
import { expect, test } from 'vitest'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { type DeployReads, deployReads, expandResource, masterDataId } from '#fixtures/deploy-reads.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import type { RowWarning } from './row-warnings.ts'
import { collectRowsWithoutParentRowWarnings } from './rows-without-parent.ts'
import { type BuiltRows, collectUnplacedRows } from './unplaced-rows.ts'

const GUILDS = masterDataId('Guilds')
const RANKS = masterDataId('Ranks')

const ranks = (rows: object) =>
  deployReads({
    core: {
      types: { Clan: { properties: {} }, Rank: { properties: { clan: 'ref Clan' } } },
      rows: rows as ShortPackage['rows'],
      masterData: {
        Guilds: { model: 'guild/GuildModel', mount: 'Clan', bindings: { name: 'Clan.id' } },
        Ranks: { model: 'guild/RoleModel', parent: 'Guilds', mount: 'Rank', bindings: { name: 'Rank.id' } },
      },
    },
  })

/** A build that has written the named rows of the guilds and ranks. */
function built(
  reads: DeployReads,
  written: Record<string, readonly string[]>,
  more: object = {},
): BuiltRows<RowWarning> {
  const { scope } = reads
  const names = ['Guilds', 'Ranks']
  const resources = scope.pkg.masterDataResources.toArray()
  const expanded = names.map((name) => expandResource(reads, name))
  const rows = expanded.flatMap(({ resourceId, sourceRows }) =>
    sourceRows
      .filter(({ rowId }) => written[resourceId]?.includes(rowId))
      .map(({ rowId: instanceId, sourceRow }) => {
        // The same `sourceRow` object is passed on, because written rows are first looked up by
        // object identity and only then by key.
        const origin = { kind: 'mounted' as const, instanceId, ...(sourceRow ? { sourceRow } : {}) }
        return { scope: { resourceId, origin } as CapturedResourceScope }
      }),
  )
  // `more` is spread last, so a test can replace the empty omissions, skipped elements or
  // warnings.
  return {
    rows,
    omissions: [],
    skippedElements: [],
    resources,
    expandedBindings: new Map(expanded.map((expansion) => [expansion.resourceId, expansion])),
    scope,
    warnings: [],
    ...more,
  }
}

const reasonsOf = (build: BuiltRows<RowWarning>) =>
  collectUnplacedRows(build).map(({ instanceId, reason }) => `${instanceId}: ${reason.kind}`)

test('a row that is not written tells whether it or its parents are the reason', () => {
  const reads = ranks({ Clan: { red: {} }, Rank: { a: {}, b: {} } })
  // Guild `red` is written, so the parent is there and only `b` itself was not selected.
  expect(reasonsOf(built(reads, { [GUILDS]: ['red'], [RANKS]: ['a'] }))).toEqual(['b: notSelected'])
  // With nothing written, `red` has no parent resource to blame and stays `notSelected`, while
  // both ranks fall under `noParent`.
  expect(reasonsOf(built(reads, {}))).toEqual(['red: notSelected', 'a: noParent', 'b: noParent'])
  const skippedElements = [
    { parentResourceId: GUILDS, jsonKey: 'roles', model: reads.resource('Ranks').resource.location },
  ]
  // The guild is written, so the ranks would be `notSelected`; a skipped element takes precedence
  // over that.
  expect(reasonsOf(built(reads, { [GUILDS]: ['red'] }, { skippedElements }))).toEqual([
    'a: elementSkipped',
    'b: elementSkipped',
  ])
})

test('rows are told together when their parent has none at all', () => {
  const warningsOf = (rows: object) => {
    const reads = ranks(rows)
    const build = built(reads, {})
    return collectRowsWithoutParentRowWarnings(collectUnplacedRows(build), {
      ...build,
      instanceResolver: reads.instanceResolver,
    })
  }
  // There are no `Clan` rows, so the guilds have no source rows and the three ranks merge into one
  // warning.
  const rows = { Rank: { a: {}, b: {}, c: {} } }
  expect(warningsOf(rows)).toMatchObject([
    { kind: 'childRowsWithoutParentRow', resourceId: RANKS, parentResourceId: GUILDS, rowCount: 3 },
  ])
  // The ranks are still without a parent row, but the guilds now have the source row `red`, which
  // rules the summary out.
  expect(warningsOf({ ...rows, Clan: { red: {} } })).toEqual([])
})

test('an unplaced row has its keys, and the reason that the build has given', () => {
  const reads = ranks({ Clan: { red: {}, blue: {} } })
  const [red] = expandResource(reads, 'Guilds').sourceRows
  const omission = {
    resourceId: GUILDS,
    instanceId: red?.rowId,
    sourceRow: red?.sourceRow,
    reason: { kind: 'noAction' },
  }
  // Having no `instanceId`, this warning belongs to the resource as a whole. It reaches `red` only
  // through its `noAction` omission.
  const conflict = { kind: 'transformReplaceConflict', resourceId: GUILDS }
  const build = built(reads, { [GUILDS]: ['blue'] }, { omissions: [omission], warnings: [conflict] })
  // `blue` is written and therefore absent. For `red`, the conflict turns `noAction` into
  // `actionRefused`, and the same warning appears in the reason and on the row.
  expect(collectUnplacedRows(build)).toMatchObject([
    {
      instanceId: 'red',
      resourceRef: 'absolute:core:masterData:md_Guilds',
      keys: new Map([['guildModelName', 'red']]),
      reason: { kind: 'actionRefused', warnings: [conflict] },
      warnings: [conflict],
    },
  ])
})
