import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { forecastOf } from '#core/project-report/forecast.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures, withOwnColumn } from '#fixtures/shipped-features.ts'
import { type PublicationRecord, publicationOf } from './publication.ts'
import { withoutEmptyTables } from './publish-refusals.ts'
import { judgeGame } from './simple-game.ts'
import { type SimpleFact, type SimpleGame, simpleSteps } from './simple-steps.ts'

type Known = {
  readonly load?: readonly Diagnostic[]
  readonly leftEmpty?: readonly string[]
  readonly records?: ReadonlyMap<PackageId, PublicationRecord>
  readonly unity?: SimpleGame['unity']
}

const judged = (project: Project, load: readonly Diagnostic[] = []) =>
  judgeGame({ project, catalog, load, reportOf: (pkg) => packageReport({ pkg, project, catalog }) })

const ASKED = { catalog, load: [], operation: 'deploy' } as const

const AT = '2026-12-30T18:05:00.000Z'

/** As if all of it had just been published. */
const publishedAs = (project: Project): ReadonlyMap<PackageId, PublicationRecord> =>
  new Map(Array.from(judged(project).revisions, ([id, revision]) => [id, { revision, at: AT }]))

const stepsOf = (project: Project, { load, leftEmpty = [], records = new Map(), unity }: Known = {}) => {
  const { revisions, outcome, preflight, obstacles, ...game } = judged(project, load)
  const publication = publicationOf(revisions, records)
  return simpleSteps({
    ...game,
    leftEmpty: new Set(leftEmpty),
    deployment: { outcome, preflight, obstacles, publication },
    unity: unity ?? { kind: 'noUnityProject' },
  }).map(({ state, fact }) => `${state}: ${fact === undefined ? '' : wordsOf(fact)}`)
}

function wordsOf(fact: SimpleFact): string {
  const details = Object.entries(fact).flatMap(([name, value]) =>
    name === 'kind' ? [] : [name === 'table' ? value.entry.name : String(value)],
  )
  return [fact.kind, ...details].join(' ')
}

const name = { en: 'Bow', ja: 'Bow', ko: 'Bow' }
const withItem = (row: object): ShortPackage['rows'] => ({
  ...FIRST_ROWS,
  'items.Item': { ...FIRST_ROWS['items.Item'], bow: { name, stack: 1, severalStacks: true, position: 3, ...row } },
})

test('empty tables are named one after the other, unless they are meant to be empty', async () => {
  const waitsFor = async (rows: ShortPackage['rows'], known?: Known) => {
    const [, masterData] = stepsOf(await gameWithFeatures({ rows }), known)
    return masterData
  }
  const { 'shop.Offer': _, ...withoutOffers } = FIRST_ROWS
  expect(await waitsFor({})).toBe('next: emptyTable Bag')
  expect(await waitsFor({ 'items.Bag': FIRST_ROWS['items.Bag'] })).toBe('next: emptyTable Item')
  expect(await waitsFor(withoutOffers)).toBe('next: emptyTable Offer')
  const [offer] = Array.from(judged(await gameWithFeatures()).groups.at(-1)?.tables ?? [], ({ key }) => key)
  expect(await waitsFor(withoutOffers, { leftEmpty: [offer ?? ''] })).toBe('done: filledTables 3 3')
})

test('starting items can be left empty, and the game is published without them', async () => {
  const project = await gameWithFeatures({ rows: FIRST_ROWS }, { features: ['items', 'shop', 'start'] })
  expect(stepsOf(project)[1]).toBe('next: emptyTable StartingItem')
  expect(stepsOf(project, { leftEmpty: ['start/dt_StartingItem'] }).slice(1, 5)).toEqual([
    'done: filledTables 4 4',
    'done: noMistakes',
    'done: noRefusals',
    'next: neverPublished',
  ])
})

test('an empty project begins with features', () => {
  expect(stepsOf(buildProject({ game: {} }))).toEqual([
    'next: noFeature',
    'later: ',
    'later: ',
    'later: ',
    'later: ',
    'later: ',
  ])
})

test('mistakes stand where the rows are, and all that follows waits for them', async () => {
  expect(stepsOf(await gameWithFeatures({ rows: withItem({}) }))).toEqual([
    'done: features items,shop',
    'done: filledTables 3 5',
    'next: mistakes Item 1',
    'later: waits validation',
    'later: neverPublished',
    'others: noUnityProject',
  ])
})

test('published means that the game has what the project would send', async () => {
  const game = await gameWithFeatures({ rows: withItem({ bag: 'main' }) })
  const records = publishedAs(game)
  const after = (project: Project, unity: SimpleGame['unity'] = { kind: 'neverUpdated' }) =>
    stepsOf(project, { records, unity }).slice(4)
  expect(after(game)).toEqual([`done: published ${AT}`, 'next: neverUpdated'])
  expect(after(game, { kind: 'cannotSignIn' })).toEqual([`done: published ${AT}`, 'next: cannotSignIn'])
  expect(after(game, { kind: 'updated', at: AT })).toEqual([`done: published ${AT}`, `done: updated ${AT}`])
  const renamed = await gameWithFeatures({ rows: withItem({ bag: 'main', name: { ...name, en: 'Longbow' } }) })
  expect(after(renamed)).toEqual([`done: published ${AT}`, 'next: neverUpdated'])
  const offers = { 'shop.Offer': { buy: { ...FIRST_ROWS['shop.Offer'].buy, priceCount: 60 } } }
  const dearer = await gameWithFeatures({ rows: { ...withItem({ bag: 'main' }), ...offers } })
  expect(after(dearer)).toEqual([`next: changedSince ${AT} shop`, 'later: neverUpdated'])
})

