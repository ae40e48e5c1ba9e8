import { expect, test } from 'vitest'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { gameWithFeatures } from '#fixtures/shipped-features.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import type { ShortProperty } from '#fixtures/short-form/types.ts'
import { deployLines, deployLineText, faultLines } from './deploy-lines.ts'

const CORE = PackageId.trusted('core')

/**
 * What keeps the package "core" from being sent, with the type and all below it; in the names of another project when
 * the lines outlive theirs.
 */
function linesFor(packages: ShortProject, named: ShortProject = packages): readonly string[] {
  const project = buildProject(packages)
  const pkg = project.getPackage(CORE) ?? expect.fail('there is no package "core"')
  const names = findingNamesOf({ project: buildProject(named), t: translateFindings, reader: 'commands', catalog })
  const { sendPreparation } = prepareDeployTemplatePreview({ project, catalog, pkg })
  const { blocking } = deployLines(sendPreparation, { project, catalog, pkg }, names)
  return blocking.map((line) => deployLineText(line, names, 'package'))
}

const ALWAYS = { requirement: { kind: 'always' } }

/** Guilds whose size decides how many members they take at first. */
const guilds = (rows: Readonly<Record<string, object>>): ShortPackage => ({
  types: {
    Clan: {
      properties: { size: { type: 'int32', ...ALWAYS }, title: 'string', leader: { type: 'string', ...ALWAYS } },
    },
  },
  rows: { Clan: Object.fromEntries(Object.entries(rows).map(([id, row]) => [id, { ...row }])) },
  masterData: {
    Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
    Clans: {
      model: 'guild/GuildModel',
      parent: 'Guilds',
      mount: 'Clan',
      bindings: {
        name: 'Clan.id',
        metadata: 'Clan.title',
        defaultMaximumMemberCount: { kind: 'expression', expression: '$maximumMemberCount - 1', inlineElements: [] },
        maximumMemberCount: 'Clan.size',
        guildMasterRole: 'Clan.leader',
        guildMemberDefaultRole: 'static member',
      },
    },
    Roles: {
      model: 'guild/RoleModel',
      parent: 'Clans.roles.0',
      bindings: { name: 'static member', policyDocument: 'static "{}"' },
    },
  },
})

const whole = { size: 10, leader: 'member' }

test.each<[string, Readonly<Record<string, object>>, readonly string[]]>([
  ['nothing wrong', { red: whole }, []],
  [
    'an empty cell that an expression reads too',
    { red: whole, blue: { leader: 'member' } },
    ['Clan › size: The value is missing. Enter a value. Rows: blue'],
  ],
  [
    'a row without any value',
    { red: {} },
    [
      'Clan › size: The value is missing. Enter a value. Rows: red',
      'Clan › leader: The value is missing. Enter a value. Rows: red',
    ],
  ],
  [
    'rows with two faults of one cell',
    { red: { ...whole, size: 'many' }, blue: { ...whole, size: 'few' }, green: { leader: 'member' } },
    [
      'Clan › size: The value is not a whole number. Enter another value. Rows: red, blue',
      'Clan › size: The value is missing. Enter a value. Rows: green',
    ],
  ],
  [
    'many rows',
    Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`r${index}`, { size: 5 }])),
    ['Clan › leader: The value is missing. Enter a value. Rows: r0, r1, r2, r3, r4, and 7 more'],
  ],
])('%s: each fault has one line with all its rows', (_, rows, lines) => {
  expect(linesFor({ core: guilds(rows) })).toEqual(lines)
})

const STAMINA = { namespaceName: 'static stamina', staminaName: 'static energy', userId: 'static #{userId}' }
const ENERGY = { ...STAMINA, consumeValue: 'static 1' }
const paidWith = (request: Readonly<Record<string, string | { readonly kind: string }>>): ShortPackage => ({
  masterData: {
    Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
    Rate: {
      model: 'exchange/RateModel',
      parent: 'Exchanges',
      bindings: { name: 'static small' },
      groups: { consumeActions: { action: 'KvxStamina:ConsumeStaminaByUserId', request } },
    },
  },
})

