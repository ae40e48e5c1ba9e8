/*
 * Checks three things against the real catalog: which names sentNamesOf lists for a model, which
 * model a text parameter of an action names, and which property namingProperty picks to name an
 * item. Most cases share one project, in which several resources are made of the same rows or of
 * rows that refer to each other. The guild test builds its own.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { propertyChoices } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { namingProperty, sentNamesOf } from './sent-names.ts'

/**
 * The model whose names are looked for. The tests for namespaces and roles use other locations.
 */
const location = { service: KvxServiceName.trusted('inventory'), modelName: KvxModelName.trusted('SimpleItemModel') }

/**
 * Items and Gears are both of the item model and take their names from row ids, so rows of Item
 * and of Gear count as items. The rate resources differ in the rows they mount: Item, Gear, Offer
 * and Chest. Sales has no mount of its own and takes its rows from Places above it.
 */
const project = buildProject({
  game: {
    types: {
      Item: { properties: { name: 'string' } },
      Gear: { properties: { tradedFor: 'ref Gear' } },
      Offer: { properties: { title: 'string', goods: 'ref Item' } },
      Chest: { properties: { title: 'string' } },
    },
    rows: {
      Gear: { axe: {} },
      Item: { sword: { name: '剣' }, potion: { name: '薬' } },
      Offer: { first: {} },
      Chest: { wooden: {} },
    },
    masterData: {
      Inventory: { model: 'inventory/Namespace', bindings: { name: 'static "inventory"' } },
      Bag: { model: 'inventory/SimpleInventoryModel', parent: 'Inventory', bindings: { name: 'static "bag"' } },
      Items: { model: 'inventory/SimpleItemModel', parent: 'Bag', mount: 'Item', bindings: { name: 'Item.id' } },
      Gears: { model: 'inventory/SimpleItemModel', parent: 'Bag', mount: 'Gear', bindings: { name: 'Gear.id' } },
      Market: { model: 'exchange/Namespace', bindings: { name: 'static "market"' } },
      ItemRates: { model: 'exchange/RateModel', parent: 'Market', mount: 'Item', bindings: { name: 'Item.id' } },
      GearRates: { model: 'exchange/RateModel', parent: 'Market', mount: 'Gear', bindings: { name: 'Gear.id' } },
      OfferRates: { model: 'exchange/RateModel', parent: 'Market', mount: 'Offer', bindings: { name: 'Offer.id' } },
      Shop: { model: 'showcase/Namespace', bindings: { name: 'static "shop"' } },
      Window: { model: 'showcase/Showcase', parent: 'Shop', bindings: { name: 'static "window"' } },
      Places: {
        model: 'showcase/DisplayItem',
        parent: 'Window.displayItems.0',
        mount: 'Item',
        bindings: { displayItemId: 'Item.id' },
      },
      Sales: { model: 'showcase/SalesItem', parent: 'Places.salesItem.0', bindings: { name: 'Item.id' } },
      ChestRates: { model: 'exchange/RateModel', parent: 'Market', mount: 'Chest', bindings: { name: 'Chest.id' } },
    },
  },
})
const bound = requirePackage(project, PackageId.trusted('game'))

// The names come from two resources and are sorted together, which puts axe from Gears before the
// rows of Item. Gear has no text property, so the texts of axe are empty.
test('items are listed by the names under which they are sent, with the texts of their rows', () => {
  expect(sentNamesOf({ project, pkg: bound.pkg, catalog, location })).toEqual([
    { name: 'axe', texts: '' },
    { name: 'potion', texts: '薬' },
    { name: 'sword', texts: '剣' },
  ])
})

// Market and Shop are namespaces too, but of other services, so they don't appear. The name of
// Inventory is fixed and no row stands behind it, hence the empty texts.
test('namespaces are listed, too', () => {
  const namespaces = { ...location, modelName: KvxModelName.trusted('Namespace') }
  expect(sentNamesOf({ project, pkg: bound.pkg, catalog, location: namespaces })).toEqual([
    { name: 'inventory', texts: '' },
  ])
})

