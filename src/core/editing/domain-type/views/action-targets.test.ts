/*
 * Checks which backend actions a type can offer and which of their parameters can be given a fixed
 * value. The package shop mounts two resources on Item, one whose model the small catalog has and
 * one whose model it lacks, and none on Note, so listed, unlisted and empty results come from one
 * project.
 */
import { expect, test } from 'vitest'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { classifyOverridableParameters, listDelegatedActionTargetsInProject } from './action-targets.ts'

const project = buildProject({
  shop: {
    types: { Item: { properties: { code: 'string' } }, Note: {} },
    masterData: {
      Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.code' } },
      Lost: { model: 'shop/GoneModel', mount: 'Item' },
    },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('shop'))
const targetsOf = (type: string) =>
  listDelegatedActionTargetsInProject({ project, pkg, catalog, typeId: DomainTypeId.trusted(`dt_${type}`) })

test('a type can offer the actions of the resources that read it, as far as the catalog knows their models', () => {
  const { candidates, unlistedResources } = targetsOf('Item')
  expect(candidates).toMatchObject([{ actionKey: 'KvxShop:ItemModel:Buy', identity: { resourceId: 'md_Items' } }])
  expect(unlistedResources).toMatchObject([{ identity: { resourceId: 'md_Lost' } }])
  expect(targetsOf('Note')).toEqual({ candidates: [], unlistedResources: [] })
})

test('only parameters that a caller gives can be fixed', () => {
  const parameters = classifyOverridableParameters(catalog, ActionKey.trusted('KvxShop:ItemModel:Buy'))
  // The expected array must match in length, so quantity is the one parameter that passes the
  // filter.
  expect(parameters).toMatchObject({ status: 'resolved', overridableParameters: [{ name: 'quantity' }] })
  // The model is known here and the action is not, which also gives unresolved.
  expect(classifyOverridableParameters(catalog, ActionKey.trusted('KvxShop:ItemModel:Gone')).status).toBe('unresolved')
})