test.each<[string, ShortPackage, string]>([
  [
    'a field of a request without a value',
    paidWith({ ...ENERGY, staminaName: 'static ""' }),
    'consumeActions › staminaName: The backend needs this field, and it has no value. Fill it in.',
  ],
  [
    'a field of a request that is left out',
    paidWith({ ...ENERGY, staminaName: { kind: 'skip' } }),
    'consumeActions › staminaName: The backend needs this field, and it is left out. Fill it in.',
  ],
  [
    'a name without a value',
    {
      masterData: {
        Limits: { model: 'limit/Namespace', bindings: { name: 'static limit' } },
        Limit: {
          model: 'limit/LimitModel',
          parent: 'Limits',
          bindings: { name: 'static ""', resetType: 'static notReset' },
        },
      },
    },
    'name: The backend needs this field, and it has no value. Fill it in.',
  ],
  [
    'the name of a namespace, which a price needs too',
    {
      types: { Offer: {} },
      rows: { Offer: { small: {} } },
      transforms: {
        pay: {
          category: 'consume',
          outputs: [
            {
              kind: 'direct',
              actionName: 'KvxStamina:ConsumeStaminaByUserId',
              resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Energy' },
              parameterMappings: [
                { kind: 'resourceKey', parameterName: 'namespaceName' },
                { kind: 'resourceKey', parameterName: 'staminaName' },
                { kind: 'placeholder', parameterName: 'userId', value: '{userId}' },
                { kind: 'static', parameterName: 'consumeValue', value: 5 },
              ],
              conditions: [],
            },
          ],
        },
      },
      masterData: {
        Staminas: { model: 'stamina/Namespace', bindings: { name: 'static ""' } },
        Energy: {
          model: 'stamina/StaminaModel',
          parent: 'Staminas',
          bindings: {
            name: 'static energy',
            recoverIntervalMinutes: 'static 5',
            initialCapacity: 'static 5',
            isOverflow: 'static false',
          },
        },
        Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
        Rate: {
          model: 'exchange/RateModel',
          parent: 'Exchanges',
          mount: 'Offer',
          bindings: { name: 'Offer.id' },
          groups: { consumeActions: { transform: 'pay' } },
        },
      },
    },
    'Namespace (md_Staminas) › name: The backend needs this field, and it has no value. Fill it in.',
  ],
  [
    'a name that reads numbers',
    {
      types: { Offer: { properties: { size: 'int32' } } },
      rows: { Offer: { small: { size: 5 } } },
      masterData: {
        Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
        Rate: { model: 'exchange/RateModel', parent: 'Exchanges', mount: 'Offer', bindings: { name: 'Offer.size' } },
      },
    },
    'name: The property has another type than the field. Choose another property, or change the type of this one.',
  ],
  [
    'a field that has fields of its own',
    {
      masterData: {
        Schedules: { model: 'schedule/Namespace', bindings: { name: 'static schedules' } },
        Event: {
          model: 'schedule/Event',
          parent: 'Schedules',
          bindings: { name: 'static spring', scheduleType: 'static absolute' },
        },
      },
    },
    'repeatSetting: The backend needs this field, and it has no value. Set at least one of the fields inside it, even if the default fits.',
  ],
  [
    'a list without an entry',
    {
      masterData: {
        Ranks: { model: 'experience/Namespace', bindings: { name: 'static ranks' } },
        Levels: {
          model: 'experience/ExperienceModel',
          parent: 'Ranks',
          bindings: { name: 'static levels', defaultRankCap: 'static 5', maxRankCap: 'static 5' },
        },
      },
    },
    'rankThreshold: Nothing is in it yet, and the backend needs something there. Add an entry.',
  ],
  [
    'a model that a newer backend may have',
    {
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Castle: { model: 'guild/CastleModel', parent: 'Guilds', bindings: { name: 'static castle' } },
      },
    },
    'CastleModel (md_Castle): The backend has no model "CastleModel". Update KVX Varn.',
  ],
])('%s is told once, in the words of the field', (_, core, line) => {
  const project = buildProject({ core })
  const names = findingNamesOf({ project, t: translateFindings, reader: 'commands', catalog })
  const { subjects, findingsOf } = collectPackageValidationDetails({ ...requirePackage(project, CORE), catalog })
  const marks = subjects.flatMap(findingsOf).map((finding) => placedLine(finding, names, 'package'))
  expect(marks).toEqual([expect.stringContaining(line)])
  expect(linesFor({ core })).toEqual(marks)
})

