/*
 * Feeds small package specs to the build and compares the words of its errors with what a script
 * writer should read. Each case of the table changes a minimal package called `goods` in one or
 * more wrong ways and lists the texts expected for it. Two further tests build valid packages and
 * look at the ids of their resources: they have to stay the same between builds with different
 * neighbours, and differ between equal children of different parents.
 */
import { expect, test } from 'vitest'
import { asWritten } from '#cli/dsl/module/as-written.ts'
import { createDslModule } from '#cli/dsl/module/dsl-module.ts'
import type { PackageDefinition } from '#cli/dsl/records/package-definition.ts'
import { Result } from '#core/values/result.ts'
import type { MasterData } from '#dsl/index.d.ts'
import rolesSurface from '#fixtures/dsl-scripts/surfaces/roles.json' with { type: 'json' }
import { realCatalog } from '#fixtures/real-catalog.ts'
import { describeBuildError } from './build-error-words.ts'

const dsl = createDslModule(realCatalog)
const { Bind, Prop, Source, UiItem, UiSource } = dsl

type Spec = Parameters<typeof dsl.definePackage>[0]

/**
 * Supplies the id and version that the cases leave out; the spec is spread last, so a case could
 * replace them. `asWritten` gives the result the type `PackageDefinition`, on which `build` can be
 * called.
 */
const build = (spec: Partial<Spec>) => {
  const definition = dsl.definePackage({ id: 'goods', version: '1.0.0', ...spec })
  return asWritten<PackageDefinition>(definition).build()
}
/**
 * A build that succeeds gives an empty list, so a case whose mistake goes unnoticed fails on the
 * comparison instead of throwing.
 */
const problemsOf = (spec: Partial<Spec>): readonly string[] => {
  const built = build(spec)
  return built.kind === 'failure' ? built.error.map(describeBuildError) : []
}

const Item = dsl.defineDomainType('Item', { properties: { name: Prop.string(), stack: Prop.int64() } })
/**
 * Comes from the surface of the package `roles`, which `goods` does not declare by default. A case
 * that refers to this type without `dependencies` therefore provokes the error about a missing
 * package.
 */
const Role = dsl.dependency(rolesSurface).type('Role')
/**
 * `more` is spread last, so its `bindings` replace the default ones entirely. Its type is plain
 * `object`, which lets the cases hand over malformed bindings without a cast.
 */
const namespace = (name: string, more: object = {}): MasterData =>
  dsl.defineMasterData({
    model: { service: 'inventory', modelName: 'Namespace' },
    bindings: { name: Bind.static(name) },
    ...more,
  })
/**
 * `Chest` below already holds this schema in a list, so a second type that does the same, such as
 * `Bag` in the table, is enough to attach it twice.
 */
const Slot = dsl.defineInlineSchema('Slot', { properties: { item: Prop.string() } })
const Chest = dsl.defineDomainType('Chest', { properties: { slots: Prop.list(Slot) } })
const take = dsl.defineActionTransform('take', {
  category: 'consume',
  parameters: { item: { type: Prop.string() } },
  outputs: [],
})
/**
 * The object has to exist before it can contain itself, hence the second statement. Used as a
 * binding it is a nested object without end, and the error has to name the path `circular.self`
 * instead of recursing.
 */
const circular: { self?: object } = {}
circular.self = circular

