import { expect, test } from 'vitest'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { forgottenBy, triedDeletions } from '#fixtures/tried-deletions.ts'
import { analyzePropertyDeletionImpact } from './property-deletion.ts'
import { analyzeDomainTypeDeletionImpact } from './type-deletion.ts'

const ALWAYS = { requirement: { kind: 'always' } }

const GAME = buildProject({
  base: {
    types: {
      World: { properties: { level: 'int32', next: 'ref World' } },
      Clan: {
        key: ['code', 'world'],
        properties: {
          code: 'string',
          world: 'ref World',
          grade: 'enum common rare',
          glow: 'string',
          ranks: {
            elements: { name: { type: 'string', bindingHint: 'masterData', ...ALWAYS }, world: 'ref World' },
            key: ['name'],
          },
        },
      },
      Duty: { properties: { clan: 'ref Clan', clans: 'ref Clan[]', text: { type: 'string', ...ALWAYS } } },
    },
    rows: {
      World: { a: { next: 'b' }, b: {} },
      Clan: {
        'x.a': { code: 'x', world: 'a', grade: 'common', ranks: [{ name: 'one', world: 'b' }] },
        'y.b': { code: 'y', world: 'b', grade: 'rare' },
      },
      Duty: { a: { clan: 'x.a', text: 'a' }, b: { clan: 'y.b', clans: ['x.a', 'y.b'], text: 'b' } },
    },
    masterData: {
      Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
      Clans: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'Clan',
        bindings: {
          name: 'Clan.id',
          metadata: 'Clan.glow',
          defaultMaximumMemberCount: 'static 10',
          maximumMemberCount: 'static 50',
          guildMasterRole: 'static master',
          guildMemberDefaultRole: 'static member',
        },
      },
      Duties: {
        model: 'guild/RoleModel',
        parent: 'Clans',
        mount: 'Duty',
        bindings: { name: 'Duty.id', policyDocument: 'Duty.text' },
      },
    },
  },
  event: {
    on: ['base'],
    overlays: { Clan: { of: 'base.Clan', properties: { bonus: { type: 'int32' } } } },
    types: { Prize: { properties: { world: 'ref World' } } },
    rows: { 'base.World': { c: {} }, 'base.Duty': { k: { clan: 'y.b', text: 'c' } }, Prize: { gold: { world: 'a' } } },
    changes: { 'base.Clan': { 'y.b': { glow: 'red', bonus: 5 } } },
  },
  other: {
    on: ['event'],
    rows: { 'base.World': { d: { next: 'a' } } },
    changes: { 'base.World': { b: 'hidden' }, 'base.Clan': { 'x.a': { bonus: 3 } } },
  },
})

const deletion = (name: string, project = GAME) =>
  [...triedDeletions(project)].find((tried) => tried.name === name) ?? expect.fail(`nothing is called ${name}`)

/** By package, the things that each list names. */
const thingsOf = ({ packages }: ReturnType<typeof deletion>) =>
  Object.fromEntries(
    packages.map(({ packageId, things, rowCount }) => {
      const named = Array.from(things, ([by, subjects]) => [
        by,
        subjects.map((subject) => Object.values(subject).at(-1)),
      ])
      return [packageId, { rowCount, ...Object.fromEntries(named) }]
    }),
  )

test.each([
  [
    'base.World',
    {
      base: { rowCount: 0, refPropertyTypes: ['dt_Clan'] },
      event: { rowCount: 1, refPropertyTypes: ['dt_Prize'] },
      other: { rowCount: 2 },
    },
  ],
  [
    'base.Clan',
    {
      // What is mounted on it loses bindings, which are told by themselves.
      base: { rowCount: 0, refPropertyTypes: ['dt_Duty'] },
      event: { rowCount: 1, brokenOverlays: ['dt_Clan'] },
      other: { rowCount: 1 },
    },
  ],
  // Its value of the property that the extension adds is an error from then on.
  ['event.Clan', { other: { rowCount: 0 } }],
  ['base.Clan.code', { base: { rowCount: 2, keySettings: ['dt_Clan'] } }],
  ['base.Clan.glow', { base: { rowCount: 0, bindings: ['md_Clans'] }, event: { rowCount: 1 } }],
  ['base.md_Duties', {}],
])('the impact of deleting %s', (name, expected) => {
  expect(thingsOf(deletion(name))).toEqual(expected)
})

test('types whose properties depend on a deleted one are named, also under the local name of an extension', () => {
  const dependingOn = (propertyName: string) => ({
    type: 'int32',
    requirement: { kind: 'conditional', condition: { kind: 'isSet', propertyName }, requiredWhenMet: false },
  })
  const project = buildProject({
    base: { types: { Item: { properties: { kind: 'string', damage: dependingOn('kind') } } } },
    event: {
      on: ['base'],
      overlays: { Item: { of: 'base.Item', renames: { kind: 'sort' }, properties: { bonus: dependingOn('sort') } } },
    },
  })
  expect(thingsOf(deletion('base.Item.kind', project))).toEqual({
    base: { rowCount: 0, conditions: ['dt_Item'] },
    event: { rowCount: 0, conditions: ['dt_Item'] },
  })
  expect(thingsOf(deletion('base.Item.damage', project))).toEqual({})
})