const payGold = (count: string | { readonly kind: string }) => ({
  consumeActions: {
    action: 'KvxInventory:ConsumeSimpleItemsByUserId',
    request: {
      namespaceName: 'static inventory',
      inventoryName: 'static bag',
      userId: 'static #{userId}',
      'consumeCounts[0].itemName': 'static gold',
      'consumeCounts[0].count': count,
    },
  },
})

/** A sales item reads the row of its place in the showcase. */
const priceAbove = {
  kind: 'domainProperty',
  source: {
    scopes: [{ kind: 'parent', parentResourceId: 'md_Place' }],
    terminal: { kind: 'direct', mountPath: { kind: 'local', typeId: 'dt_Item' }, propertyId: 'prop_price' },
  },
}

test.each<[string, ShortPackage['masterData']]>([
  [
    'an exchange',
    {
      Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
      Rate: {
        model: 'exchange/RateModel',
        parent: 'Exchanges',
        mount: 'Item',
        bindings: { name: 'Item.id' },
        groups: payGold('Item.price'),
      },
    },
  ],
  [
    'a shop',
    {
      Shop: { model: 'showcase/Namespace', bindings: { name: 'static shop' } },
      Window: { model: 'showcase/Showcase', parent: 'Shop', bindings: { name: 'static main' } },
      Place: {
        model: 'showcase/DisplayItem',
        parent: 'Window.displayItems.0',
        mount: 'Item',
        bindings: { displayItemId: 'Item.id', type: 'static salesItem' },
      },
      Sale: {
        model: 'showcase/SalesItem',
        parent: 'Place.salesItem.0',
        bindings: { name: 'Item.id' },
        groups: {
          ...payGold(priceAbove),
          acquireActions: {
            action: 'KvxStamina:RecoverStaminaByUserId',
            request: { ...STAMINA, recoverValue: 'static 1' },
          },
        },
      },
    },
  ],
])('rows without the price that %s takes are named, in the package and when it is deployed', (_, masterData) => {
  const core: ShortPackage = {
    types: { Item: { properties: { price: 'int32' } } },
    rows: { Item: { gold: {}, sword: { price: 5 }, silver: {} } },
    masterData: masterData ?? {},
  }
  const remedy = 'Enter a value, or keep rows that need none in another type.'
  const project = buildProject({ core })
  const names = findingNamesOf({ project, t: translateFindings, reader: 'commands' })
  const { subjects, findingsOf } = collectPackageValidationDetails({ ...requirePackage(project, CORE), catalog })
  const line = `Item › price: The value is missing. ${remedy} Rows: gold, silver`
  expect(subjects.flatMap(findingsOf).map((finding) => placedLine(finding, names, 'package'))).toEqual([line])
  expect(linesFor({ core })).toEqual([line])
})

const TAKES_ID =
  'takes the ID as a whole number. Enter a whole number as the ID, or choose another property for the field.'

