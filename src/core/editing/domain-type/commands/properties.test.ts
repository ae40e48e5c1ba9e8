/*
 * Runs the commands that create and remove types and that add, change, reorder and remove
 * properties on small projects, and compares the packages or the refusals that come out. Short
 * command factories fix the type and derive IDs from names, so that a test spells out only what
 * differs. One helper applies commands one after the other to a package and gives the project;
 * another gives the result of a single command, refusals included. Many tests start from the same
 * game project, so a command must never change the project that it is given.
 */
import { describe, expect, test } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { PropertyTypeInput } from '#core/model/domain-types/properties/property-type-input.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { storedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { createDomainTypeInPackage, removeDomainTypeInPackage } from './create-domain-type.ts'
import {
  addPropertyInPackage,
  type NewProperty,
  type PropertyUpdate,
  removeOldValuesInPackage,
  removePropertyInPackage,
  reorderPropertiesInPackage,
  updatePropertyInPackage,
} from './properties.ts'

/**
 * Awaited at the top of the module, so that errorLine can be called inside the tests without
 * waiting.
 */
const translations = await strictTranslator('en')
const { errorLine } = errorWordingIn({ translations, names: createFindingNames(translations) })

const typeId = DomainTypeId.trusted('dt_Item')
/**
 * Projects from buildProject follow the same pattern: price has the ID prop_price. Sort keys and
 * expected values may therefore spell the ID out.
 */
const idOf = (name: string) => PropertyId.trusted(`prop_${name}`)
const pathOf = (name: string) => [idOf(name)] as const

const create = (name: string) => createDomainTypeInPackage({ id: DomainTypeId.trusted('dt_New'), name })
/**
 * The further members are spread last and may replace the ID. With add('price', { id: idOf('new')
 * }) the name is taken but the ID is free, so that only the name can be the reason for a refusal.
 */
const add = (name: string, more: Partial<NewProperty> = {}) =>
  addPropertyInPackage({ typeId, property: { id: idOf(name), name, ...more } })
const update = (name: string, change: PropertyUpdate) =>
  updatePropertyInPackage({ typeId, propertyId: idOf(name), update: change })
const order = (...names: readonly string[]) => reorderPropertiesInPackage({ typeId, newOrder: names.map(idOf) })

/**
 * Reads what one package declares itself, not what the type resolves to: an overlay shows its own
 * properties and none that it inherits. A missing package or type throws with the ID, so that a
 * wrong setup is not taken for a wrong result.
 */
const declaredIn = (project: Project, packageId = 'game', id = typeId) => {
  const type = project.getPackage(PackageId.trusted(packageId))?.domainTypes.get(id)
  if (type === undefined) throw new Error(`no type ${id}`)
  return DomainType.toSnapshotDto(type)
}

/**
 * The order of the properties counts, because tests reach them by position: declared[2] is rewards
 * and declared[3] is note. Each has a form of its own (a number that is also the sort key, a
 * choice, a list of elements with a key, a plain text), and the row has a value for three of them.
 * Shop is what remains when Item is removed.
 */
const game = buildProject({
  game: {
    types: {
      Item: {
        properties: {
          price: 'int32',
          kind: 'enum common rare',
          rewards: { elements: { code: 'string' }, key: ['code'] },
          note: 'string',
        },
        sort: { key: 'prop_price', direction: 'desc' },
      },
      Shop: {},
    },
    rows: { Item: { sword: { price: 5, kind: 'rare', rewards: [{ code: 'a' }] } } },
  },
})

