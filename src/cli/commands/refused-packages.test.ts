/*
 * Checks which projects can be sent as a deploy template, and which sentence people read when one
 * cannot. Small builders make projects in a short form: a shop whose rates give rewards, an event
 * package that lays a transform over them, a guild and a table of levels. reasonsFor then prepares
 * the preview and returns the reasons as text. One table of cases expects no reason at all, the
 * other exactly one, so the second also shows that a single mistake is not reported twice.
 */
import { expect, test } from 'vitest'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { GUILD_PACKAGE } from '#fixtures/guild-project.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { templateRefusalOf } from './package-template.ts'

/** What people read when the package cannot be sent; nothing when it can. */
function reasonsFor(packages: ShortProject, packageId = 'core'): readonly string[] {
  const project = buildProject(packages)
  // Fails the test at once when a case names a package that it does not build.
  const pkg = project.getPackage(PackageId.trusted(packageId)) ?? expect.fail(`there is no package ${packageId}`)
  const { sendPreparation } = prepareDeployTemplatePreview({ project, catalog, pkg })
  // No refusal at all and a refusal without reasons both end as an empty list.
  const { reasons = [] } = templateRefusalOf(pkg, sendPreparation, { project, catalog }) ?? {}
  // A reason counts for the package being sent unless it says where it is mended. In another
  // package its id goes in front, as in "event: Rate › reward: …".
  return reasons.map(({ text, mendedIn = pkg.id }) => (mendedIn === pkg.id ? text : `${mendedIn}: ${text}`))
}

const give = { action: 'KvxInventory:AcquireItemSetByUserId' }
/**
 * The plain words item and count in the request refer to the two parameters, while values that
 * begin with static are literals. A call has to supply these two names and no others, which the
 * cases with an extra amount rely on.
 */
const GIFT = {
  parameters: { item: 'string', count: 'int32' },
  outputs: [
    {
      ...give,
      request: {
        namespaceName: 'static items',
        inventoryName: 'static main',
        itemName: 'item',
        userId: { kind: 'placeholder', value: '{userId}' },
        acquireCount: 'count',
      },
    },
  ],
}

/** Rates that give what a program or a property says. */
const shopWith = (
  acquireActions: NonNullable<ShortPackage['masterData']>[string]['groups'],
  more: ShortPackage = {},
) => ({
  types: { Rate: { properties: { reward: 'acquireAction[]', item: 'string', count: 'int32' } } },
  rows: { Rate: { sword: { item: 'sword', count: 1 } } },
  transforms: { gift: GIFT },
  masterData: {
    Exchange: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
    Rates: {
      model: 'exchange/RateModel',
      parent: 'Exchange',
      mount: 'Rate',
      bindings: { name: 'Rate.id' },
      groups: acquireActions,
    },
  },
  ...more,
})

/**
 * The rate calls the transform itself. Keys are parameter names and values are sources in short
 * form: Rate.item reads the row, static 1 is fixed.
 */
const gives = (args: Readonly<Record<string, string>>) =>
  shopWith({ acquireActions: { transform: 'gift', arguments: args } })
/**
 * Here the rate reads its actions from the reward property of the row, which is the property that
 * the overlay in eventWith replaces.
 */
const rewarding = shopWith({ acquireActions: { kind: 'domainProperty', source: directSourceOf('Rate.reward') } })

/** Another package lays a transform over the rewards. */
const eventWith = (invocation: object, more: ShortPackage = {}): ShortProject => ({
  core: rewarding,
  event: {
    on: ['core'],
    overlays: {
      Rate: {
        of: 'core.Rate',
        actionPropertyTransforms: [{ targetPropertyId: 'prop_reward', mode: 'replace', invocation }],
      },
    },
    ...more,
  },
})
/**
 * An overlay is written in the long form, so transforms and properties go by id: the transform
 * gift is at_gift, and the property reward is prop_reward.
 */
const calls = (transformId: string, args: readonly object[]) => ({
  target: { kind: 'selected', transformPackageId: 'core', transformId },
  arguments: args,
})
const fixed = (parameterName: string, value: string | number) => ({ parameterName, source: { kind: 'static', value } })

