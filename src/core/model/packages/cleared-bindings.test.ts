import { expect, test } from 'vitest'
import { buildPackages, type ShortPackage } from '#fixtures/project-builder.ts'
import { collectClearedPackageBindings } from './cleared-bindings.ts'

const structureOf = (shape: ShortPackage) => {
  const [pkg] = buildPackages({ base: shape })
  if (pkg === undefined) throw new Error('a package was built')
  return pkg.structure
}

const model = 'shop/ItemModel'

test('only slots that were filled and are empty now count, and only of resources that are still there', () => {
  const program = { action: 'KvxShop:Buy', request: { count: 'static 1', price: 'Item.price' } }
  const before = structureOf({
    masterData: {
      Gone: { model, bindings: { name: 'static a' } },
      Items: { model, bindings: { name: 'Item.name', price: 'Item.price' }, program, groups: { costs: program } },
    },
    userData: { Items: { model, bindings: { name: 'Item.name' } } },
  })
  const after = structureOf({
    masterData: {
      Items: {
        model,
        bindings: { price: 'static 5' },
        program,
        groups: { costs: { action: 'KvxShop:Buy', request: { count: 'static 1' } } },
      },
    },
    userData: { Items: { model } },
  })
  const masterData = { kind: 'masterDataResource', packageId: 'base', resourceId: 'md_Items' }
  expect(collectClearedPackageBindings(before, after)).toEqual([
    { resource: masterData, binding: { kind: 'resourceField', parameterName: 'name' } },
    {
      resource: masterData,
      binding: { kind: 'actionParameter', actionPropertyName: 'costs', parameterName: 'price' },
    },
    {
      resource: { kind: 'userDataResource', packageId: 'base', resourceId: 'ud_Items' },
      binding: { kind: 'resourceField', parameterName: 'name' },
    },
  ])
})