describe('a new type', () => {
  test('needs nothing but a name', () => {
    // The name is typed in full-width letters with a space on either side. Both have to be brought
    // into plain form before the name is checked, or this would be refused like the names below.
    const project = afterPackageCommands(game, 'game', create(' Ｑｕｅｓｔ '))
    expect(declaredIn(project, 'game', DomainTypeId.trusted('dt_New'))).toMatchObject({
      kind: 'local',
      name: 'Quest',
      declared: [],
    })
  })

  // A suggestion has to be free as well as well-formed: item would become Item, which the project
  // has, and so becomes Item2. From 個数 no name can be made, so that the line points to the
  // description instead, and only that part of it is compared.
  test.each([
    ['questReward', 'Type names begin with a capital letter. Use QuestReward.'],
    ['Quest reward', 'Names of types consist of letters from A to Z and digits. Use QuestReward.'],
    ['item', 'Type names begin with a capital letter. Use Item2.'],
    ['Item', 'There is already a type called Item. Use Item2.'],
    ['個数', expect.stringContaining('set it under "Description"')],
    [' ', 'A name or ID is missing. Enter one.'],
  ])('called %j is refused with a name that is free', (name, line) => {
    const refused = runPackageCommand(game, 'game', create(name))
    expect(refused).toMatchObject({ kind: 'failure', error: { field: 'name' } })
    // One row expects a stringContaining matcher, which toEqual evaluates and toBe would compare
    // by identity. Should the command succeed, the left side is false and equals no line.
    expect(refused.kind === 'failure' && errorLine(refused.error)).toEqual(line)
  })

  test('goes with its rows', () => {
    const [pkg] = afterPackageCommands(game, 'game', removeDomainTypeInPackage(typeId))
    expect(pkg?.domainTypes.size).toBe(1)
    expect(pkg?.authoredInstances.isEmpty).toBe(true)
  })
})

describe('a new property', () => {
  test('is an optional text that is bound to nothing', () => {
    // Compares the whole declaration with toEqual, so that a further member with a value, such as
    // a label, would fail the test. The later tests of bindings look at single members only.
    expect(declaredIn(afterPackageCommands(game, 'game', add('title'))).declared.at(-1)).toEqual({
      id: 'prop_title',
      name: 'title',
      type: { kind: 'primitive', primitiveType: 'string' },
      requirement: { kind: 'never' },
      bindingHint: 'none',
    })
  })

  test('is bound to what can carry its type', () => {
    // Without a binding in the command, the usual none gives way to one that the type can use.
    // Below, none is asked for outright: then the command refuses and does not choose another in
    // its place.
    const project = afterPackageCommands(game, 'game', add('title', { type: { kind: 'localizedString' } }))
    expect(declaredIn(project).declared.at(-1)).toMatchObject({ bindingHint: 'assetDelivery' })
    const type = { kind: 'localizedString' } as const
    expect(runPackageCommand(game, 'game', add('title', { type, bindingHint: 'none' }))).toMatchObject({
      error: { code: 'localizedStringRequiresAssetDelivery' },
    })
  })

  // Three different reasons: characters that a name cannot have, a name that is taken, and one
  // that is reserved. For the reserved one the suggestion comes from the type: Item gives itemId.
  test.each([
    ['Max price', 'Names of properties consist of letters from A to Z and digits. Use maxPrice.'],
    ['price', 'There is already a property called price. Use price2.'],
    ['id', 'id stands for the ID of a row. Use itemId.'],
  ])('called %j is refused with a name that is free', (name, line) => {
    const refused = runPackageCommand(game, 'game', add(name, { id: idOf('new') }))
    expect(refused.kind === 'failure' && errorLine(refused.error)).toBe(line)
  })

  // A title that cannot be a name is kept as label, and the code gets a name made from it. レア度
  // yields no name and falls back to column; Price! leads to price, which is taken, and so to
  // price2. The title rarity is a good name already and needs no label.
  test.each([
    ['Needed level', 'neededLevel', { en: { label: 'Needed level' } }],
    ['レア度', 'column', { en: { label: 'レア度' } }],
    // A class of C# has no member that is called like it.
    ['Item', 'item2', { en: { label: 'Item' } }],
    ['Price!', 'price2', { en: { label: 'Price!' } }],
    ['rarity', 'rarity', undefined],
  ])('with the title %j is called %s in code', (title, name, localizedDisplay) => {
    const project = afterPackageCommands(game, 'game', add(title, { id: idOf('new'), titleLanguage: 'en' }))
    const added = declaredIn(project).declared.at(-1)
    expect([added?.name, added?.localizedDisplay]).toEqual([name, localizedDisplay])
    // The same title is refused under another ID, although a free name in code could be found for
    // it: what counts is what people read. For rarity, which has no label, the name is what they
    // read.
    const again = runPackageCommand(project, 'game', add(title, { id: idOf('other'), titleLanguage: 'en' }))
    expect(again).toMatchObject({ error: { code: 'inheritedPropertyReplaced', context: { propertyName: title } } })
  })
})