test.each<[string, object, string]>([
  ['a field', { sortValue: 'Item.id' }, `Item › id: The field "sortValue" ${TAKES_ID} Rows: gold`],
  [
    'a field that reads them behind a reference',
    {
      sortValue: {
        kind: 'domainProperty',
        source: {
          scopes: [],
          terminal: {
            kind: 'idRef',
            refChain: [{ refPropertyId: 'prop_next', targetMountPath: { kind: 'local', typeId: 'dt_Item' } }],
            propertyId: 'id',
          },
        },
      },
    },
    `Item › id: The field "sortValue" ${TAKES_ID} Rows: gold`,
  ],
])('of IDs that fill %s as numbers only those are told that are none', (_, bindings, line) => {
  const items = (...ids: readonly string[]): ShortPackage => ({
    types: { Item: { properties: { next: 'ref Item' } } },
    rows: { Item: Object.fromEntries(ids.map((id) => [id, { next: id }])) },
    masterData: {
      Goods: { model: 'inventory/Namespace', bindings: { name: 'static goods' } },
      Bag: {
        model: 'inventory/InventoryModel',
        parent: 'Goods',
        bindings: { name: 'static bag', initialCapacity: 'static 1', maxCapacity: 'static 1' },
      },
      Items: {
        model: 'inventory/ItemModel',
        parent: 'Bag',
        mount: 'Item',
        bindings: { name: 'Item.id', stackingLimit: 'static 1', allowMultipleStacks: 'static true', ...bindings },
      },
    },
  })
  expect(linesFor({ core: items('1', '2') })).toEqual([])
  expect(linesFor({ core: items('1', 'gold', '3') })).toEqual([line])
})

test.each<[string, unknown, readonly string[], type?: string | ShortProperty]>([
  ['a number', 5, []],
  ['nothing', null, ['Offer › fee: The action transform "pay" needs a value here. Enter a value. Rows: small']],
  [
    'nothing, though the type needs it',
    null,
    ['Offer › fee: The value is missing. Enter a value. Rows: small'],
    { type: 'int32', requirement: { kind: 'always' } },
  ],
  ['a choice', 'high', [], 'enum high low'],
  [
    'an unknown choice',
    'none',
    ['Offer › fee: The value is not one of the choices. Choose another value. Rows: small'],
    'enum high low',
  ],
  ['text', 'seven', ['Offer › fee: The value is not a whole number. Enter another value. Rows: small']],
  ['a fraction', 1.5, ['Offer › fee: The value is not a whole number. Enter another value. Rows: small']],
  [
    'too large a number',
    3_000_000_000,
    ['Offer › fee: The number is not between -2147483648 and 2147483647. Enter another value. Rows: small'],
  ],
])(
  'a price that an extension lays over the own one takes %s from a row, or the cell is told',
  (_, fee, lines, type = 'int32') => {
    const pay = { target: { kind: 'selected', transformPackageId: 'event', transformId: 'at_pay' } }
    const price = { parameterName: 'price', source: { kind: 'domainProperty', propertyId: 'prop_fee' } }
    const laid = { targetPropertyId: 'prop_price', mode: 'replace', invocation: { ...pay, arguments: [price] } }
    const isNumber = type !== 'enum high low'
    const consumeValue = isNumber ? 'price' : 'static 1'
    const packages: ShortProject = {
      core: {
        types: { Offer: { properties: { price: 'consumeAction[]', fee: type } } },
        rows: { Offer: { small: { fee }, large: { fee: isNumber ? 9 : 'low' } } },
        masterData: {
          Exchanges: { model: 'exchange/Namespace', bindings: { name: 'static exchange' } },
          Offers: {
            model: 'exchange/RateModel',
            parent: 'Exchanges',
            mount: 'Offer',
            bindings: { name: 'Offer.id' },
            groups: { consumeActions: { kind: 'domainProperty', source: directSourceOf('Offer.price') } },
          },
        },
      },
      event: {
        on: ['core'],
        transforms: {
          pay: {
            category: 'consume',
            parameters: { price: isNumber ? 'int32' : { type: { kind: 'enum', values: ['high', 'low'] } } },
            outputs: [{ action: 'KvxStamina:ConsumeStaminaByUserId', request: { ...STAMINA, consumeValue } }],
          },
        },
        overlays: { EventOffer: { of: 'core.Offer', actionPropertyTransforms: [laid] } },
      },
    }
    expect(linesFor(packages)).toEqual(lines)
  },
)