// Both roles lie two levels below their namespace, so this also shows that the search goes down
// from the root resource to what is nested in it.
test('the roles of a guild are listed although no key carries their names', () => {
  const guilds = buildProject({
    core: {
      masterData: {
        Guilds: namedResource('guild/Namespace', 'guilds'),
        Guild: namedResource('guild/GuildModel', 'clan', 'Guilds'),
        Master: namedResource('guild/RoleModel', 'master', 'Guild'),
        Member: namedResource('guild/RoleModel', 'member', 'Guild'),
      },
    },
  })
  const { pkg } = requirePackage(guilds, PackageId.trusted('core'))
  const roles = { service: KvxServiceName.trusted('guild'), modelName: KvxModelName.trusted('RoleModel') }
  expect(sentNamesOf({ project: guilds, pkg, catalog, location: roles }).map(({ name }) => name)).toEqual([
    'master',
    'member',
  ])
})

// An undefined model means that the text is not taken for the name of any model. The path
// entryModelNames[0] shows that an element of a list is recognised like a plain parameter.
test.each([
  ['KvxInventory:ConsumeSimpleItemsByUserId', 'inventoryName', 'SimpleInventoryModel'],
  ['KvxInventory:ConsumeSimpleItemsByUserId', 'namespaceName', 'Namespace'],
  ['KvxInventory:AcquireBigItemByUserId', 'itemName', 'BigItemModel'],
  ['KvxDictionary:AddEntriesByUserId', 'entryModelNames[0]', 'EntryModel'],
  ['KvxMoney2:VerifyReceiptByUserId', 'contentName', 'StoreContentModel'],
  ['KvxInventory:AcquireItemSetByUserId', 'itemSetName', undefined],
  ['KvxInbox:OpenMessageByUserId', 'messageName', undefined],
])('in %s the text %s is a name of %s', (actionName, name, modelName) => {
  const path = BindingParameterPath.trusted(name)
  const type = { kind: 'primitive', primitiveType: 'string' } as const
  const holder = { actionName: UnverifiedKvxActionName(actionName) }
  expect(namedModelAt({ path, type }, holder, catalog)?.modelName).toBe(modelName)
})

// ItemRates and Items share the rows of Item, and Items is named by Item.id, so id wins over the
// text property name. When the item is taken, that way is closed and a reference to Item or Gear
// is needed: Item has none, while Gear has tradedFor. Offer rows name no item themselves, so goods
// is found even when nothing is taken. Chest has only a title.
test.each([
  ['the id, where the rows are the items, though they have a name', 'ItemRates', false, 'id'],
  ['the id, also where the rows are those of the resource above', 'Sales', false, 'id'],
  ['nothing where a player would pay a sword for a sword', 'ItemRates', true, undefined],
  ['what the rows say that they are traded for', 'GearRates', true, 'tradedFor'],
  ['a reference to an item', 'OfferRates', false, 'goods'],
  ['nothing where no property holds one', 'ChestRates', false, undefined],
])('an item is named by %s', (_, name, isTaken, expected) => {
  // Stops with a clear message when a name in the table has no resource, and leaves a defined
  // value for the calls below.
  const resource =
    bound.pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${name}`)) ?? expect.fail('the rates are there')
  // The same field is asked about for every resource, Sales included. namingProperty sees only the
  // choices that come from it, not the field.
  const field = {
    path: BindingParameterPath.trusted('acquireCounts[0].itemName'),
    type: { kind: 'keyRef', targetModel: location.modelName, targetKeyType: 'string' } as const,
    fillsModelRow: false,
  }
  // Both calls must get the same resource: namingProperty counts the steps up to the mount from it
  // and compares them with the scopes of the choices.
  const asking = { resource, bound }
  expect(namingProperty({ location, catalog, isTaken }, propertyChoices(field, asking), asking)?.propertyName).toBe(
    expected,
  )
})
