/*
 * Runs newMasterData and newUserData without any dialog, against small projects built from short
 * packages and the real catalog. A test puts a request and the project state from askedOf
 * together, calls one of the returned functions with a set of answers, and compares the proposal,
 * the fault or the built resource. Where two states are passed, the earlier one stands for what
 * the user saw first and the later one for what is left after others made changes.
 */
import { expect, test } from 'vitest'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { keyOfKind, NO_KEYS } from './key-choices.ts'
import { type NewMasterDataAnswers, newMasterData } from './new-master-data.ts'
import { type NewUserDataAnswers, NO_MASTER, newUserData, resourceOf } from './new-user-data.ts'

/**
 * The type serves twice: items('Coin') mounts Coin and binds name to 'Coin.id'. The parent is
 * position 0 of Bag's list, so Bag has to be in the same package.
 */
const items = (type: string) =>
  ({
    model: 'inventory/SimpleItemModel',
    parent: 'Bag.simpleItemModels.0',
    mount: type,
    bindings: { name: `${type}.id` },
  }) as const

/**
 * Bag's list already has an entry that reads Item, while nothing reads Coin. The proposals
 * expected below depend on this: a further entry in Bag is offered Coin, an entry in Shop is
 * offered Item.
 */
const GAME: ShortPackage = {
  types: { Item: { properties: { code: 'string', title: 'string' } }, Coin: {} },
  rows: { Item: { sword: { code: 's1', title: 'Sword' } }, Coin: { gold: {} } },
  masterData: {
    Inventory: { model: 'inventory/Namespace', bindings: { name: 'static inventory' } },
    Bag: { model: 'inventory/SimpleInventoryModel', parent: 'Inventory', bindings: { name: 'static bag' } },
    Items: items('Item'),
    Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
  },
}

/**
 * Follows the ids that the built project gives its master data: Bag is found as 'md_Bag'.
 */
const idOf = (name: string) => MasterDataResourceId.trusted(`md_${name}`)
const NAME = KvxPropertyName.trusted('name')
const title = { kind: 'domainProperty', propertyId: PropertyId.trusted('prop_title') } as const

/**
 * The package is looked up under 'game', the name it is built with. The result has the fields that
 * both question builders take besides the request, so tests spread it.
 */
const askedOf = (game: ShortPackage = GAME) => {
  const project = buildProject({ game })
  return { project, pkg: requirePackage(project, PackageId.trusted('game')).pkg, catalog, language: 'en' } as const
}

const inBag: CreateLocation = {
  kind: 'arrayChild',
  parentResourceId: idOf('Bag'),
  arrayProperty: KvxPropertyName.trusted('simpleItemModels'),
}
const inShop: CreateLocation = { kind: 'directChild', parentResourceId: idOf('Shop') }

// The type is asked for with null, which means no answer yet, so the last column is the proposal.
// In Bag it is Coin because Items already reads Item there; in Shop it is Item, although Items
// reads it elsewhere.
test.each<[string, CreateLocation, { asksForRows: boolean; asksFirstForType: boolean; type: string }]>([
  ['a namespace has no rows', { kind: 'root' }, { asksForRows: false, asksFirstForType: false, type: 'none' }],
  [
    'entries of a list take rows that have none yet',
    inBag,
    { asksForRows: true, asksFirstForType: false, type: 'local/dt_Coin' },
  ],
  [
    'what stands in a namespace may have rows',
    inShop,
    { asksForRows: true, asksFirstForType: false, type: 'local/dt_Item' },
  ],
])('%s', (_, location, expected) => {
  const {
    typeOf,
    firstModel: model,
    asksForRows,
    asksFirstForType,
  } = newMasterData({ request: { location }, ...askedOf() })
  expect({ asksForRows, asksFirstForType, type: typeOf({ model, type: null, keys: NO_KEYS }) }).toEqual(expected)
})

test('the wanted model stands first, and what others delete meanwhile does not change what was proposed', () => {
  const service = KvxServiceName.trusted('exchange')
  const modelName = KvxModelName.trusted('IncrementalRateModel')
  const { firstModel } = newMasterData({ request: { location: inShop, service, modelName }, ...askedOf() })
  // The key of a model is its service and its name joined by a slash.
  expect(firstModel).toBe('exchange/IncrementalRateModel')

  const then = askedOf()
  // Coin is gone from the later state, and the rows go with it. Item has to stay because Items
  // still mounts it.
  const now = askedOf({ ...GAME, types: { Item: GAME.types?.Item ?? {} }, rows: {} })
  const { typeOf, firstModel: model } = newMasterData({
    request: { location: inBag },
    ...now,
    projectThen: then.project,
  })
  // Only projectThen still knows Coin, so this result shows that the proposal comes from the
  // earlier project.
  expect(typeOf({ model, type: null, keys: NO_KEYS })).toBe('local/dt_Coin')
})

