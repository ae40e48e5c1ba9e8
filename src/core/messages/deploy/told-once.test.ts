import { expect, test } from 'vitest'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { forecastCounts } from '#core/messages/forecast/forecast-lines.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { forecastOf } from '#core/project-report/forecast.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { refusalsOf } from '#core/project-report/refusals.ts'
import { guildsWithRanks } from '#fixtures/guild-project.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { marketResources } from '#fixtures/shop-resources.ts'
import { deployLineText, faultLines } from './deploy-lines.ts'

/** What pages tell as errors with the way to each, what a deployment tells, and the numbers that both have. */
function toldOf(short: ShortProject) {
  const project = buildProject(short)
  const names = findingNamesOf({ project, t: translateFindings, catalog, reader: 'commands' })
  const errors = Array.from(project).flatMap((pkg) => {
    const { subjects, findingsOf } = packageReport({ project, catalog, pkg })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier === 'error')
  })
  const refusals = Array.from(project, ({ id }) => refusalsOf({ ...requirePackage(project, id), catalog }))
  return {
    pages: errors.map((error) => placedLine(error, names, 'package')),
    ways: errors.map((error) => findingUrl(error, names)),
    deployment: refusals.map((faults) =>
      faultLines(faults, names).map((line) => deployLineText(line, names, 'package')),
    ),
    total: projectReport({ project, catalog, load: [] }).total,
    forecast: forecastCounts(forecastOf({ project, catalog, load: [], operation: 'deploy' }), names),
  }
}

const offers = (
  rows: Readonly<Record<string, Readonly<Record<string, unknown>>>>,
  lockTime = 'static 60',
): ShortPackage => ({
  types: { Offer: { properties: { how: 'string', tags: 'string[]' } } },
  rows: { Offer: rows },
  masterData: marketResources({}, { timingType: 'Offer.how', lockTime }),
})

const gone = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`row${at}`, { how: 'gone' }]))
const UNKNOWN_WORD =
  'Offer › how: The value is not one of the choices, so these fields would be left out: lockTime. Choose another value.'

test.each<[string, ShortPackage, total: number, line: string, way: string]>([
  [
    'a fixed value below the least one, in a resource below a namespace',
    {
      masterData: {
        Energies: { model: 'stamina/Namespace', bindings: { name: 'static energies' } },
        Hearts: {
          model: 'stamina/StaminaModel',
          parent: 'Energies',
          bindings: {
            name: 'static hearts',
            initialCapacity: 'static 5',
            recoverIntervalMinutes: 'static 5',
            isOverflow: 'static false',
          },
        },
        Table: {
          model: 'stamina/MaxStaminaTable',
          parent: 'Hearts',
          bindings: { name: 'static table', experienceModelId: 'static a', values: 'static [-1, 5]' },
        },
      },
    },
    1,
    'MaxStaminaTable (md_Table) › values.0: The value is below 1. Enter another value.',
    '/packages/game/master/md_Table?path=values.0',
  ],
  [
    'a word that a field does not know, in two rows',
    offers(gone(2)),
    2,
    `${UNKNOWN_WORD} Rows: row0, row1`,
    '/master-data/game/dt_Offer?row=row_row0&property=prop_how',
  ],
  [
    'the same in a hundred rows',
    offers(gone(100)),
    100,
    `${UNKNOWN_WORD} Rows: row0, row1, row2, row3, row4, and 95 more`,
    '/master-data/game/dt_Offer?row=row_row0&property=prop_how',
  ],
  [
    'a guild without roles',
    guildsWithRanks({ clan: 'ref Clan' }, { master: { clan: 'blue' }, member: { clan: 'blue' } }),
    1,
    'Clan.id (md_Clans): The list "roles" has 0 rows, but needs at least 1. Add rows. Rows: red',
    '/master-data/game/dt_Rank',
  ],
  [
    'a list for a number that no row needs',
    offers({ now: { how: 'immediate', tags: ['a'] } }, 'Offer.tags'),
    1,
    'Offer.id (md_Offers) › lockTime: The property has another type than the field. Choose another property, or change the type of this one.',
    '/packages/game/master/md_Offers?path=lockTime',
  ],
])('pages and deployments tell the same of %s', (_, game, total, line, way) => {
  const forecast = { refusals: total, warnings: 0 }
  expect(toldOf({ game })).toEqual({ pages: [line], ways: [way], deployment: [[line]], total, forecast })
})

test('rows of a type that is gone keep back the package that has them, and no other one', () => {
  const goods = offers({ now: { how: 'immediate' } })
  const type = { packageId: 'lonely', domainTypeId: 'dt_Gone' }
  const lonely: ShortPackage = {
    masterData: { Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } } },
    authoredInstances: [{ type, id: 'a', rowKey: 'row_a', values: {} }],
  }
  const line = 'The package has rows of a type that is gone (dt_Gone). Restore the type, or delete these rows.'
  expect(toldOf({ goods, lonely })).toMatchObject({ deployment: [[], [line]], total: 1 })
})

const listOf = (type: string, metadata?: string) => ({
  model: 'inventory/SimpleInventoryModel',
  parent: 'Items',
  mount: type,
  bindings: { name: `${type}.id`, ...(metadata && { metadata }) },
})

/** An extension makes up the ID of each kind from its word. */
const keyedByEvent = (words: readonly string[], lists: ShortPackage['masterData']): ShortProject => ({
  game: {
    types: { Kind: { properties: { word: 'string' } }, Item: { properties: { kind: 'ref Kind' } } },
    rows: {
      Kind: Object.fromEntries(words.map((word, at) => [`kind${at}`, { word }])),
      Item: { sword: { kind: 'kind0' } },
    },
    masterData: { Items: { model: 'inventory/Namespace', bindings: { name: 'static items' } }, ...lists },
  },
  event: { on: ['game'], overlays: { Kind: { of: 'game.Kind', key: ['word'] } } },
})

const BY_KEY = 'By the key in the package "event"'
const CHANGE = 'Change the values that make up the ID.'
const SWORDS = listOf('Item', 'Item.kind')

test.each<[string, ShortProject, lines: readonly string[]]>([
  [
    'a reference to one of two rows with the same ID',
    keyedByEvent(['c', 'c'], { SWORDS }),
    [`Item › kind: ${BY_KEY}, several rows of the type "Kind" get the ID "c". ${CHANGE} Rows: sword`],
  ],
  ['nothing once each row has its own ID', keyedByEvent(['c', 'd'], { SWORDS }), []],
  ['nothing of a reference that is not sent', keyedByEvent(['c', 'c'], { Swords: listOf('Item') }), []],
  [
    'two rows with the same ID, but not of references to them',
    keyedByEvent(['c', 'c'], { SWORDS, Kinds: listOf('Kind') }),
    [`Kind › id: ${BY_KEY}, 2 rows get the ID "c". ${CHANGE} Rows: kind0, kind1`],
  ],
  [
    'a row without an ID',
    keyedByEvent(['', 'd'], { Kinds: listOf('Kind') }),
    [
      'Kind › word: The key in the package "event" gives the row no ID: The value is missing. Enter a value. Rows: kind0',
    ],
  ],
])('where an extension makes up the IDs, a deployment tells once of %s', (_, project, lines) => {
  expect(toldOf(project).deployment).toEqual([lines, []])
})