/** The roles of a guild are elements of a list in its row. */
const guildWith = (clan: object, properties: object = {}): ShortProject => ({
  core: {
    ...GUILD_PACKAGE,
    types: {
      Clan: {
        properties: {
          title: 'string',
          ranks: { key: ['code'], elements: { code: { type: 'string', bindingHint: 'masterData' } } },
          ...properties,
        },
      },
    },
    rows: { Clan: { red: { title: 'Red', ranks: [{ code: 'master' }, { code: 'member' }], ...clan } } },
    masterData: {
      Guilds: GUILD_PACKAGE.masterData.Guilds,
      Clans: GUILD_PACKAGE.masterData.Clans,
      Ranks: {
        model: 'guild/RoleModel',
        parent: 'Clans',
        mount: 'Clan/ranks',
        bindings: { name: 'Clan/ranks.code', policyDocument: 'static "{}"' },
      },
    },
  },
})

/**
 * The given bindings are spread last and replace a default of the same name, so a case states just
 * the value it spoils. A gap in [100, null, 900] is reported at values[1], counted from zero.
 */
const levelsWith = (bindings: Readonly<Record<string, string>>): ShortProject => ({
  core: {
    masterData: {
      Levels: { model: 'experience/Namespace', bindings: { name: 'static levels' } },
      Player: {
        model: 'experience/ExperienceModel',
        parent: 'Levels',
        bindings: {
          name: 'static player',
          defaultExperience: 'static 0',
          defaultRankCap: 'static 10',
          maxRankCap: 'static 20',
          'rankThreshold.values': 'static [100, 900]',
          ...bindings,
        },
      },
    },
  },
})

/**
 * Reads the reference in the rate's row. In the case that uses it, season hides the row sword and
 * gives its code to axe, yet the prize of daily still means the hidden row. The overlay in event
 * is the one reader of that prize, so the check has to follow overlays to find it.
 */
const PRIZE = { kind: 'domainProperty', propertyId: 'prop_prize' }
/**
 * The state of an overlay before a transform is chosen for it.
 */
const UNSELECTED = { target: { kind: 'unselected' }, arguments: [] }

// In the last case the reward of the row is { old: 1 }, which is no list of actions. It does no
// harm, because the overlay replaces the value and nothing else reads it.
test.each<[string, ShortProject]>([
  ['a call that fits', { core: gives({ item: 'Rate.item', count: 'Rate.count' }) }],
  ['a guild with its roles', guildWith({})],
  ['a player who gains levels', levelsWith({})],
  ['a transform laid over rewards', eventWith(calls('at_gift', [fixed('item', 'sword'), fixed('count', 1)]))],
  [
    'a row whose rewards are replaced, whatever they are,',
    {
      ...eventWith(calls('at_gift', [fixed('item', 'sword'), fixed('count', 1)])),
      core: { ...rewarding, rows: { Rate: { sword: { reward: { old: 1 } } } } },
    },
  ],
])('%s is sent', (_, packages) => {
  // Compares the texts and not a flag, so a failing case shows the reason that got in the way.
  expect(reasonsFor(packages)).toEqual([])
})

