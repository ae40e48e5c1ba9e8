/*
 * Runs the creation of resources against the real catalog: which models a place offers, which
 * names the keys get, what a save would say to a built resource, and which player data is planned
 * or offered first. The tests at the top share one small project whose resources read no rows.
 * Those that need types or rows build a project of their own, so the shared one stays as it is.
 */
import { expect, test } from 'vitest'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog, catalogModel } from '#fixtures/real-catalog.ts'
import { judgeNewResource } from './judge-new-resource.ts'
import { chosenKeys, proposeKeys } from './key-proposals.ts'
import { buildNewResource } from './new-resource.ts'
import { offeredModelsAt } from './offered-models.ts'
import { offeredUserData, planUserDataResourceCreation } from './user-data-plan.ts'

/**
 * Inventory, Bag and Coin form one chain, each with a static name. Their order counts, because a
 * test below picks the namespace by its position.
 */
const project = buildProject({
  game: {
    masterData: {
      Chat: { model: 'chat/Namespace', bindings: { name: 'static chat' } },
      Inventory: { model: 'inventory/Namespace', bindings: { name: 'static inventory' } },
      Bag: { model: 'inventory/SimpleInventoryModel', parent: 'Inventory', bindings: { name: 'static bag' } },
      Coin: { model: 'inventory/SimpleItemModel', parent: 'Bag.simpleItemModels.0', bindings: { name: 'static coin' } },
    },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('game'))
/**
 * The builder makes the ids from the short names, so "Bag" has the id "md_Bag". A name that the
 * project lacks gives an id too, which a test below uses for master data that is gone.
 */
const idOf = (name: string) => MasterDataResourceId.trusted(`md_${name}`)
const scope = { project, pkg, catalog }

test('below a namespace the models stand first that leave the fewest values to fill in', () => {
  const offered = offeredModelsAt({ kind: 'directChild', parentResourceId: idOf('Inventory') }, scope)
  // The comparison includes the order. Models with equally many open values keep the order of the
  // catalog, as the sort is stable.
  expect(Result.unwrap(offered).map(({ model }) => model.name)).toEqual([
    'SimpleInventoryModel',
    'BigInventoryModel',
    'InventoryModel',
  ])
  // In a list only the models of that very field count, not all that the service has.
  const items = offeredModelsAt(
    { kind: 'arrayChild', parentResourceId: idOf('Bag'), arrayProperty: KvxPropertyName.trusted('simpleItemModels') },
    scope,
  )
  expect(Result.unwrap(items).map(({ model }) => model.name)).toEqual(['SimpleItemModel'])
})

test('a second namespace of a service gets another name', () => {
  const { keys } = catalogModel('inventory/Namespace')
  const location = { service: KvxServiceName.trusted('inventory'), modelName: KvxModelName.trusted('Namespace') }
  // Nothing stands above, so the name starts from the service, "inventory". The shared project has
  // a namespace with that static name, hence the 2.
  const proposed = proposeKeys({ keys, location, structure: project.structure })
  expect([...proposed.values()]).toEqual([{ kind: 'static', value: 'inventory2' }])
})

// The name is the model's without "Model", its first letter lowered. InventoryModel would become
// "inventory", which the namespace above has already, so it gets "main" in front: "mainInventory".
test.each([
  ['inventory/SimpleInventoryModel', 'simpleInventory'],
  ['inventory/InventoryModel', 'mainInventory'],
])('below the namespace "inventory", %s gets a name that can be told from it', (path, value) => {
  const { keys, serviceName: service, name: modelName } = catalogModel(path)
  // Position 1 is Inventory. Bag stays out, since the new resource is to stand beside it.
  const above = pkg.masterDataResources.toArray().slice(1, 2)
  const proposed = proposeKeys({ keys, location: { service, modelName }, structure: project.structure, above })
  expect([...proposed.values()]).toEqual([{ kind: 'static', value }])
})

test('a key whose property was deleted meanwhile is open again, and no other takes its place', () => {
  const stored = buildProject({ game: { types: { Item: { properties: { code: 'string' } } } } })
  const bound = requirePackage(stored, PackageId.trusted('game'))
  const { keys, location } = catalogModel('inventory/SimpleItemModel')
  const mountPath = MountPath.local(DomainTypeId.trusted('dt_Item'))
  const properties = getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location, keys })
  const proposed = proposeKeys({ keys, location, structure: stored.structure, properties })
  // The choice replaces the proposal under the same field before deleted properties are filtered
  // out. A dropped choice therefore leaves the key without a state and does not bring the proposal
  // back. The size tells how many keys are still decided.
  const nameFrom = (id: string) => {
    const chosen = { kind: 'domainProperty', propertyId: PropertyId.trusted(id) } as const
    return chosenKeys(proposed, new Map([[KvxPropertyName.trusted('name'), chosen]]), properties).size
  }
  expect([nameFrom('prop_code'), nameFrom('prop_gone')]).toEqual([1, 0])
})