// A row holds a title, the changes to the spec and the expected texts: strings must match exactly,
// patterns only in part. The casts to `never` let through what the types would refuse, so that the
// checks at run time are reached. Texts stand in the order in which problems are gathered, which
// need not be that of the spec: the missing parent of the first resource is told after the unknown
// models of the later ones. `Guild` refers to `Role` twice, yet only `Guild.master` is expected,
// since an undeclared package is told once.
test.each<[string, Partial<Spec>, readonly (string | RegExp)[]]>([
  [
    'itself as dependency',
    { dependencies: { goods: '*' } },
    ['the package depends on itself: take "goods" out of its dependencies'],
  ],
  [
    'a misspelt member and a misspelt property',
    {
      domainTypes: [
        dsl.defineDomainType('Item', {
          properties: { stack: Prop.int64() },
          sort: { key: 'stak' as never },
          singleEntri: true,
        } as never),
      ],
    },
    [/domainTypes.Item.singleEntri/, 'sort.key: "stak" is not a property of "Item" (properties: stack)'],
  ],
  [
    'two types with one name',
    { domainTypes: [Item, dsl.defineDomainType('Item', { properties: {} })] },
    ['the package has another type called "Item": give one of them another name'],
  ],
  [
    'a property called id',
    { domainTypes: [dsl.defineDomainType('Item', { properties: { id: Prop.string() } })] },
    ['no property can be called "id": each row of "Item" has one by itself'],
  ],
  [
    'a reference to a type that the package does not list',
    { domainTypes: [dsl.defineDomainType('Shop', { properties: { sells: Prop.ref(Item), buys: Prop.ref('Itm') } })] },
    [
      'Shop.sells refers to "Item", which is not among the domainTypes of the package',
      'Shop.buys refers to "Itm", which is not among the domainTypes of the package',
    ],
  ],
  [
    'a package that is named and not declared, once',
    {
      domainTypes: [dsl.defineDomainType('Guild', { properties: { master: Prop.ref(Role), member: Prop.ref(Role) } })],
    },
    ['"roles" is missing, which Guild.master needs: add "roles" with its version, such as "*"'],
  ],
  [
    'the records of one list in two places',
    { domainTypes: [Chest, dsl.defineDomainType('Bag', { properties: { slots: Prop.list(Slot) } })] },
    [/Inline schema "Slot" is attached to more than one host property/],
  ],
  [
    'two rows with one id, a value that JSON cannot write, and an id inside a list',
    {
      domainTypes: [Item, Chest],
      instances: [
        dsl.row(Item, 'gold', {}),
        dsl.row(Item, 'gold', {}),
        dsl.row(Item, 'horn', { stack: Number.NaN }),
        dsl.row(Chest, 'first', { slots: [{ id: 'a' } as never] }),
      ],
    },
    [
      /two rows of Item have the id gold/,
      /instance "horn" value "stack": holds something that JSON cannot write/,
      /element 0: owned element id is derived and cannot be stored/,
    ],
  ],
  [
    'changes of a row that the package writes itself',
    { domainTypes: [Item], instances: [dsl.overlayRow(Item, 'gold', { suppressed: true })] },
    ['"Item" belongs to this package: write its row "gold" with row(), not overlayRow()'],
  ],
  [
    'bindings that are none',
    { masterDataResources: [namespace('a', { bindings: { description: 5, counts: [{}], circular } })] },
    [
      /"description": expected BindingDirective or nested object$/,
      /"counts": .* "counts\[0\]"$/,
      /"circular.self": circular object/,
    ],
  ],
  [
    'a parent that is not there, and a model that nobody knows',
    {
      domainTypes: [Item],
      masterDataResources: [
        namespace('a', { bindings: { name: Bind.domainProperty(Source.parent(Source.direct(Item, 'name'))) } }),
        dsl.defineMasterData({ model: { service: 'inventory', modelName: 'Bag' } }),
        dsl.defineMasterData({ model: { service: 'inventory', modelName: 'ItemModell' } }),
        dsl.defineMasterData({ model: { service: 'shop', modelName: 'Namespace' } }),
      ],
    },
    [
      /Unknown model: inventory\/Bag \(models: .*\bItemModel\b.*\)$/,
      /Unknown model: inventory\/ItemModell\. Did you mean ItemModel\?$/,
      /Unknown model: shop\/Namespace \(services: .*\bexchange\b.*\)$/,
      'the binding "name" reads a resource above this one, and there is none',
    ],
  ],
  [
    'a list as parameter of a transform',
    {
      actionTransforms: [
        dsl.defineActionTransform('give', {
          category: 'acquire',
          parameters: { items: { type: Prop.list(Prop.string()) } },
          outputs: [],
        }),
      ],
    },
    ['the parameter "items" of "give" cannot be a list<primitive>'],
  ],
  [
    'a transform that the package does not list, called with an argument that it does not take',
    {
      masterDataResources: [
        namespace('a', { actionProgram: dsl.transformProgram(take, { itm: Bind.static('gold') } as never) }),
      ],
    },
    [
      /^actionProgram: ActionTransform "take" is not among the actionTransforms of the package/,
      /has no parameter "itm" \(parameters: item\)/,
    ],
  ],
  [
    'player data with what only master data has',
    {
      userDataResources: [
        dsl.defineUserData({
          model: { service: 'inventory', modelName: 'Inventory' },
          bindings: { inventoryName: Bind.resourceKey() as never },
        }),
      ],
    },
    [/"inventoryName": "resourceKey" binding is not valid on user-data resources/],
  ],
  [
    'UI components for a type twice, and texts that differ in their placeholders',
    {
      domainTypes: [Item],
      uiComponents: [
        dsl.defineUiComponent(Item, {
          items: [
            UiItem.label('ItemName', { source: UiSource.prop('nam') }),
            UiItem.templateLabel('ItemCount', {
              template: { en: '{n} left', ja: '残り' },
              sources: { n: UiSource.prop('stack') },
            }),
          ],
        }),
        dsl.defineUiComponent(Item, { items: [] }),
      ],
    },
    [
      'UiSource.prop("nam") of UI item "ItemName" is not a property of "Item" (properties: name, stack)',
      'UI item "ItemCount": the template in "ja" lacks {n}, which others have',
      '"Item" has another UI component: put the items of both into one',
    ],
  ],
])('%s: told', (_, spec, expected) => {
  // The whole array is compared, so an additional, repeated or reordered problem fails the case
  // too. Strings stay as they are and patterns become asymmetric matchers, which `toEqual` accepts
  // as elements.
  const problems = problemsOf(spec)
  expect(problems).toEqual(expected.map((text) => (typeof text === 'string' ? text : expect.stringMatching(text))))
})

