import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { masterDataResource, userDataResource } from '#fixtures/stored-resources.ts'
import { resolveExistingIntermediateResource } from './master-data/intermediate-resource.ts'
import type { MasterDataResource } from './master-data-resource.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from './resource-collections.ts'

const below = (parentId: string) => ({ parent: { kind: 'direct', parentId } })
const elementOf = (parentId: string, index: number) => ({
  parent: { kind: 'arrayElement', parentId, arrayProperty: 'offers', index },
})
const mount = { kind: 'local', typeId: 'dt_Shop' }

const shops = masterDataResource('shops', { ownMountPath: mount })
const items = masterDataResource('items', below('md_shops'))
const collectionOf = (...resources: MasterDataResource[]) => Result.unwrap(MasterDataResourceCollection.from(resources))

test.each([
  ['a root', masterDataResource('new'), { kind: 'success' }],
  ['a child of a stored resource', masterDataResource('new', below('md_items')), { kind: 'success' }],
  [
    'a child of a missing resource',
    masterDataResource('new', below('md_gone')),
    { error: { kind: 'notFound', entity: 'Resource (parent)', key: 'md_gone' } },
  ],
  ['a taken id', items, { error: { kind: 'duplicate', entity: 'MasterDataResourceId', value: 'md_items' } }],
])('%s is added or refused', (_, resource, expected) => {
  expect(collectionOf(shops, items).addNew(resource)).toMatchObject(expected)
})

test('no edit makes a resource its own ancestor, and an old circle does not stop other edits', () => {
  const moved = masterDataResource('shops', below('md_items'))
  const cycle = { kind: 'resourceParentCycle', resourceId: 'md_shops', parentId: 'md_items' }
  expect(collectionOf(shops, items).replace(moved)).toEqual({ kind: 'failure', error: cycle })
  const mounted = masterDataResource('shops', { ...below('md_items'), ownMountPath: mount })
  expect(Result.unwrap(collectionOf(moved, items).replace(mounted)).toArray()).toEqual([mounted, items])
})

test('a resource without a mount reads the rows of its nearest mounted ancestor', () => {
  const collection = collectionOf(shops, items, masterDataResource('alone'))
  expect(collection.effectiveMountOwner(items)).toBe(shops)
  expect(collection.resolveEffectiveMountPath(items)).toEqual(mount)
  expect(collection.resolveEffectiveMountPath(masterDataResource('alone'))).toBeUndefined()
})

test('a new package id that no resource names leaves the collection as it is', () => {
  const collection = collectionOf(shops, items)
  expect(collection.renamePackageId(PackageId.trusted('base'), PackageId.trusted('new'))).toBe(collection)
})

test('player data has a collection of its own, whose empty one is shared', () => {
  const resource = userDataResource('items')
  const collection = Result.unwrap(UserDataResourceCollection.from([resource]))
  expect(collection.removeAll([resource.id])).toBe(UserDataResourceCollection.empty())
  expect(collection.addNew(resource)).toMatchObject({ error: { entity: 'UserDataResourceId' } })
})

test.each([
  ['nothing stands there yet', [], { value: undefined }],
  ['one with the model is used', [elementOf('md_shops', 0)], { value: { id: 'md_child0' } }],
  [
    'one of another model is refused',
    [{ ...elementOf('md_shops', 0), location: { service: 'shop', modelName: 'Price' } }],
    { error: { kind: 'unexpectedLocation', propertyName: 'offers' } },
  ],
  [
    'two are refused',
    [elementOf('md_shops', 0), elementOf('md_shops', 1)],
    { error: { kind: 'duplicated', propertyName: 'offers' } },
  ],
])('between a parent and a new child: %s', (_, stored, expected) => {
  const children = stored.map((fields, index) => masterDataResource(`child${index}`, fields))
  const placement = { parentId: shops.id, arrayProperty: KvxPropertyName.trusted('offers'), location: shops.location }
  expect(resolveExistingIntermediateResource(collectionOf(shops, ...children), placement)).toMatchObject(expected)
})