describe('a changed property', () => {
  test('keeps what its new type leaves open, and gets a binding that can carry it', () => {
    // The choice is given without values, and those of the present type move into the elements of
    // the list. Otherwise going from one value to several would lose common and rare.
    const list = update('kind', { type: { kind: 'list', elementType: { kind: 'enum', values: [] } } })
    const text = update('price', { type: { kind: 'localizedString' } })
    expect(declaredIn(afterPackageCommands(game, 'game', list, text)).declared).toMatchObject([
      { type: { kind: 'localizedString' }, bindingHint: 'assetDelivery' },
      { type: { kind: 'list', elementType: { kind: 'enum', values: ['common', 'rare'] } }, bindingHint: 'none' },
      {},
      {},
    ])
  })

  test('may keep a name that it shares, but takes none', () => {
    // Two properties are called a here, which a project can hold although the commands do not let
    // anybody take a name twice. An edit of b that leaves the name alone must still work, or
    // nobody could describe it before solving the clash.
    const twice = buildProject({
      game: { types: { Item: { properties: { a: 'string', b: { type: 'string', name: 'a' }, c: 'string' } } } },
    })
    const described = update('b', { localizedDisplay: { ja: { description: '二つ目' } } })
    expect(declaredIn(afterPackageCommands(twice, 'game', described)).declared[1]).toMatchObject({
      localizedDisplay: { ja: { description: '二つ目' } },
    })
    expect(runPackageCommand(twice, 'game', update('c', { name: 'a' }))).toMatchObject({
      error: { field: 'name', code: 'duplicatePropertyName', context: { suggestion: 'a2' } },
    })
  })

  test('is read under its new name by the conditions of others', () => {
    // The renamed property is read two levels down, below an or and a not, while the other branch
    // reads price. The rename has to reach the first and leave the second as it is.
    const isRare = { kind: 'eq', propertyName: 'kind', value: 'rare' } as const
    const isDear = { kind: 'gt', propertyName: 'price', value: 5 } as const
    const condition = { kind: 'or', children: [{ kind: 'not', child: isRare }, isDear] } as const
    const conditional = update('note', { requirement: Requirement.conditional(condition, false) })
    const project = afterPackageCommands(game, 'game', conditional, update('kind', { name: 'rarity' }))
    expect(declaredIn(project).declared.at(-1)?.requirement).toEqual({
      kind: 'conditional',
      condition: { kind: 'or', children: [{ kind: 'not', child: { ...isRare, propertyName: 'rarity' } }, isDear] },
      requiredWhenMet: false,
    })
  })

  test('that changes nothing gives the same project', () => {
    // Name and requirement are given with their present values, and the blank label takes away a
    // text that is not there. The order names only price, which stands first already, so that the
    // rest follows as before.
    const same = update('price', {
      name: 'price',
      requirement: { kind: 'never' },
      localizedDisplay: { en: { label: '' } },
    })
    // Compares by identity, not by content: commands without effect hand back the very project
    // they were given, and an equal copy would fail.
    expect(afterPackageCommands(game, 'game', same, order('price'))).toBe(game)
  })
})

test('a refused new name may be the old one', () => {
  // Price is refused for its capital letter, and the name that would be right is the one the
  // property has. Its own name does not count as taken, or the suggestion would be price2.
  expect(runPackageCommand(game, 'game', update('price', { name: 'Price' }))).toMatchObject({
    error: { context: { suggestion: 'price' } },
  })
})

test('a deleted property takes its values, its sort and its part of the key along', () => {
  // price is used in three places at once: as first part of the key, as key of the sort and as a
  // cell of the row. Without it the key consists of kind alone, the sort has no key, and the row
  // has one value left.
  const keyed = buildProject({
    game: {
      types: {
        Item: {
          key: ['price', 'kind'],
          properties: { price: 'int32', kind: 'string' },
          sort: { key: 'prop_price', direction: 'asc' },
        },
      },
      rows: { Item: { '5.a': { price: 5, kind: 'a' } } },
    },
  })
  const after = afterPackageCommands(keyed, 'game', removePropertyInPackage({ typeId, propertyId: idOf('price') }))
  expect(declaredIn(after)).toMatchObject({ compositeKey: ['prop_kind'], sort: { key: null } })
  expect([...after].map(packageToSnapshotDto)[0]?.authoredInstances[0]?.values).toEqual({ prop_kind: 'a' })
})

