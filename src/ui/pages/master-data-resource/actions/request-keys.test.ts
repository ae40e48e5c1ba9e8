import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { SHOP } from '#fixtures/priced-shop.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { requestResourcesOf } from '#ui/pages/master-data-grid/panes/request-resources.ts'
import { keyResourceOf, obviousKeysOf } from './request-keys.ts'

function requestIn(short: ShortProject) {
  const project = buildProject(short)
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  return { project, pkg, catalog, actionName: 'KvxInventory:ConsumeSimpleItemsByUserId' }
}

const Chest = namedResource('inventory/SimpleInventoryModel', 'chest', 'Bag')
const TWO_BAGS = { game: { ...SHOP, masterData: { ...SHOP.masterData, Chest } } }

test.each<[string, ShortProject, object | undefined]>([
  ['of the only inventory', { game: SHOP }, { kind: 'local', resourceId: 'md_Things' }],
  [
    'of the only inventory, in another package',
    { base: SHOP, game: { on: ['base'] } },
    { kind: 'external', sourcePackageId: 'base' },
  ],
  ['of none, where several would do', TWO_BAGS, undefined],
])('a new action begins with the keys %s', (_, project, ref) => {
  const keys = obviousKeysOf(requestIn(project))
  expect(keys?.ref).toEqual(ref && expect.objectContaining(ref))
})

const fixed = (name: string, value: string) => staticValueBinding(BindingParameterPath.trusted(name), value)
const inBag = (inventory: string) => [fixed('namespaceName', 'inventory'), fixed('inventoryName', inventory)]
const byReference = { kind: 'resourceKey', parameterName: BindingParameterPath.trusted('inventoryName') } as const
const chest = ResourceRef.local('masterData', MasterDataResourceId.trusted('md_Chest'))

test.each<[string, Parameters<typeof keyResourceOf>[0], ResourceRef | undefined, string]>([
  ['its fixed values', inBag('chest'), undefined, 'md_Chest'],
  ['its reference', [byReference], chest, 'md_Chest'],
  ['its values, though actions beside it have a reference', inBag('things'), chest, 'md_Things'],
  ['the namespace, where nothing is called like its inventory', inBag('cellar'), undefined, 'md_Bag'],
])('a request has its keys from %s', (_, bindings, ref, resourceId) => {
  const request = requestIn(TWO_BAGS)
  expect(keyResourceOf(bindings, requestResourcesOf(request), ref, request.pkg.id)?.resource.id).toBe(resourceId)
})
