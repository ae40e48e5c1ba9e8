/*
 * Checks which contests and name collisions `CanonicalTypeMethods` finds when a base package and
 * its overlays bring delegated actions to the same type. The helpers build small packages,
 * `methodsOf` turns them into a project and asks for the methods of `Item`. The table covers the
 * contests of the whole type, and the two tests after it cover what a single declaration is told.
 */
import { expect, test } from 'vitest'
import { getProjectCanonicalContext } from '#core/model/canonical-types/canonical-context.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortOverlay, ShortType } from '#fixtures/short-form/types.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { CanonicalTypeMethods } from './canonical-type-methods.ts'

/**
 * The key of the declaration in `base`; asking with it brings in the overlays of the other
 * packages too.
 */
const ITEM = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

/**
 * The resource decides which action is meant, while name and quantity may differ for the same one.
 * A number becomes a static value and a string a property to read, so `price` gives `prop_price`.
 */
const buy = (resourceId: 'md_Items' | 'md_Boxes', methodName: string, quantity: string | number = 1) => ({
  methodName,
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: 'base', resourceKind: 'masterData', resourceId },
  parameterOverrides: [
    {
      parameterName: 'quantity',
      source:
        typeof quantity === 'number'
          ? { kind: 'static', value: quantity }
          : { kind: 'domainProperty', propertyId: `prop_${quantity}` },
    },
  ],
})

const base = (item: Partial<ShortType> = {}): ShortPackage => {
  // `Items` and `Boxes` share this object, so actions on them differ by their resource alone.
  const items = { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', bindings: { name: 'Item.code' } }
  return {
    types: { Item: { properties: { code: 'string', price: 'int32' }, ...item } },
    masterData: { Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } }, Items: items, Boxes: items },
  }
}

/**
 * An overlay with an empty list states no action itself and only has what it takes over. Packages
 * in `on` come on top of `base`, which lets one overlay build on others.
 */
const overlay = (
  delegatedActions: ShortOverlay['delegatedActions'],
  more: Partial<ShortOverlay> = {},
  on: string[] = [],
) => ({
  on: ['base', ...on],
  overlays: { Item: { of: 'base.Item', delegatedActions, ...more } },
})

const methodsOf = (packages: Readonly<Record<string, ShortPackage>>) => {
  const project = buildProject(packages)
  const { snapshotReader } = getProjectCanonicalContext(project, smallCatalog)
  return CanonicalTypeMethods.ofType({ project, snapshotReader }, ITEM)
}

/**
 * Matches by the resource id alone, so the tests do not depend on the full text of a stable key.
 */
const itemsKey = expect.stringContaining('md_Items')
const boxesKey = expect.stringContaining('md_Boxes')

