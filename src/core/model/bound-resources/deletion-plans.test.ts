/*
 * Plans deletions on small packages and spreads the resulting id sets into arrays, so that the
 * order of the walk is checked along with the members. One shared package holds a chain of three
 * masters and a chain of user data that switches to another master halfway down.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { planMasterDataDeletion, planUserDataDeletion } from './deletion-plans.ts'

const item = { model: 'shop/ItemModel' }
const purchase = { model: 'shop/Purchase' }

const buildPackage = (game: ShortPackage): Package => {
  const [pkg] = buildProject({ game }).packages
  if (pkg === undefined) throw new Error('the project has a package')
  return pkg
}

const planOf = ({ structure }: Package, name: string, policy: 'cascadeDelete' | 'keep') =>
  Result.unwrap(planMasterDataDeletion(structure, MasterDataResourceId.trusted(`md_${name}`), policy))

/**
 * Members stands below Purchases but names Guilds, which is outside the tree of Shops. Ranks names
 * no master and so follows whatever happens to Members.
 */
const withTree = buildPackage({
  masterData: {
    Shops: item,
    Goods: { ...item, parent: 'Shops' },
    Prices: { ...item, parent: 'Goods' },
    Guilds: item,
  },
  userData: {
    Purchases: { ...purchase, master: 'Goods' },
    Receipts: { ...purchase, parent: 'Purchases' },
    Members: { ...purchase, parent: 'Purchases', master: 'Guilds' },
    Ranks: { ...purchase, parent: 'Members' },
  },
})

test('a deleted master takes all below it along, and its user data except what belongs to another master', () => {
  const plan = planOf(withTree, 'Shops', 'cascadeDelete')
  expect([...plan.masterDataIds]).toEqual(['md_Shops', 'md_Goods', 'md_Prices'])
  // Purchases goes because its master Goods is deleted, and Receipts goes with it. The walk stops
  // at Members, whose master Guilds stays, and therefore never reaches Ranks.
  expect([...plan.userDataIds]).toEqual(['ud_Purchases', 'ud_Receipts'])
})

test('user data stays when that is asked, and is deleted by itself with all below it', () => {
  expect(planOf(withTree, 'Shops', 'keep').userDataIds.size).toBe(0)
  const plan = Result.unwrap(planUserDataDeletion(withTree.structure, UserDataResourceId.trusted('ud_Purchases')))
  // Here no master is looked at, so Members and Ranks go too although Guilds stays.
  expect([...plan.userDataIds]).toEqual(['ud_Purchases', 'ud_Receipts', 'ud_Members', 'ud_Ranks'])
})

test('resources that are their own ancestors are deleted together', () => {
  const circle = buildPackage({ masterData: { A: { ...item, parent: 'B' }, B: { ...item, parent: 'A' } } })
  // A is the parent of B and B the parent of A, so the walk has to end when it meets A again.
  expect([...planOf(circle, 'A', 'keep').masterDataIds]).toEqual(['md_A', 'md_B'])
})

test('what is not there cannot be deleted', () => {
  const gone = MasterDataResourceId.trusted('md_Gone')
  expect(planMasterDataDeletion(withTree.structure, gone, 'keep')).toMatchObject({
    error: { kind: 'notFound', entity: 'Resource', key: gone },
  })
  expect(planUserDataDeletion(withTree.structure, UserDataResourceId.trusted('ud_Gone'))).toMatchObject({
    error: { kind: 'notFound', entity: 'Resource', key: 'ud_Gone' },
  })
})
