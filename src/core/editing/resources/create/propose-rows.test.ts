/*
 * Checks which type of rows a new resource is proposed to read. Each table case adds its master
 * data to the same types, rows and namespaces, asks for one model at one place, and compares the
 * answer as a short text. Two further tests cover a wanted name and rows that a feature uses.
 */
import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog, catalogModel } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures, withOwnProperty } from '#fixtures/shipped-features.ts'
import { proposeRows } from './propose-rows.ts'

/**
 * The name matters, since static texts above the new resource count as hints: "items" contains
 * "item" and so speaks for the type Item.
 */
const bag = (name: string) => ({
  model: 'inventory/SimpleInventoryModel',
  parent: 'Inventory',
  bindings: { name: `static ${name}` },
})
/**
 * None of these reads rows. A parent with rows would pass them on, and then nothing is proposed.
 */
const NAMESPACES: ShortPackage['masterData'] = {
  Inventory: { model: 'inventory/Namespace', bindings: { name: 'static inventory' } },
  Bag: bag('bag'),
  Market: { model: 'exchange/Namespace', bindings: { name: 'static market' } },
  Energy: { model: 'stamina/Namespace', bindings: { name: 'static energy' } },
}
/**
 * The mount makes this a reader of the type's rows, which rules the type out for another item
 * model in the same bag.
 */
const itemsOf = (type: string): ShortPackage['masterData'] => ({
  [`${type}s`]: {
    model: 'inventory/SimpleItemModel',
    parent: 'Bag.simpleItemModels.0',
    mount: type,
    bindings: { name: `${type}.id` },
  },
})

/** The proposed type, with a question mark where another one is as likely. */
function proposed(
  modelPath: string,
  below: string,
  masterData: ShortPackage['masterData'] = {},
  wantedName?: string,
): string | undefined {
  // Unused has no rows and so is never proposed. Only Item has a number, its price. Master data of
  // a case replaces a namespace entry of the same name, as a second Bag does.
  const project = buildProject({
    game: {
      types: { Currency: {}, Item: { properties: { price: 'int64' } }, Unused: {} },
      rows: { Currency: { gold: {} }, Item: { sword: { price: 100 } } },
      masterData: { ...NAMESPACES, ...masterData },
    },
  })
  // "Bag.simpleItemModels" means an element of that list in Bag, while "Market" without a dot
  // means a direct child.
  const [parent = '', list] = below.split('.')
  const parentResourceId = MasterDataResourceId.trusted(`md_${parent}`)
  const rows = proposeRows({
    project,
    packageId: PackageId.trusted('game'),
    catalog,
    wantedName,
    model: catalogModel(modelPath),
    place:
      list === undefined
        ? { kind: 'directChild', parentResourceId }
        : { kind: 'arrayChild', parentResourceId, arrayProperty: KvxPropertyName.trusted(list) },
  })
  return rows && rows.type.typeName + (rows.isUnsure ? '?' : '')
}

const CHAPTER: ShortPackage['masterData'] = {
  Story: { model: 'quest/Namespace', bindings: { name: 'static story' } },
  Chapter: { model: 'quest/QuestGroupModel', parent: 'Story', bindings: { name: 'static chapter' } },
}
/**
 * Unlike the quests below, this one has no mount, so a reward under it is not spared a proposal by
 * inherited rows.
 */
const SINGLE_QUEST = {
  model: 'quest/QuestModel',
  parent: 'Chapter.quests.0',
  bindings: { name: 'static mainQuest' },
}
const QUESTS: ShortPackage['masterData'] = {
  ...CHAPTER,
  Quests: { model: 'quest/QuestModel', parent: 'Chapter.quests.0', mount: 'Item', bindings: { name: 'Item.id' } },
}

/**
 * Each pair holds the model and the place below which it is asked for.
 */
const QUEST = ['quest/QuestModel', 'Chapter.quests'] as const
const REWARD = ['quest/Contents', 'Quests.contents'] as const
const ITEM = ['inventory/SimpleItemModel', 'Bag.simpleItemModels'] as const
const RATE = ['exchange/RateModel', 'Market'] as const

// The lowest rank wins, and a tie gives the question mark. In the first case neither type is read
// or named above, so both have rank 1 and Currency comes first as "Currency?". In a bag called
// "items", Item falls to 0 and wins alone. For prices, Currency drops out in the plain project, as
// it has no number and nobody sends it.
test.each([
  ['the first things in an inventory may be of any type that has rows', 'Currency?', ITEM, {}],
  ['the next are of the type that is left', 'Item', ITEM, itemsOf('Currency')],
  ['things in an inventory of items are items', 'Item', ITEM, { Bag: bag('items') }],
  ['what the quests of a group are is no item', 'Currency', ITEM, QUESTS],
  ['after that there is none', undefined, ITEM, { ...itemsOf('Currency'), ...itemsOf('Item') }],
  ['prices are those of the type with a number that nobody sends', 'Item', RATE, {}],
  ['also when all types are in the inventory', 'Item', RATE, { ...itemsOf('Currency'), ...itemsOf('Item') }],
  ['currencies without a number are no quests', undefined, QUEST, { ...CHAPTER, ...itemsOf('Item') }],
  ['nor are they rewards', undefined, REWARD, { ...CHAPTER, ...itemsOf('Item'), Quests: SINGLE_QUEST }],
  ['an inventory stands alone', undefined, ['inventory/SimpleInventoryModel', 'Inventory'], {}],
  ['energy has numbers that somebody must choose', undefined, ['stamina/StaminaModel', 'Energy'], {}],
] as const)('%s', (_, expected, [model, below], masterData) => {
  expect(proposed(model, below, masterData)).toBe(expected)
})

test('whoever wants a certain name gets the rows that have it, or none', () => {
  // The name must be the id of a row. "sword" leaves only Item, so the tie of the plain case is
  // gone; "leader" is in no type.
  expect(['sword', 'gold', 'leader'].map((name) => proposed(...ITEM, {}, name))).toEqual([
    'Item',
    'Currency',
    undefined,
  ])
})

test('items that a feature sends are no roles in a guild', async () => {
  const clan = { model: 'guild/GuildModel', parent: 'Guilds', bindings: { name: 'static clan' } }
  const masterData = { Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } }, Clan: clan }
  const project = withOwnProperty(await gameWithFeatures({ rows: FIRST_ROWS, masterData }), 'rarity')
  const place = {
    kind: 'arrayChild',
    parentResourceId: MasterDataResourceId.trusted('md_Clan'),
    arrayProperty: KvxPropertyName.trusted('roles'),
  } as const
  const packageId = PackageId.trusted('game')
  // For models without actions, entries in every package of the project count as readers, not just
  // those in "game".
  expect(proposeRows({ project, packageId, catalog, place, model: catalogModel('guild/RoleModel') })).toBeUndefined()
})