// The key evaluation lets the text "abc" through, and only the judgement objects to it. The
// objection is a kind of outcome, not a failed Result, so unwrapping works for both built cases.
test.each([
  ['abc', 'bindingFailure'],
  ['7', 'admitted'],
  ['', undefined],
])('a category of messages with the number "%s"', (value, expected) => {
  const built = buildNewResource({
    catalog,
    place: { kind: 'directChild', parentResourceId: idOf('Chat') },
    location: { service: KvxServiceName.trusted('chat'), modelName: KvxModelName.trusted('CategoryModel') },
    keys: new Map([[KvxPropertyName.trusted('category'), { kind: 'static', value }]]),
  })
  // Without ready keys nothing is built and there is nothing to judge; then undefined itself is
  // compared.
  expect(built && Result.unwrap(judgeNewResource(built, scope)).kind).toBe(expected)
})

test.each([
  ['without its master data', 'inventory/SimpleItem', undefined, { kind: 'blocked', reason: 'masterDataMissing' }],
  ['of other master data', 'inventory/SimpleItem', 'Bag', { kind: 'blocked', reason: 'masterDataUnfit' }],
  ['of master data that is gone', 'inventory/SimpleItem', 'Gone', { kind: 'blocked', reason: 'masterDataUnfit' }],
  ['whose master data fills all keys', 'inventory/SimpleItem', 'Coin', { kind: 'ready', keys: [] }],
])('player data %s', (_, model, master, expected) => {
  // No id at all and an id that leads nowhere are different cases: the first is
  // "masterDataMissing", the second "masterDataUnfit".
  const linkedMasterResourceId = master === undefined ? undefined : idOf(master)
  expect(
    planUserDataResourceCreation({ model: catalogModel(model), linkedMasterResourceId, pkg, catalog }),
  ).toMatchObject(expected)
})

test('player data is first offered for master data that has none yet', () => {
  // One resource that reads all rows of the type and takes its name from their ids.
  const items = (type: string) => ({
    model: 'inventory/SimpleItemModel',
    parent: 'Bag.simpleItemModels.0',
    mount: type,
    bindings: { name: `${type}.id` },
  })
  const offeredWith = (userData: ShortPackage['userData']) => {
    const types = { Currency: {}, Item: {} }
    const masterData = {
      Inventory: { model: 'inventory/Namespace', bindings: { name: 'static inventory' } },
      Bag: { model: 'inventory/SimpleInventoryModel', parent: 'Inventory', bindings: { name: 'static bag' } },
      Money: items('Currency'),
      Goods: items('Item'),
    }
    const present = requirePackage(buildProject({ game: { types, masterData, userData } }), PackageId.trusted('game'))
    const [first] = offeredUserData({ pkg: present.pkg, catalog }, idOf('Inventory'))
    // Only the first model and its first master data are looked at. An empty offer gives two
    // undefined values, so the comparison fails instead of the access.
    return [first?.model.name, first?.masters[0]?.id]
  }
  const held = (master: string) => ({ model: 'inventory/SimpleItem', master })
  expect(offeredWith({})).toEqual(['SimpleItem', 'md_Money'])
  // Gold holds Money, so Goods moves to the front under the same model. Once both are held, no
  // item is left without player data, and the inventory model comes first with Bag.
  expect(offeredWith({ Gold: held('Money') })).toEqual(['SimpleItem', 'md_Goods'])
  expect(offeredWith({ Gold: held('Money'), Owned: held('Goods') })).toEqual(['SimpleInventory', 'md_Bag'])
})
