/*
 * Checks which references `collectMountScopeRefs` finds between the rows of a resource and those
 * above, and which ones an author may choose. One small project serves all tests: `Items` stands
 * below `Sets`, which stands below `Shops`, and the other resources for `Item` hang directly below
 * `Shops` with a row selection each.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectMountScopeRefs, type MountScopeRefs } from './mount-scope-references.ts'
import { collectMasterDataRowScopeCandidates } from './row-scope-candidates.ts'

const model = 'shop/ItemModel'

const selecting = (ancestor: string, propertyId: string) => ({
  rowSelection: { kind: 'matched', ancestorResourceId: `md_${ancestor}`, direction: 'childRefToAncestor', propertyId },
})

/**
 * `Item` refers to `Shop` twice, by `shop` and `rival`, so these two compete, while `set` and the
 * way back by `Shop.best` are single references.
 */
const bound = requirePackage(
  buildProject({
    game: {
      types: {
        Shop: { properties: { best: 'ref Item' } },
        Item: { properties: { name: 'string', shop: 'ref Shop', rival: 'ref Shop', set: 'ref Set' } },
        Set: { properties: { name: 'string' } },
      },
      masterData: {
        Shops: { model, mount: 'Shop' },
        Sets: { model, mount: 'Set', parent: 'Shops' },
        Items: { model, mount: 'Item', parent: 'Sets' },
        Chosen: { model, mount: 'Item', parent: 'Shops', ...selecting('Shops', 'prop_rival') },
        Misplaced: { model, mount: 'Item', parent: 'Shops', ...selecting('Sets', 'prop_set') },
        Fanned: {
          model,
          mount: 'Item',
          parent: 'Shops',
          rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Set', fkPropertyId: 'prop_set' },
        },
      },
    },
  }),
  PackageId.trusted('game'),
)

/**
 * A misspelt name throws here, so that it cannot pass for a resource without references.
 */
function resourceOf(name: string): MasterDataResource {
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${name}`))
  if (resource === undefined) throw new Error(`There is no resource ${name}`)
  return resource
}

/**
 * A result of `undefined` and one with no references both become an empty list.
 */
const namesOf = (refs: MountScopeRefs['refs'] = []) =>
  refs.map(({ direction, ancestor, property }) => `${direction} ${ancestor.resource.id} ${property.name}`)

test('references of the nearest ancestor come first, and competing ones are told apart', () => {
  const found = collectMountScopeRefs(bound, smallCatalog, resourceOf('Items'))
  // The competing pair does not shut out `best`, which connects the same ancestor in the other
  // direction.
  expect(namesOf(found?.refs)).toEqual(['childRefToAncestor md_Sets set', 'ancestorRefToChild md_Shops best'])
  expect(namesOf(found?.ambiguousRefs)).toEqual([
    'childRefToAncestor md_Shops shop',
    'childRefToAncestor md_Shops rival',
  ])
})

test('without a catalog the ancestors at the top count as unresolved', () => {
  // `Shops` has the root as its parent, so without a catalog it is not asked and its mount is
  // reported instead.
  const found = collectMountScopeRefs(bound, undefined, resourceOf('Items'))
  expect(found?.ancestors.map(({ resource }) => resource.id)).toEqual(['md_Sets'])
  expect(found?.unresolvedAncestorMountPaths).toEqual([resourceOf('Shops').ownMountPath])
})

test('an authored selection is the only reference, and a broken one says where it was read', () => {
  expect(namesOf(collectMountScopeRefs(bound, smallCatalog, resourceOf('Chosen'))?.refs)).toEqual([
    'childRefToAncestor md_Shops rival',
  ])
  // `Misplaced` selects `Sets` but stands below `Shops` alone. Its reference would be read from
  // the child, hence the mount of the resource itself.
  const resource = resourceOf('Misplaced')
  expect(collectMountScopeRefs(bound, smallCatalog, resource)).toMatchObject({
    refs: [],
    unresolvedExplicitScope: { propertyId: 'prop_set', ownerMountPath: resource.ownMountPath },
  })
})

test('an author can choose each reference that connects the rows with an ancestor', () => {
  const candidatesOf = (name: string) =>
    collectMasterDataRowScopeCandidates({ bound, resource: resourceOf(name) }).map(
      ({ selection, property }) => `${selection.ancestorResourceId} ${property.name}`,
    )
  // Here `shop` and `rival` are both on offer, since a choice by name settles which one is meant.
  expect(candidatesOf('Items')).toEqual(['md_Sets set', 'md_Shops shop', 'md_Shops rival', 'md_Shops best'])
  expect(candidatesOf('Fanned')).toEqual([])
})