// The third cell lists the contests expected, and an empty one means that nothing disables the
// type. In 'one name for two actions', `b` comes before `a` among the packages, yet the ids are
// expected as `a`, `b` and the key for `md_Boxes` before that for `md_Items`, which holds the
// result to sorted order.
test.each<[string, Readonly<Record<string, ShortPackage>>, readonly object[]]>([
  [
    'overlays that take an action over as it is',
    { base: base({ delegatedActions: [buy('md_Items', 'Buy')] }), a: overlay([]), b: overlay([]) },
    [],
  ],
  [
    'an overlay that repeats the arguments of its source',
    {
      base: base({ delegatedActions: [buy('md_Items', 'Buy')] }),
      a: overlay([buy('md_Items', 'Buy')]),
      b: overlay([buy('md_Items', 'Buy', 2)]),
    },
    [],
  ],
  [
    'one name for two actions',
    { base: base(), b: overlay([buy('md_Boxes', 'Buy')]), a: overlay([buy('md_Items', 'Buy')]) },
    [{ kind: 'sharedName', methodName: 'Buy', stableKeys: [boxesKey, itemsKey], packageIds: ['a', 'b'] }],
  ],
  [
    'one name for two actions of one declaration, which reports it itself',
    { base: base(), a: overlay([buy('md_Items', 'Buy'), buy('md_Boxes', 'Buy')]), b: overlay([]) },
    [],
  ],
  [
    'two names for one action, whatever its arguments',
    { base: base(), a: overlay([buy('md_Items', 'Buy')]), b: overlay([buy('md_Items', 'Take', 2)]) },
    [{ kind: 'splitName', stableKey: itemsKey, methodNames: ['Buy', 'Take'], packageIds: ['a', 'b'] }],
  ],
  [
    'different arguments',
    { base: base(), a: overlay([buy('md_Items', 'Buy')]), b: overlay([buy('md_Items', 'Buy', 2)]) },
    [{ kind: 'splitOverrides', methodName: 'Buy', packageIds: ['a', 'b'] }],
  ],
  [
    'different arguments, settled by a package above both',
    {
      base: base(),
      a: overlay([buy('md_Items', 'Buy')]),
      b: overlay([buy('md_Items', 'Buy', 2)]),
      c: overlay([buy('md_Items', 'Buy', 3)], {}, ['a', 'b']),
    },
    [],
  ],
  [
    'an argument from a property that another overlay replaces',
    {
      base: base(),
      a: overlay([buy('md_Items', 'Buy', 'price')]),
      b: overlay([], { properties: { price: { type: 'string', id: 'prop_other' } } }),
    },
    [{ kind: 'readsShadowedProperty', methodName: 'Buy', propertyName: 'price', packageIds: ['a', 'b'] }],
  ],
])('%s', (_, packages, contests) => {
  const source = methodsOf(packages).delegatedSource
  expect(source?.kind === 'contributorDelegatedActionConflict' ? source.contests : []).toMatchObject(contests)
  // Without this, a source of another kind would pass as an empty list of contests.
  expect(source === undefined).toBe(contests.length === 0)
})

test('a declaration is told the contests in which its package takes part, with its own action', () => {
  // `a` and `b` give one action on `md_Items` two names, while `c` has no action and so no part in
  // the contest.
  const methods = methodsOf({
    base: base(),
    a: overlay([buy('md_Items', 'Buy')]),
    b: overlay([buy('md_Items', 'Take')]),
    c: overlay([]),
  })
  const contestsOf = (packageId: string) =>
    methods.contestsInvolving({ packageId: PackageId.trusted(packageId), domainTypeId: ITEM.domainTypeId })
  expect(contestsOf('a')).toMatchObject([{ contest: { kind: 'splitName' }, ownStableKey: itemsKey }])
  expect(contestsOf('c')).toEqual([])
})

test('a method is told that another declaration has a property of its name, where it is stated', () => {
  // `Bonus` meets the property `bonus` although the case differs; `Buy` is there to show that a
  // method without such a property is not reported.
  const packages = {
    base: base(),
    a: overlay([buy('md_Boxes', 'Bonus'), buy('md_Items', 'Buy')]),
    b: overlay([], { properties: { bonus: 'int32' } }),
  }
  // `more` is spread last, so a case can add packages or replace `b`.
  const collisionsOf = (packageId: string, more: Readonly<Record<string, ShortPackage>> = {}) =>
    methodsOf({ ...packages, ...more }).collisionsOf({ ...ITEM, packageId: PackageId.trusted(packageId) })
  const collision = { code: 'delegatedActionMethodNameCollidesWithBinderMember', methodName: 'Bonus' }
  expect(collisionsOf('a')).toMatchObject([collision])
  // `c` and `d` both take `Bonus` over from `a`, and the collision must still be told once.
  expect(collisionsOf('a', { c: overlay([], {}, ['a']), d: overlay([], {}, ['a']) })).toMatchObject([collision])
  // `b` brings the property but states no method, so there is nothing to tell it.
  expect(collisionsOf('b')).toEqual([])
  // Whoever adds the property on top of the method is told so itself.
  expect(collisionsOf('a', { b: overlay([], { properties: { bonus: 'int32' } }, ['a']) })).toEqual([])
})
