/*
 * Checks which master data root user data resources resolve to, on small packages made by the
 * project builder. The table covers a service's sole root, links, inheritance from ancestors and
 * parent circles; a last test limits which resources may be roots. A resource without a root is
 * missing from the expected object, since the resolver's map has no entry for it.
 */
import { expect, test } from 'vitest'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { buildPackages, type ShortPackage } from '#fixtures/project-builder.ts'
import { resolveAllUserDataRoots } from './user-data-roots.ts'

const shop = { model: 'shop/ItemModel' }
/**
 * `shop` and `quest` fall under different services, so in the fourth case `Q` is the sole root of
 * its service although the package has three roots.
 */
const quest = { model: 'quest/QuestModel' }

// The keys `a` and `A` come back as the ids `ud_a` and `md_A`; `master` is the link from user data
// to master data.
test.each<[string, ShortPackage, object]>([
  ['the only root of the service', { masterData: { A: shop }, userData: { a: shop } }, { ud_a: 'md_A' }],
  ['no root of a service with two', { masterData: { A: shop, B: shop }, userData: { a: shop } }, {}],
  [
    'the root above the linked resource, also below it',
    {
      masterData: { A: shop, B: shop, C: { ...shop, parent: 'B' } },
      userData: { b: { ...shop, parent: 'a' }, a: { ...shop, master: 'C' }, c: { ...quest, parent: 'b' } },
    },
    { ud_a: 'md_B', ud_b: 'md_B', ud_c: 'md_B' },
  ],
  [
    'the root of the service of the nearest ancestor that has one',
    {
      masterData: { Q: quest, A: shop, B: shop },
      userData: { a: shop, b: { ...quest, parent: 'a' }, c: { ...shop, parent: 'b' } },
    },
    { ud_b: 'md_Q', ud_c: 'md_Q' },
  ],
  [
    'no root in a circle or below it',
    {
      masterData: { A: shop },
      userData: { a: { ...shop, parent: 'b' }, b: { ...shop, parent: 'a' }, c: { ...shop, parent: 'a' } },
    },
    {},
  ],
  [
    'the linked root of a member of a circle, for the others too',
    {
      masterData: { A: shop, B: shop },
      userData: { a: { ...shop, parent: 'b' }, b: { ...shop, parent: 'a', master: 'B' } },
    },
    { ud_a: 'md_B', ud_b: 'md_B' },
  ],
])('user data belongs to %s', (_, shape, expected) => {
  const [pkg] = buildPackages({ base: shape })
  expect(Object.fromEntries(pkg ? resolveAllUserDataRoots(pkg.structure) : [])).toEqual(expected)
})

test('only the given resources count as roots', () => {
  const [pkg] = buildPackages({
    base: { masterData: { A: shop, B: shop }, userData: { a: shop, b: { ...shop, master: 'B' } } },
  })
  // Without the set, `a` would have no root, as its service has two, and `b` would get `md_B`
  // through its link. With only `md_A` allowed, that link leads to no root and is passed over, and
  // `md_A` is the sole root for both.
  const roots = pkg && resolveAllUserDataRoots(pkg.structure, new Set([MasterDataResourceId.trusted('md_A')]))
  expect(Object.fromEntries(roots ?? [])).toEqual({ ud_a: 'md_A', ud_b: 'md_A' })
})