test('rows that stand under others wait for them, and no feature is at fault', async () => {
  const items = { gold: { name, stack: 1, severalStacks: true, position: 1 } }
  const project = await gameWithFeatures({ rows: { 'items.Item': items } })
  const { features, emptyTables } = judged(project).obstacles
  expect([features.size, emptyTables.size]).toEqual([0, 1])
  expect(stepsOf(project).slice(1, 5)).toEqual([
    'later: emptyTable Bag',
    'next: mistakes Item 1',
    'later: waits validation',
    'later: neverPublished',
  ])
})

test('a table that the backend needs filled comes next, and cannot be left empty', async () => {
  const options = { features: ['items', 'stages'] } as const
  const bags = { 'items.Bag': FIRST_ROWS['items.Bag'], 'items.Item': FIRST_ROWS['items.Item'] }
  const energy = { 'energy.Energy': { stamina: { name, full: 10, minutes: 5 } } }
  const stage = { name, energy: 'stamina', energyCount: 1, item: 'gold', itemCount: 5 }
  const project = await gameWithFeatures({ rows: { ...bags, ...energy } }, options)
  const leftEmpty = ['stages/dt_Stage']
  expect(stepsOf(project, { leftEmpty }).slice(1, 5)).toEqual([
    'next: emptyTable Stage',
    'done: noMistakes',
    'later: waits masterData',
    'later: neverPublished',
  ])
  const waitsAlone = (game: Project) => withoutEmptyTables(game, forecastOf({ ...ASKED, project: game })) === undefined
  expect(waitsAlone(project)).toBe(true)
  const broken = { 'items.Item': { gold: { ...FIRST_ROWS['items.Item'].gold, bag: 'gone' } } }
  expect(waitsAlone(await gameWithFeatures({ rows: { ...bags, ...broken, ...energy } }, options))).toBe(false)
  const filled = await gameWithFeatures({ rows: { ...bags, ...energy, 'stages.Stage': { first: stage } } }, options)
  expect(stepsOf(filled).slice(1, 5)).toEqual([
    'done: filledTables 4 5',
    'done: noMistakes',
    'done: noRefusals',
    'next: neverPublished',
  ])
  expect(waitsAlone(filled)).toBe(false)
})

test('a half-done column is one mistake of its table, whatever else it stops', async () => {
  const project = withOwnColumn(await gameWithFeatures({ rows: FIRST_ROWS }), { name: 'rarity', type: { kind: 'ref' } })
  const { mistakesInOrder, obstacles } = judged(project)
  expect(mistakesInOrder.map(({ key }) => key)).toEqual(['items/dt_Item'])
  expect(obstacles).toEqual({
    tables: new Set(['items/dt_Item']),
    emptyTables: new Set(),
    features: new Set(),
    needsProgrammer: false,
  })
  expect(stepsOf(project).slice(1, 5)).toEqual([
    'done: filledTables 3 4',
    'next: wrongColumns Item',
    'later: waits validation',
    'later: neverPublished',
  ])
})

test('rows that would share a file in Unity are mistakes of their table, though the backend takes them', async () => {
  const { gold } = FIRST_ROWS['items.Item']
  const rows = { ...FIRST_ROWS, 'items.Item': { ...FIRST_ROWS['items.Item'], Gold: gold } }
  const project = await gameWithFeatures({ rows })
  const [mistake] = judged(project).mistakesInOrder
  expect(mistake?.row?.subject.packageId).toBe('game')
  expect(stepsOf(project).slice(2, 4)).toEqual(['next: mistakes Item 1', 'done: noRefusals'])
})

test('what no table tells is told by who can mend it', async () => {
  const gap: Diagnostic = { code: 'dependency_unavailable', severity: 'warning', message: 'No network' }
  expect(stepsOf(await gameWithFeatures({ rows: FIRST_ROWS }), { load: [gap] }).slice(3, 5)).toEqual([
    'next: needsProgrammer',
    'later: waits dataValidity',
  ])
  const faulty = buildProject({
    game: { on: ['guilds'], rows: { 'guilds.Clan': { a: {} } } },
    guilds: {
      from: 'bundled',
      types: { Clan: { properties: {} } },
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan', bindings: { name: 'Clan.id' } },
      },
    },
  })
  expect(stepsOf(faulty).slice(2, 5)).toEqual([
    'done: noMistakes',
    `next: faultyFeatures ${PackageId.trusted('guilds')}`,
    'later: waits dataValidity',
  ])
})