test('a change of a row whose package the changing one no longer knows keeps the row from being sent without it', () => {
  const linesWith = (on: readonly string[], isSent = true): readonly string[] => {
    const { masterData, ...unsent } = guilds({ red: whole })
    return linesFor({
      core: isSent ? { ...unsent, masterData } : unsent,
      season: { on: ['core'], rows: { 'core.Clan': { gold: { ...whole } } } },
      extra: { on, changes: { 'core.Clan': { gold: { size: 20 } } } },
    })
  }
  expect(linesWith(['core', 'season'])).toEqual([])
  expect(linesWith(['core'])).toEqual([
    'This package uses things of "season", but does not depend on it. Let this package depend on "season".',
  ])
  expect(linesWith(['core'], false)).toEqual([])
})

test('a fault in an added package is mended from another one', () => {
  const core: ShortPackage = { ...guilds({ red: { ...whole, size: 'many' } }), from: 'npm' }
  const [line] = linesFor({ core, game: { on: ['core'] } })
  expect(line).toBe(
    'Clan › size: The value is not a whole number. Change the value in a package of your own. Rows: red',
  )

  expect(linesFor({ core, game: { on: ['core'], changes: { 'core.Clan': { red: { size: 10 } } } } })).toEqual([])
})

test('what is gone meanwhile is called by its ID', () => {
  const core = guilds({ red: { ...whole, size: 'many' } })
  expect(linesFor({ core }, { other: {} })).toEqual([
    'dt_Clan (name unknown) › size: The value is not a whole number. Enter another value. Rows: red',
  ])
})

test.each(['string', 'int32', 'timestamp', 'string[]'])('no line shows a secret that is not a %s', (type) => {
  const secret = type === 'string' ? ['hunter2'] : 'hunter2'
  const lines = linesFor({
    core: {
      types: { Login: { properties: { apiKey: { type, ...ALWAYS } } } },
      rows: { Login: { main: { apiKey: secret } } },
      masterData: {
        Accounts: { model: 'account/Namespace', bindings: { name: 'static accounts' } },
        Logins: {
          model: 'account/TakeOverTypeModel',
          parent: 'Accounts',
          mount: 'Login',
          bindings: {
            type: 'static 1',
            'openIdConnectSetting.configurationPath': 'static login',
            'openIdConnectSetting.clientId': 'static game',
            'openIdConnectSetting.clientSecret': 'Login.apiKey',
          },
        },
      },
    },
  })
  expect(lines).toContainEqual(expect.stringMatching(/The value is not|another type than the field/))
  expect(lines.join()).not.toContain('hunter2')
})

test('rows of two types stand in two lines, though their properties have the same ID', async () => {
  const project = await gameWithFeatures({
    rows: { 'items.Bag': { main: { slots: 20, maxSlots: 50 } }, 'items.Item': { gold: {} } },
  })
  const pkg = project.getPackage(PackageId.trusted('game')) ?? expect.fail('there is a game')
  const { subjects, findingsOf } = collectPackageValidationDetails({ pkg, project, catalog })
  const names = findingNamesOf({ project, t: translateFindings, reader: 'commands', catalog })
  const lines = faultLines(faultsOfFindings(subjects.flatMap(findingsOf)), names)
  const ofNames = lines.map((line) => deployLineText(line, names, 'package')).filter((text) => text.includes('name:'))
  expect(ofNames).toEqual([
    'Bag › name: The value is missing. Enter a value. Rows: main',
    'Item › name: The value is missing. Enter a value. Rows: gold',
  ])
})