test('the question says that rows lose the parent below which they stood', () => {
  const deleted = { packageId: PackageId.trusted('base'), typeId: DomainTypeId.trusted('dt_Duty') }
  const spreadBy = (name: string) => {
    const property = { ...deleted, propertyId: PropertyId.trusted(`prop_${name}`) }
    const impact = analyzePropertyDeletionImpact({ project: GAME, catalog, ...property })
    return Result.unwrap(impact).inPackage?.spreadRows ?? []
  }
  expect(spreadBy('clan')).toMatchObject([{ subject: { resourceId: 'md_Duties' }, source: { kind: 'bindingWarning' } }])
  expect(spreadBy('text')).toEqual([])
})

test('an extension takes its own rows along, and only what it changes in those of others', () => {
  const project = buildProject({
    guilds: { types: { Kind: { properties: { size: 'int32' } } }, rows: { Kind: { clan: { size: 1 }, friends: {} } } },
    season: {
      on: ['guilds'],
      overlays: { Kind: { of: 'guilds.Kind' } },
      rows: { 'guilds.Kind': { festival: {} } },
      changes: { 'guilds.Kind': { clan: { size: 2 } } },
    },
  })
  const packageId = PackageId.trusted('season')
  const typeId = DomainTypeId.trusted('dt_Kind')
  expect(analyzeDomainTypeDeletionImpact({ project, catalog, packageId, typeId })).toMatchObject({
    value: { deletedRows: [{ id: 'festival' }], deletedChanges: [{ sourceInstanceId: 'clan' }] },
  })
})

test('changes of rows are named whose author is no longer reached, also through another package', () => {
  const project = buildProject({
    shop: {
      types: { Offer: { properties: { text: 'string' } } },
      masterData: {
        Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
        Offers: {
          model: 'exchange/RateModel',
          parent: 'Shop',
          mount: 'Offer',
          bindings: { name: 'Offer.id', metadata: 'Offer.text' },
        },
      },
    },
    season: { on: ['shop'], rows: { 'shop.Offer': { festival: { text: 'a' } } } },
    events: { on: ['season', 'shop'] },
    winter: { on: ['events', 'shop'], changes: { 'shop.Offer': { festival: { text: 'b' } } } },
  })
  for (const name of ['events on season', 'winter on events']) {
    const [winter, ...others] = deletion(name, project).packages
    expect([winter?.packageId, others]).toEqual(['winter', []])
    expect(winter?.errors).toMatchObject([{ source: { kind: 'unhostedRow' } }])
  }
})

test('prices that an extension lays over those of the type are named, though nothing breaks without them', () => {
  const invocation = { target: { kind: 'selected', transformPackageId: 'shop', transformId: 'at_Pay' }, arguments: [] }
  const project = buildProject({
    shop: {
      types: { Offer: { properties: { price: 'consumeAction' } } },
      transforms: { Pay: { category: 'consume', outputs: [] } },
    },
    sale: {
      on: ['shop'],
      overlays: {
        Offer: {
          of: 'shop.Offer',
          actionPropertyTransforms: [{ targetPropertyId: 'prop_price', mode: 'replace', invocation }],
        },
      },
    },
  })
  const deleted = { packageId: PackageId.trusted('sale'), typeId: DomainTypeId.trusted('dt_Offer') }
  expect(analyzeDomainTypeDeletionImpact({ project, catalog, ...deleted })).toMatchObject({
    value: { deletedActions: [{ name: 'price' }], packages: [] },
  })
})

test('whatever gets an error by a deletion is named by its impact, also where much is broken already', () => {
  const tried = [...triedDeletions(GAME)]
  const damaged = deletion('base.World').after
  const forgotten = [
    ...tried.map((each) => [each.name, forgottenBy(GAME, each)] as const),
    ...[...triedDeletions(damaged)].map((each) => [each.name, forgottenBy(damaged, each)] as const),
  ]
  expect(forgotten.filter(([, things]) => things.length > 0)).toEqual([])
  expect(tried.length).toBeGreaterThan(20)
})

test('what was broken before is never blamed on a deletion, and the project stays as it was', () => {
  const damaged = deletion('base.World').after
  const errorsOf = () =>
    Array.from(damaged, (pkg) => collectPackageValidationDetails({ pkg, project: damaged, catalog }).counts)
  const before = errorsOf()
  expect(thingsOf(deletion('event.Prize', damaged))).toEqual({})
  expect(errorsOf()).toEqual(before)
})

test('a project in which a deletion was tried is freed', async () => {
  const tried = [...triedDeletions(GAME)].map((each) => {
    forgottenBy(GAME, each)
    return new WeakRef(each.after.structure)
  })
  await expect.poll(async () => (await areHeld(tried)).filter(Boolean).length).toBe(0)
})
