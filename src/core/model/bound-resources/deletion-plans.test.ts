import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import { DomainTypeId, MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { analyzeDomainTypeLocalDeletion, brokenLocalLinks, planMasterDataDeletion } from './deletion-plans.ts'

const item = { model: 'shop/ItemModel' }
const purchase = { model: 'shop/Purchase' }

const buildPackage = (game: ShortPackage): Package => {
  const [pkg] = buildProject({ game }).packages
  if (pkg === undefined) throw new Error('the project has a package')
  return pkg
}

const planOf = ({ structure }: Package, name: string, policy: 'cascadeDelete' | 'keep') =>
  Result.unwrap(planMasterDataDeletion(structure, MasterDataResourceId.trusted(`md_${name}`), policy))

const withTree = buildPackage({
  masterData: {
    Shops: item,
    Goods: { ...item, parent: 'Shops' },
    Prices: { ...item, parent: 'Goods' },
    Guilds: {
      ...item,
      resourceLinks: {
        resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Prices' },
        zuqMounts: [
          { parameterName: 'kept', mountedResourceId: 'md_Guilds', keyMappings: [] },
          { parameterName: 'shop', mountedResourceId: 'md_Shops', keyMappings: [] },
        ],
      },
      rowSelection: {
        kind: 'matched',
        ancestorResourceId: 'md_Goods',
        direction: 'childRefToAncestor',
        propertyId: 'prop_shop',
      },
    },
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
  expect([...plan.userDataIds]).toEqual(['ud_Purchases', 'ud_Receipts'])
  expect(brokenLocalLinks(withTree.structure, plan)).toEqual({
    brokenUserDataRefs: [],
    brokenResourceRefs: [
      { kind: 'resourceRef', resourceId: 'md_Guilds', referencedId: 'md_Prices' },
      { kind: 'zuqFieldMount', resourceId: 'md_Guilds', referencedId: 'md_Shops', parameterName: 'shop' },
    ],
    brokenRowSelections: [{ kind: 'matchedAncestor', resourceId: 'md_Guilds', referencedId: 'md_Goods' }],
  })
})

test('user data that is kept is told with the model that loses its master', () => {
  const plan = planOf(withTree, 'Shops', 'keep')
  expect(plan.userDataIds.size).toBe(0)
  expect(brokenLocalLinks(withTree.structure, plan).brokenUserDataRefs).toEqual([
    { resourceId: 'ud_Purchases', modelName: 'Purchase' },
  ])
})

test('resources that are their own ancestors are deleted together', () => {
  const circle = buildPackage({ masterData: { A: { ...item, parent: 'B' }, B: { ...item, parent: 'A' } } })
  expect([...planOf(circle, 'A', 'keep').masterDataIds]).toEqual(['md_A', 'md_B'])
})

test('what is built on a deleted type is told: its resources, their children, its rows', () => {
  const pkg = buildPackage({
    types: { Shop: { properties: { goods: { elements: {} } } }, Guild: {} },
    rows: { Shop: { north: {}, south: {} }, Guild: { one: {} } },
    masterData: {
      Shops: { ...item, mount: 'Shop' },
      Goods: { ...item, mount: 'Shop/goods', parent: 'Shops' },
      Prices: { ...item, parent: 'Goods' },
      Guilds: {
        ...item,
        mount: 'Guild',
        rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Shop', fkPropertyId: 'prop_guild' },
      },
    },
    userData: { Visits: { ...purchase, mount: 'Shop' }, Notes: { ...purchase, parent: 'Visits', master: 'Shops' } },
  })
  const typeId = DomainTypeId.trusted('dt_Shop')
  expect(analyzeDomainTypeLocalDeletion(pkg, typeId, (declaration) => declaration)).toEqual(
    Result.success({
      mountedMasterDataResourceIds: ['md_Shops', 'md_Goods'],
      mountedUserDataResourceIds: ['ud_Visits'],
      orphanedMasterDataResourceIds: ['md_Prices'],
      orphanedUserDataResourceIds: ['ud_Notes'],
      brokenUserDataRefs: [{ resourceId: 'ud_Notes', modelName: 'Purchase' }],
      brokenResourceRefs: [],
      brokenRowSelections: [{ kind: 'fanoutChildType', resourceId: 'md_Guilds', referencedId: 'dt_Shop' }],
      authoredInstanceCount: 2,
    }),
  )
})

test('what is not there cannot be deleted', () => {
  const gone = MasterDataResourceId.trusted('md_Gone')
  expect(planMasterDataDeletion(withTree.structure, gone, 'keep')).toMatchObject({
    error: { kind: 'notFound', entity: 'Resource', key: gone },
  })
  const type = DomainTypeId.trusted('dt_Gone')
  expect(analyzeDomainTypeLocalDeletion(withTree, type, (declaration) => declaration)).toMatchObject({
    error: { kind: 'notFound', entity: 'DomainType', key: type },
  })
})