// Each case spoils one thing in a project that could otherwise be sent. Reasons about rows name
// just the rows concerned: in the case with the sum, sword has a proper price and axe the misspelt
// prise, so axe alone is listed. Where a spread is followed by core or by on, the later one
// replaces what the builder made. The blank key also changes the label, from player to
// ExperienceModel, as there is no name left to show.
test.each<[string, ShortProject, string]>([
  [
    'rows of another package that cannot reach their type',
    { core: rewarding, event: { rows: { 'core.Rate': { axe: {} } } } },
    'event: This package uses things of "core", but does not depend on it. Let this package depend on "core".',
  ],
  [
    'an unfinished transform that is laid over rewards',
    eventWith(UNSELECTED),
    'event: Rate › reward: No action transform is chosen yet. Choose an action transform.',
  ],
  [
    'one whose type cannot be reached any more',
    eventWith(calls('at_gift', []), { on: [] }),
    'event: Rate › prop_reward: The type that is extended here cannot be reached. Restore the type. If that cannot be done, extend another one, choose that extension in the resources that read this one, and delete this one last.',
  ],
  [
    'one with an argument whose parameter has another name',
    eventWith(calls('at_gift', [fixed('item', 'sword'), fixed('count', 1), fixed('amount', 1)])),
    'event: Rate › reward: The action transform does not take this argument. Remove the argument.',
  ],
  [
    'a call with such an argument',
    { core: gives({ item: 'Rate.item', count: 'Rate.count', amount: 'static 1' }) },
    'Rate.id (md_Rates) › acquireActions › amount: The action transform does not take this argument. Remove the argument.',
  ],
  [
    'references to a row whose id another one took over, which only a transform laid over rewards reads',
    {
      base: {
        types: { Item: { key: ['code'], properties: { code: 'string' } } },
        rows: { Item: { sword: { code: 'sword' }, axe: { code: 'axe' } } },
      },
      season: { on: ['base'], changes: { 'base.Item': { sword: 'hidden', axe: { code: 'sword' } } } },
      ...eventWith(calls('at_gift', [{ parameterName: 'item', source: PRIZE }, fixed('count', 1)])),
      core: {
        ...rewarding,
        on: ['base'],
        types: { Rate: { properties: { reward: 'acquireAction[]', prize: 'ref Item' } } },
        rows: { Rate: { daily: { prize: 'sword' } } },
      },
    },
    'Rate › prize: The package "season" hides the row "sword". Show the row again in season, or choose another one. Rows: daily',
  ],
  [
    'a gap in a fixed list',
    levelsWith({ 'rankThreshold.values': 'static [100, null, 900]' }),
    'player (md_Player) › rankThreshold.values[1]: The value is missing. Enter a value.',
  ],
  [
    'an empty list inside an object that needs one',
    levelsWith({ 'rankThreshold.values': 'static []' }),
    'player (md_Player) › rankThreshold.values: The backend needs this field, and it has no value. Fill it in.',
  ],
  [
    'a blank key',
    levelsWith({ name: 'static " "' }),
    'ExperienceModel (md_Player) › name: The backend needs this field, and it has no value. Fill it in.',
  ],
  [
    'an action that is not chosen yet, among others',
    {
      core: { ...rewarding, rows: { Rate: { sword: { reward: [{ action: '', request: {} }] } } } },
    },
    'Rate › reward: The value is not an action. Choose an action. Rows: sword',
  ],
  [
    'values of a property that is gone',
    guildWith({ parent: 'blue' }),
    'Clan: Rows still have values of properties that no longer exist: prop_parent. Correct the names in the files of the rows, or remove the old values. Rows: red',
  ],
  [
    'misspelt values that only a sum reads',
    {
      core: {
        types: { ...GUILD_PACKAGE.types, Item: { properties: { price: 'int32' } } },
        rows: { ...GUILD_PACKAGE.rows, Item: { sword: { price: 5 }, axe: { prise: 7 } } },
        masterData: {
          ...GUILD_PACKAGE.masterData,
          Clans: {
            ...GUILD_PACKAGE.masterData.Clans,
            bindings: {
              ...GUILD_PACKAGE.masterData.Clans.bindings,
              maximumMemberCount: {
                kind: 'expression',
                expression: 'SUM("dt_Item", "prop_price")',
                inlineElements: [],
              },
            },
          },
        },
      },
    },
    'Item: Rows still have values of properties that no longer exist: prop_prise. Correct the names in the files of the rows, or remove the old values. Rows: axe',
  ],
  [
    'misspelt members of elements',
    guildWith({ ranks: [{ code: 'master' }, { code: 'member', titel: 'Knight' }] }),
    'Clan › ranks: Elements still have values of properties that no longer exist: prop_titel. Correct the names in the files of the rows, or remove the old values. Rows: red',
  ],
  [
    'an object in place of a list of elements',
    guildWith({ ranks: { code: 'master' } }),
    'Clan › ranks: The value is not a list. Enter another value. Rows: red',
  ],
])('%s keep the package from being sent', (_, packages, reason) => {
  // Compares the whole list, so a second reason that follows from the same mistake fails the case
  // as well.
  expect(reasonsFor(packages)).toEqual([reason])
})