test('values that read the same stay when a property gets another type', () => {
  // Three texts that behave differently as numbers: 5 is written just as the number is, 05 would
  // come back as 5, and x is no number.
  const project = buildProject({
    game: {
      types: { Item: { properties: { price: 'string' } } },
      rows: { Item: { a: { price: '5' }, b: { price: '05' }, c: { price: 'x' } } },
    },
  })
  const pricesAfter = (...types: readonly ('int32' | 'string')[]) => {
    const edits = types.map((primitiveType) => update('price', { type: { kind: 'primitive', primitiveType } }))
    const pkg = afterPackageCommands(project, 'game', ...edits).getPackage(PackageId.trusted('game'))
    return pkg?.authoredInstances.toArray().map(({ values }) => values.get(idOf('price')))
  }
  // Only a text that the number gives back unchanged is converted, so that 05 stays a text and
  // nothing is lost.
  expect(pricesAfter('int32')).toEqual([5, '05', 'x'])
  // On the way back the number 5 becomes the text again; the other two have been texts all along.
  expect(pricesAfter('int32', 'string')).toEqual(['5', '05', 'x'])
})

const TEXT = { kind: 'primitive', primitiveType: 'string' } as const
const TEXTS = { kind: 'localizedString' } as const
const NUMBER = { kind: 'primitive', primitiveType: 'int32' } as const

// The columns are the title, the value at the start, the types that the property takes one after
// the other, and the value at the end. A lone text goes under the language of the command: Sword
// becomes { ja: 'Sword' }. Two values or two languages do not fit into one text and stay as they
// are, while a single text in another language fits. An empty text leaves no value.
test.each<[string, unknown, readonly PropertyTypeInput[], unknown]>([
  ['a text per language', 'Sword', [TEXTS], { ja: 'Sword' }],
  ['several values', 'Sword', [{ kind: 'list', elementType: TEXT }], ['Sword']],
  [
    'a text per language, a list and a text again',
    'Sword',
    [TEXTS, { kind: 'list', elementType: TEXT }, TEXT],
    'Sword',
  ],
  ['a list of numbers', '5', [{ kind: 'list', elementType: NUMBER }], [5]],
  ['one text where there are several', ['a', 'b'], [TEXT], ['a', 'b']],
  ['one text where there are several languages', { en: 'Sword', ja: '剣' }, [TEXT], { en: 'Sword', ja: '剣' }],
  ['one text where there is one in another language', { en: 'Sword' }, [TEXT], 'Sword'],
  ['a number, though it is empty', '', [NUMBER], undefined],
  ['a text per language, though it is empty', '', [TEXTS], undefined],
  ['a reference', 'sword', [{ kind: 'ref' }], 'sword'],
])('a value goes along when its property becomes %s', (_, value, types, expected) => {
  // The same value stands in a cell and in an element of a list, so that each case is tried at
  // both depths. The second element has no value, and must not get one.
  const project = buildProject({
    game: {
      types: { Item: { properties: { name: 'string', parts: { elements: { name: 'string' } } } } },
      rows: { Item: { a: { name: value, parts: [{ name: value }, {}] } } },
    },
  })
  // Without a path the type itself is meant, with one the elements of parts. Both have a property
  // with the ID prop_name, so that only the path tells the commands apart.
  const owners = [{ typeId }, { typeId, propertyPath: pathOf('parts') }]
  const edits = owners.flatMap((owner) =>
    types.map((type) =>
      updatePropertyInPackage({ ...owner, propertyId: idOf('name'), update: { type }, language: 'ja' }),
    ),
  )
  const pkg = afterPackageCommands(project, 'game', ...edits).getPackage(PackageId.trusted('game'))
  const values = pkg?.authoredInstances.toArray()[0]?.values
  expect(values?.get(idOf('name'))).toEqual(expected)
  expect(values?.get(idOf('parts'))).toEqual([expected === undefined ? {} : { prop_name: expected }, {}])
})

