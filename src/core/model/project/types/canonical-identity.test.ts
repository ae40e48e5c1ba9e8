/*
 * Checks how the declarations of one type in several packages decide together on its composite
 * key, its single entry and the conflict between the two. Each case builds a project around
 * `base.Item`, adds overlays in other packages and asks the type index for the identity of that
 * type. The first table looks at the election of the key alone, the second at the whole identity.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'

/**
 * `of` is left out because `overlaying` points each overlay at `base.Item`.
 */
type Overlay = Omit<NonNullable<ShortPackage['overlays']>[string], 'of'>

/**
 * The builder derives ids from names: `Item` becomes `dt_Item`, and a key `x` is expected as
 * `prop_x`.
 */
const ITEM = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

const overlaying = (overlay: Overlay, ...on: readonly string[]): ShortPackage => ({
  on: [...on, 'base'],
  overlays: { Item: { of: 'base.Item', ...overlay } },
})

/** The identity of a keyed type and its overlays in other packages. */
const identityOf = (packages: Readonly<Record<string, ShortPackage>>, item: object = { key: ['x'] }) =>
  buildProject({
    base: { types: { Item: { properties: { x: 'string', y: 'string', z: 'string' }, ...item } } },
    ...packages,
  }).typeIndex.typeIdentity(ITEM)

/**
 * A contested claim holds the bare coordinate of its declaration, whereas an elected one holds the
 * package itself.
 */
const claimOf = (packageId: string, key?: readonly string[]) => ({
  declaration: { packageId, domainTypeId: 'dt_Item' },
  key,
})

// Suppressing a key is a claim too, and is elected without a key. Siblings stay contested even
// with equal keys, as neither depends on the other; `c` depends on both and so wins.
test.each<[string, Readonly<Record<string, ShortPackage>>, object]>([
  ['the type itself', { a: overlaying({}) }, { kind: 'elected', claim: { pkg: { id: 'base' } }, key: ['prop_x'] }],
  [
    'an overlay that overrides it',
    { a: overlaying({ key: ['y'] }) },
    { kind: 'elected', claim: { pkg: { id: 'a' } }, key: ['prop_y'] },
  ],
  [
    'an overlay that suppresses it',
    { a: overlaying({ key: 'suppress' }) },
    { kind: 'elected', claim: { pkg: { id: 'a' } }, key: undefined },
  ],
  [
    'two siblings',
    { a: overlaying({ key: ['y'] }), b: overlaying({ key: ['z'] }) },
    { kind: 'contested', claims: [claimOf('a', ['prop_y']), claimOf('b', ['prop_z'])] },
  ],
  [
    'siblings that agree',
    { a: overlaying({ key: ['y'] }), b: overlaying({ key: ['y'] }) },
    { kind: 'contested', claims: [claimOf('a', ['prop_y']), claimOf('b', ['prop_y'])] },
  ],
  [
    'two siblings and a package above them',
    { a: overlaying({ key: ['y'] }), b: overlaying({ key: ['z'] }), c: overlaying({ key: ['x'] }, 'a', 'b') },
    { kind: 'elected', claim: { pkg: { id: 'c' } }, key: ['prop_x'] },
  ],
])('the composite key is decided by %s', (_, packages, expected) => {
  expect(identityOf(packages).deployKey).toMatchObject(expected)
})

/**
 * Says nothing about a key, so that of the base type remains in force.
 */
const single = overlaying({ singleEntry: true })
/**
 * Replaces the default key `x` of `identityOf`, so that the base type claims none.
 */
const unkeyed = { key: undefined }

// These identities are computed while the table is built, so a project that fails to build stops
// the whole table and not one case.
test.each<[string, ReturnType<typeof identityOf>, object]>([
  ['a key alone', identityOf({}), { singleEntry: { kind: 'none' }, modeConflict: { kind: 'none' } }],
  [
    'a single entry alone',
    identityOf({ a: single }, unkeyed),
    {
      deployKey: { kind: 'unclaimed' },
      singleEntry: { kind: 'singleEntry', fixedId: 'Item', declarations: [{ pkg: { id: 'a' } }] },
      modeConflict: { kind: 'none' },
    },
  ],
  [
    'an overlay that makes a keyed type a single entry',
    identityOf({ a: single }),
    {
      modeConflict: {
        kind: 'introduced',
        combinedByProject: true,
        introducing: [{ declaration: { packageId: 'a' }, authored: { singleEntry: true } }],
        authors: [{ declaration: ITEM }, { declaration: { packageId: 'a' } }],
      },
    },
  ],
  [
    'one overlay with a key and one with a single entry',
    identityOf({ a: overlaying({ key: ['y'] }), b: single }, unkeyed),
    {
      modeConflict: {
        kind: 'combined',
        authors: [{ declaration: { packageId: 'a' } }, { authored: { singleEntry: true } }],
      },
    },
  ],
  [
    'a single entry whose key an overlay suppresses',
    identityOf({ a: overlaying({ singleEntry: true, key: 'suppress' }) }),
    { modeConflict: { kind: 'none' } },
  ],
])('the identity modes of %s', (_, identity, expected) => {
  expect(identity).toMatchObject(expected)
})
