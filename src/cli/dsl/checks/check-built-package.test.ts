/*
 * Builds packages that each break one rule and checks the finding that comes back. The shared
 * definitions at the top are sound by themselves; each case adds the one thing that is wrong.
 * Errors are expected as the value of `build()`, not as something thrown while the package is
 * being defined. Every expected error list holds a single entry, and the matcher compares the
 * length of arrays, so a second finding caused by the first would fail the test.
 */
import { expect, test } from 'vitest'
import { asWritten } from '#cli/dsl/module/as-written.ts'
import { createDslModule } from '#cli/dsl/module/dsl-module.ts'
import type { PackageDefinition } from '#cli/dsl/records/package-definition.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'

/**
 * The real catalog is used, so the services, models and fields named in the cases are checked
 * against actual models.
 */
const { Bind, Prop, Source, defineDomainType, defineMasterData, definePackage, defineUserData, row } =
  createDslModule(realCatalog)

type Spec = Parameters<typeof definePackage>[0]

/**
 * The type that most cases build on. `level` is a plain number, which makes it the wrong target
 * for a list of records in the last case of the table.
 */
const Hero = defineDomainType('Hero', {
  properties: { nick: Prop.string(), level: Prop.int32(), rival: Prop.ref('Hero') },
})
const Levels = defineDomainType('Levels', { singleEntry: true, properties: {} })
const zuqFormat = 'zuq:kvx:{region}:{ownerId}:formation:{namespaceName}:user:{userId}:mold:{moldModelName}'
/**
 * `more` is spread last, so a case can replace the mount as well as add bindings.
 */
const mold = (more: object) =>
  defineUserData({ model: { service: 'formation', modelName: 'Mold' }, mount: Hero, ...more })
/**
 * Serves as the mounted resource, as the target of an action, and as an array element of the wrong
 * model.
 */
const bag = defineMasterData({ model: { service: 'inventory', modelName: 'InventoryModel' } })
/**
 * Takes the two names that can be wrong, one for each case: `targetInventory` is no field of the
 * model, and `itemName` is no key of the mounted bag. The other argument is right each time, so
 * only one check can fail.
 */
const rate = (parameterName: string, sourceKeyName: string) => ({
  masterDataResources: [
    bag,
    defineMasterData({
      model: { service: 'enhance', modelName: 'RateModel' },
      zuqFieldMounts: [
        { parameterName, mountedResource: bag, keyMappings: [{ zuqKeyName: 'inventoryName', sourceKeyName }] },
      ],
    }),
  ],
})

test.each([
  ['Unit', 'max_hp', 'max_hp in Unit: Names of properties consist of letters from A to Z and digits. Use maxHp.'],
  ['unit', 'price', 'unit: Type names begin with a capital letter. Use Unit.'],
])('a type %s with the property %s is refused by its name alone, whatever builds on it', (type, property, message) => {
  // In the first row only the property name is wrong, in the second only the type name.
  const Unit = defineDomainType(type, { properties: { [property]: Prop.int32() } })
  // Master data and player data both rest on the refused type. They are here to show that they add
  // no findings of their own.
  const units = defineMasterData({
    model: { service: 'inventory', modelName: 'Namespace' },
    mount: Unit,
    bindings: { name: Bind.domainProperty(Unit, 'id') },
  })
  const definition = definePackage({
    id: 'units',
    version: '1.0.0',
    domainTypes: [Unit],
    masterDataResources: [units],
    userDataResources: [mold({ mount: Unit })],
  })
  const built = asWritten<PackageDefinition>(definition).build()
  // The message ends with a name to use instead: maxHp for max_hp, and Unit for unit.
  expect(built).toMatchObject({ kind: 'failure', error: [{ kind: 'restoreFailure', message }] })
})

test.each([
  ['Buy', 'Exchange', /^Exchange in Hero: A targetActionKey names the service, the model/],
  ['buy it', 'KvxExchange:RateModel:Exchange', /^buy it in Hero: Names of methods/],
])('the method "%s", which does "%s", is refused with what such a name is made of', (method, targetActionKey, told) => {
  // Each row has one bad half: `Buy` is a good name with an incomplete action key, and `buy it` is
  // a bad name with a complete one.
  const delegatedActions = { [method]: { targetResource: bag, targetActionKey } }
  const definition = definePackage({
    id: 'heroes',
    version: '1.0.0',
    domainTypes: [defineDomainType('Hero', { properties: {}, delegatedActions })],
    masterDataResources: [bag],
  })
  const message = expect.stringMatching(told)
  expect(asWritten<PackageDefinition>(definition).build()).toMatchObject({ error: [{ message }] })
})