test('a value goes along also where another package writes the row, or changes it', () => {
  // The package event holds values of a type that game declares, in two forms: a row of its own,
  // and a change of a row that comes from game. The command runs on game alone and has to reach
  // both.
  const project = buildProject({
    game: { types: { Item: { properties: { price: 'string' } } }, rows: { Item: { sword: { price: '5' } } } },
    event: {
      on: ['game'],
      overlays: { Item: { of: 'game.Item' } },
      rows: { Item: { bow: { price: '7' } } },
      changes: { 'game.Item': { sword: { price: '9' } } },
    },
  })
  const edited = afterPackageCommands(project, 'game', update('price', { type: NUMBER }))
  expect(storedRows(edited, 'event')).toEqual({ bow: { price: 7 }, 'change of sword': { price: 9 } })
})

test('values of properties that a file has lost are taken out of the rows', () => {
  const lost = buildProject({
    game: {
      types: { Item: { properties: { price: 'int32' } } },
      rows: { Item: { sword: { price: 5, cost: 3, old: 'x' } } },
    },
    // Declares nothing of the type.
    event: { on: ['game'], changes: { 'game.Item': { sword: { price: 7, old: 'y' } } } },
  })
  // The key names the package that declares the type, not the one that is edited, so that the same
  // command serves both packages. A run takes values out of the package it is given, which is why
  // event needs a run of its own.
  const remove = removeOldValuesInPackage({ packageId: PackageId.trusted('game'), domainTypeId: typeId })
  const cleaned = afterPackageCommands(afterPackageCommands(lost, 'game', remove), 'event', remove)
  expect(storedRows(cleaned, 'game')).toEqual({ sword: { price: 5 } })
  expect(storedRows(cleaned, 'event')).toEqual({ 'change of sword': { price: 7 } })
})

describe('properties of list elements', () => {
  const rewards = { typeId, propertyPath: pathOf('rewards') }

  test('are edited like those of types', () => {
    const count = addPropertyInPackage({ ...rewards, property: { id: idOf('count'), name: 'count' } })
    const first = reorderPropertiesInPackage({ ...rewards, newOrder: [idOf('count'), idOf('code')] })
    const number = updatePropertyInPackage({
      ...rewards,
      propertyId: idOf('count'),
      update: { type: { kind: 'primitive', primitiveType: 'int32' } },
    })
    const removed = removePropertyInPackage({ ...rewards, propertyId: idOf('code') })
    // The order of the commands matters: the property count has to be there before it can be moved
    // to the front and get another type.
    const edited = afterPackageCommands(game, 'game', count, first, number)
    const schemaOf = (project: Project) => declaredIn(project).declared[2]?.type
    expect(schemaOf(edited)).toMatchObject({
      elementType: { schema: { declared: [{ name: 'count', type: { primitiveType: 'int32' } }, { name: 'code' }] } },
    })
    // code was the only member of the element key, so that the key ends up empty. The element in
    // the row had no value but that of code, and stays in the list as an empty one.
    const without = afterPackageCommands(edited, 'game', removed)
    expect(schemaOf(without)).toMatchObject({
      elementType: { schema: { declared: [{ name: 'count' }], elementKey: [] } },
    })
    expect([...without][0]?.authoredInstances.toArray()[0]?.values.get(idOf('rewards'))).toEqual([{}])
  })

  test('begin with the first one, and are refused under names that the list has', () => {
    // The list begins without a schema. Adding the first property creates one, and its name comes
    // from the property that holds the list: note gives Note.
    const list = update('note', { type: { kind: 'list', elementType: { kind: 'inlineElement', schema: null } } })
    const steps = { typeId, propertyPath: pathOf('note') }
    const step = addPropertyInPackage({ ...steps, property: { id: idOf('step'), name: 'step' } })
    const project = afterPackageCommands(game, 'game', list, step)
    expect(declaredIn(project).declared[3]?.type).toMatchObject({ elementType: { schema: { name: 'Note' } } })
    const again = addPropertyInPackage({ ...steps, property: { id: idOf('other'), name: 'step' } })
    expect(runPackageCommand(project, 'game', again)).toMatchObject({ error: { context: { suggestion: 'step2' } } })
  })
})

