/*
 * Binds every master data resource of one small package at module level and lets all tests share
 * the bound objects. Some checks compare by identity, as with the parent of Goods, and hold
 * because binding the same resource twice yields the same object.
 */
import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { boundMasterDataResources, boundUserDataResources } from './bound-resources.ts'

const item = { model: 'shop/ItemModel' }
const [pkg] = buildProject({
  game: {
    types: { Shop: {}, Good: {} },
    masterData: {
      Shops: { ...item, mount: 'Shop' },
      Groups: {
        ...item,
        parent: 'Shops',
        rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Good', fkPropertyId: 'prop_shop' },
      },
      Goods: { ...item, mount: 'Good', parent: 'Groups.offers.0' },
      SameRow: { ...item, mount: 'Shop', parent: 'Shops.offers.0' },
      Unmounted: { ...item, parent: 'Shops.offers.1' },
    },
    userData: { Visits: { model: 'shop/Purchase', master: 'Shops' }, Lost: { model: 'shop/Purchase', master: 'Gone' } },
  },
}).structure
if (pkg === undefined) throw new Error('the project has a package')
/**
 * Matched by position: the bound resources come in the order of the package, so a resource
 * inserted earlier in masterData shifts these names.
 */
const [shops, groups, goods, sameRow, unmounted] = boundMasterDataResources(pkg)

test('a resource knows its place among the resources of its package', () => {
  expect(shops?.refKey).toBe('absolute:game:masterData:md_Shops')
  expect(shops?.children).toEqual([groups, sameRow, unmounted])
  expect(shops?.subtree).toEqual([shops, groups, goods, sameRow, unmounted])
  expect(goods?.parent()).toBe(groups)
  expect(goods?.ancestors).toEqual({ ancestors: [groups, shops], end: { kind: 'root' } })
  // Unmounted declares no mount, so dt_Shop reaches it from Shops above.
  expect(unmounted?.isMountedOnLocalType(DomainTypeId.trusted('dt_Shop'))).toBe(true)
})

test('only ancestors with a mount of their own can decide about rows', () => {
  // Groups has no mount of its own and drops out of the ancestors, yet its fkFanout selection
  // still counts for crossesFanout.
  expect(goods?.rowScopeAncestry).toMatchObject({
    mount: { typeId: 'dt_Good' },
    ancestors: [{ resource: { id: 'md_Shops' }, mount: { typeId: 'dt_Shop' } }],
    crossesFanout: true,
  })
  // The fan-out of Groups itself does not count here, only one above it.
  expect(groups?.rowScopeAncestry).toMatchObject({ mount: { typeId: 'dt_Shop' }, crossesFanout: false })
})

test.each([
  ['reads other rows than its host', goods, groups, true],
  ['reads the row of its host', sameRow, shops, false],
  ['has no mount', unmounted, shops, false],
  ['belongs to another host', goods, shops, false],
])('an element that %s', (_, element, host, isFanOut) => {
  // A missing host gives undefined instead of false, so the rows that expect false cannot pass by
  // accident.
  expect(host && element?.isFanOutElementOf(host, MountPath.equals)).toBe(isFanOut)
})

test('user data knows the master that it names, when there is one', () => {
  expect(boundUserDataResources(pkg).map(({ ownLinkedMaster }) => ownLinkedMaster)).toEqual([shops, undefined])
})