test.each<[string, Partial<NewMasterDataAnswers>, unknown]>([
  [
    'the proposed key',
    { type: 'local/dt_Item' },
    { parameterName: 'name', source: { terminal: { propertyId: 'id' } } },
  ],
  [
    'the chosen key',
    { type: 'local/dt_Item', keys: new Map([[NAME, title]]) },
    { source: { terminal: { propertyId: 'prop_title' } } },
  ],
  [
    'a typed key',
    { type: 'none', keys: new Map([[NAME, { kind: 'static', value: 'all' }]]) },
    { kind: 'static', value: 'all' },
  ],
])('answers become a resource with %s', (_, answers, key) => {
  const questions = newMasterData({ request: { location: inShop }, ...askedOf() })
  // The answers of the case are spread last, so they replace the null type and the empty keys.
  const choice = questions.choiceOf({ model: questions.firstModel, type: null, keys: NO_KEYS, ...answers })
  const built = choice && questions.build(choice, choice.mountPath)
  // Object() only turns the unknown value into something the matcher accepts; an object passes
  // through it unchanged. Without a choice, built is undefined and this line fails.
  expect(built?.resource.declaredBindings.getPreferredByParameterName(NAME)).toMatchObject(Object(key))
  expect(built?.resource.ownMountPath !== undefined).toBe(answers.type !== 'none')
})

// Bag reads Coin here. The new entry answers 'none' and is built without a mount path, yet the
// result names dt_Coin as the rows above it.
test('without rows of its own a resource reads those of the one above', () => {
  // Since masterData is optional, the spread alone does not assure the type checker of a model, so
  // it is given again.
  const Boxes = { ...GAME.masterData?.Bag, model: 'inventory/SimpleInventoryModel', mount: 'Coin' } as const
  const asked = askedOf({
    ...GAME,
    masterData: { ...GAME.masterData, Bag: { ...Boxes, bindings: { name: 'Coin.id' } } },
  })
  const questions = newMasterData({ request: { location: inBag }, ...asked })
  const choice = questions.choiceOf({ model: questions.firstModel, type: 'none', keys: NO_KEYS })
  expect(choice && questions.build(choice, undefined)).toMatchObject({
    rowsAbove: { typeId: 'dt_Coin' },
    resource: { parent: { parentId: 'md_Bag', arrayProperty: 'simpleItemModels' } },
  })
  expect(questions.above?.id).toBe('md_Bag')
})

// All three values go into the same key, slot of money2/Wallet: an empty one is missing, 'first'
// is there but unfit, and '1' passes.
test.each<[string, string, string | undefined]>([
  ['has no value', '', 'missingKey'],
  ['its field cannot take', 'first', 'unfit'],
  ['its field takes', '1', undefined],
])('a key that %s', (_, value, fault) => {
  // This replaces the master data of GAME completely. Gems is the root that newUserData finds for
  // the money2 service.
  const masterData = { Gems: { model: 'money2/Namespace', bindings: { name: 'static gems' } } }
  const keys = new Map([[KvxPropertyName.trusted('slot'), { kind: 'static' as const, value }]])
  const { keyFaultOf } = newUserData({ request: {}, ...askedOf({ masterData }) })
  expect(keyFaultOf({ model: 'money2/Wallet', master: '', type: 'none', keys })?.kind).toBe(fault)
})

test('a key without a value keeps master data from being made', () => {
  const questions = newMasterData({ request: { location: inShop }, ...askedOf() })
  // keyOfKind('static', []) gives a static key that nobody has filled in yet.
  const answers = { model: questions.firstModel, type: 'none', keys: new Map([[NAME, keyOfKind('static', [])]]) }
  expect(questions.keyFaultOf(answers)).toEqual({ kind: 'missingKey' })
})

// SimpleItem with an empty master takes the proposal, md_Items. Wallet is created without master
// data, so there the chosen type becomes its own mount path.
test.each<[string, Partial<NewUserDataAnswers>, unknown]>([
  ['to the first master data that fits', { model: 'inventory/SimpleItem' }, { linkedMasterResourceId: 'md_Items' }],
  ['to chosen rows where it needs no master data', { type: 'local/dt_Item' }, { ownMountPath: { typeId: 'dt_Item' } }],
])('new player data belongs %s', (_, changed, expected) => {
  const { choiceOf } = newUserData({ request: {}, ...askedOf() })
  const choice = choiceOf({ model: 'money2/Wallet', master: '', type: 'none', keys: NO_KEYS, ...changed })
  expect(choice && resourceOf(choice, choice.mountPath)).toMatchObject(Object(expected))
})

/**
 * Leaves Items out of a copy, so GAME stays whole for the other tests.
 */
const { Items: _, ...withoutItems } = { ...GAME.masterData }

// The earlier package is GAME in each case, so an empty master always proposes md_Items. In the
// second case Coins would fit now, but the answer stays md_Items and is reported missing. In the
// last case nothing fits any more, which is the different fault masterDataAbsent.
test.each<[string, ShortPackage['masterData'], string, unknown]>([
  ['that fits is proposed', GAME.masterData, '', undefined],
  ['that others have deleted is not replaced', { ...withoutItems, Coins: items('Coin') }, '', 'masterDataMissing'],
  ['has to be chosen', GAME.masterData, NO_MASTER, 'masterDataMissing'],
  ['that does not fit is refused', GAME.masterData, 'md_Shop', 'masterDataMissing'],
  ['is not there at all', withoutItems, '', 'masterDataAbsent'],
])('master data %s', (_, masterData, master, fault) => {
  const { masterFaultOf } = newUserData({ request: {}, ...askedOf({ ...GAME, masterData }), pkgThen: askedOf().pkg })
  // No fault at all also compares as undefined, which is what the first case expects.
  expect(masterFaultOf({ model: 'inventory/SimpleItem', master, type: 'none', keys: NO_KEYS })?.kind).toBe(fault)
})