describe('in a type that extends another one', () => {
  // The inherited note is called remark in season, so that one property has two names: one where
  // it is declared and one here. bonus is the only property that season declares itself.
  const season = buildProject({
    game: { types: { Item: { properties: { price: 'int32', note: 'string' } } } },
    season: {
      on: ['game'],
      overlays: { Item: { of: 'game.Item', properties: { bonus: 'int32' }, renames: { note: 'remark' } } },
    },
  })

  // The codes tell what consent can do: inheritedPropertyReplaced goes away once replacesInherited
  // is set, whereas a duplicate name or ID stays refused. Where the code is undefined, the
  // property is inherited and not declared here, so that there is nothing to update.
  test.each([
    ['the name of an inherited property', add('new', { name: 'price' }), 'inheritedPropertyReplaced'],
    ['its name where it comes from', add('new', { name: 'note' }), 'inheritedPropertyReplaced'],
    ['its name here', add('new', { name: 'remark' }), 'duplicatePropertyName'],
    ['an inherited ID', add('price', { name: 'cost' }), 'duplicatePropertyId'],
    ['another name', update('bonus', { name: 'price' }), 'inheritedPropertyReplaced'],
    ['an inherited property', update('price', { name: 'cost' }), undefined],
  ])('nobody takes %s without having agreed', (_, command, code) => {
    expect(runPackageCommand(season, 'season', command)).toMatchObject({
      kind: 'failure',
      error: code === undefined ? { kind: 'notFound', resourceType: 'Property' } : { code },
    })
  })

  test('an inherited property is replaced once somebody has agreed', () => {
    const project = afterPackageCommands(season, 'season', update('bonus', { name: 'price', replacesInherited: true }))
    // The property keeps its ID and only its name is that of the inherited one, so that its values
    // stay with it.
    expect(declaredIn(project, 'season').declared).toMatchObject([{ id: 'prop_bonus', name: 'price' }])
  })
})

test('edits that are made again over a changed folder keep what a colleague has changed, and hide nothing', () => {
  // What one person did, starting from game, while the folder got other edits. The values of the
  // choice are given as before and after: this says that common goes and epic comes, whatever else
  // has been added meanwhile.
  const mine = [
    order('note', 'price', 'kind', 'rewards'),
    update('note', { localizedDisplay: { ja: { description: 'メモ' } } }),
    update('kind', { enumValues: { before: ['common', 'rare'], after: ['rare', 'epic'] } }),
  ]
  const disk = afterPackageCommands(
    game,
    'game',
    add('level'),
    update('note', { localizedDisplay: { en: { description: 'Notes' } } }),
    update('kind', { enumValues: { before: ['common', 'rare'], after: ['common', 'rare', 'unique'] } }),
  )
  // An entry repeats its command on the project that replay is given, not on the one it was first
  // made for. Versions rise from 1, and the first entry alone carries the state from which the
  // edits started.
  const journal = mine.map((command, index) => ({
    dirtyVersion: index + 1,
    replay: (project: Project) => Result.success(afterPackageCommands(project, 'game', command)),
    ...(index === 0 && { before: game }),
  }))
  const { project, masked, hidden, dropped } = replayed({ journal, disk, catalog: smallCatalog })
  expect({ masked, hidden, dropped }).toEqual({ masked: [], hidden: [], dropped: [] })
  const { declared } = declaredIn(project)
  // On disk level follows note at the end. The replayed order does not know level, which therefore
  // goes along with its neighbour note to the front.
  expect(declared.map(({ name }) => name)).toEqual(['note', 'level', 'price', 'kind', 'rewards'])
  expect(declared[0]?.localizedDisplay).toEqual({ en: { description: 'Notes' }, ja: { description: 'メモ' } })
  // The folder has common, rare, unique; without common and with epic at the end this gives rare,
  // unique, epic.
  expect(declared[3]?.type).toEqual({ kind: 'enum', values: ['rare', 'unique', 'epic'] })
})