test('resources keep their ids when others are put before them or around others', () => {
  // Runs a build of its own for each call and maps the bindings of each resource, as JSON text, to
  // its id. The bindings serve as key because they tell `bag` from `armory` independently of
  // position.
  const idsOf = (...masterDataResources: readonly MasterData[]) =>
    new Map(
      Result.unwrap(build({ masterDataResources })).masterDataResources.map(({ dto }) => [
        JSON.stringify(dto.declaredBindings),
        dto.id,
      ]),
    )
  const alone = idsOf(namespace('bag'))
  const withOthers = idsOf(namespace('armory'), namespace('bag'))
  // The pair of bindings and id from the build with `bag` alone must occur unchanged in the second
  // build, where `armory` stands before it.
  expect([...withOthers]).toEqual(expect.arrayContaining([...alone]))
  // Rules out that the ids are stable merely because both resources share one.
  expect(new Set(withOthers.values()).size).toBe(2)
})

test('the same player data below two others has two ids', () => {
  // Each call makes a `Mold` with a `Form` below it, and the two forms are written identically.
  // Two molds and two forms must give four ids; if the id of a form did not depend on its parent,
  // the set would hold three.
  const mold = (name: string) =>
    dsl.defineUserData({
      model: { service: 'formation', modelName: 'Mold' },
      bindings: { name: Bind.static(name) },
      children: [dsl.defineUserData({ model: { service: 'formation', modelName: 'Form' } })],
    })
  const { userDataResources } = Result.unwrap(build({ userDataResources: [mold('a'), mold('b')] }))
  expect(new Set(userDataResources.map(({ dto }) => dto.id)).size).toBe(4)
})