// Each row has a title, the parts of the package that differ from the default, and the finding. A
// row gives a pattern where the finding is a schema validation whose message matters, and an
// object where the kind and its fields do.
test.each<[string, Partial<Spec>, object | RegExp]>([
  [
    'a key in a type with one row',
    {
      domainTypes: [
        defineDomainType('Key', { singleEntry: true, properties: { a: Prop.string() }, compositeKey: ['a'] }),
      ],
    },
    { kind: 'invalidCompositeKey', typeName: 'Key', reason: 'conflictsWithSingleEntry' },
  ],
  [
    'a key that holds a member twice',
    {
      domainTypes: [
        defineDomainType('Key', { properties: { a: Prop.string().masterData() }, compositeKey: ['a', 'a'] }),
      ],
    },
    { kind: 'invalidCompositeKey', typeName: 'Key', reason: 'duplicate', member: expect.any(String) },
  ],
  [
    'the only row of a type under another id',
    { domainTypes: [Levels], instances: [row(Levels, 'first', {})] },
    { kind: 'singleEntryInstanceIdMismatch', instanceId: 'first', typeName: 'Levels', expectedId: 'Levels' },
  ],
  [
    'elements of another model than the field takes',
    {
      masterDataResources: [
        defineMasterData({
          model: { service: 'mission', modelName: 'MissionGroupModel' },
          arrayChildren: { tasks: [bag] },
        }),
      ],
    },
    {
      kind: 'arrayElementLocationMismatch',
      location: 'inventory::InventoryModel',
      expectedLocation: 'mission::MissionTaskModel',
    },
  ],
  [
    'a resource name that no field has',
    rate('targetInventory', 'inventoryName'),
    /zuqFieldMount parameterName is not a property of enhance\/RateModel/,
  ],
  [
    'a key that the mounted resource does not have',
    rate('targetInventoryModelId', 'itemName'),
    /sourceKeyName "itemName" is not a key of mounted resource "md_/,
  ],
  [
    'a key of player data that is none',
    {
      userDataResources: [mold({ bindings: { capacity: Bind.domainPropertyKey(Source.direct(Hero, 'nick'), ':a') } })],
    },
    /domainPropertyKey parameter "capacity" is not a parentKeys\/keys field of formation\/Mold/,
  ],
  [
    'a resource name taken apart into the id of the row itself',
    {
      userDataResources: [
        mold({
          zuqRefBindings: [
            {
              parameterName: 'moldId',
              zuqFormat,
              keyMappings: [{ extractedKeyName: 'moldModelName', target: Hero, targetKeyProperty: 'id' }],
            },
          ],
        }),
      ],
    },
    /the key maps onto the id of "Hero" itself, which a load never rewrites/,
  ],
  [
    'models read into a property that lists no records',
    {
      userDataResources: [
        defineUserData({
          model: { service: 'formation', modelName: 'Form' },
          modelArrayDecodeBindings: [
            { parameterName: 'slots', target: Hero, targetListProperty: 'level', fieldMappings: {} },
          ],
        }),
      ],
    },
    /targetPropertyId "prop_\w+" is not a list<inline> property/,
  ],
])('%s', (_, spec, expected) => {
  // The spread comes last, so a row with its own `domainTypes` replaces Hero instead of adding to
  // it. Rows that leave them out get Hero, which their resources mount or point at.
  const definition = definePackage({ id: 'heroes', version: '1.0.0', domainTypes: [Hero], ...spec })
  const built = asWritten<PackageDefinition>(definition).build()
  // A bare pattern is widened to a whole finding, so the kind is checked along with the message.
  const finding =
    expected instanceof RegExp ? { kind: 'schemaValidation', message: expect.stringMatching(expected) } : expected
  expect(built).toMatchObject({ kind: 'failure', error: [finding] })
})
