import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import {
  autoFixedZuqKeyPaths,
  collectZuqFieldMountHostParameterIssues,
  collectZuqFieldMountIncompatibilities,
} from './zuq-field-mounts.ts'
import { createPackageMountedResourceAccessor, createPackageMountedZuqKeyResolver } from './zuq-key-values.ts'

const mountOn = (resource: string, keys: Readonly<Record<string, string>>) => ({
  parameterName: 'replacedItemId',
  mountedResourceId: MasterDataResourceId.trusted(resource),
  keyMappings: Object.entries(keys).map(([zuqKeyName, sourceKeyName]) => ({ zuqKeyName, sourceKeyName })),
})
const ownKeys = { namespaceName: 'namespaceName', itemName: 'itemName' }

const project = buildProject({
  base: {
    masterData: {
      Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
      Sword: { model: 'shop/ItemModel', parent: 'Shop', bindings: { name: 'static sword' } },
      Discount: { model: 'shop/OfferModel', parent: 'Sword', bindings: { name: 'static half' } },
    },
  },
  game: {
    on: ['base'],
    types: { Item: { properties: { code: 'string' } } },
    masterData: {
      Axe: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.code' } },
      Quest: { model: 'quest/QuestModel', bindings: { name: 'static first' } },
    },
  },
})
const scope = { bound: requirePackage(project, PackageId.trusted('game')), catalog: smallCatalog }
const accessor = createPackageMountedResourceAccessor(scope)
const [axe] = scope.bound.pkg.structure.masterDataResources.toArray()
if (axe === undefined) throw new Error('the fixture has no resource')

test('a mounted resource gives its own keys and those of its parents, as far as they are fixed', () => {
  const keysOf = createPackageMountedZuqKeyResolver(scope)
  const staticKeysOf = (id: string) => {
    const keyValues = keysOf(MasterDataResourceId.trusted(id))?.keyValues
    return keyValues?.kind === 'resolved' ? keyValues.staticKeyNames : keyValues?.kind
  }
  expect(['md_Discount', 'md_Axe', 'md_Gone'].map(staticKeysOf)).toEqual([
    ['namespaceName', 'itemName', 'offerName'],
    [],
    undefined,
  ])
})

test.each([
  ['a resource of a dependency', mountOn('md_Sword', ownKeys), ['{namespaceName}', '{itemName}']],
  ['a resource whose key comes from rows', mountOn('md_Axe', ownKeys), []],
  ['a resource without such a key', mountOn('md_Shop', ownKeys), ['{namespaceName}']],
  ['no resource', { ...mountOn('', ownKeys), mountedResourceId: undefined }, []],
])('a field mounted on %s', (_, mount, expected) => {
  expect([...autoFixedZuqKeyPaths([mount], accessor)]).toEqual(expected.map((key) => `replacedItemId.${key}`))
})

test.each([
  ['of the model that the field names', 'md_Sword', []],
  ['above it', 'md_Shop', []],
  ['below it, in a dependency', 'md_Discount', ['absolute:base:masterData:md_Discount']],
  ['of another service, in the same package', 'md_Quest', ['local:masterData:md_Quest']],
])('a field can be mounted on a resource %s', (_, id, expected) => {
  const resource = { location: axe.location, zuqFieldMounts: [mountOn(id, {})] }
  const found = collectZuqFieldMountIncompatibilities(resource, smallCatalog, scope.bound)
  expect(found.map(({ mountedResourceRefKey }) => mountedResourceRefKey)).toEqual(expected)
})

test.each([
  ['a field that the model lacks', 'price', {}, [{ code: 'parameterNotInModel', modelName: 'ItemModel' }]],
  ['a field that holds no resource name', 'kind', { itemName: '' }, [{ code: 'parameterWithoutZuqFormat' }]],
  [
    'one wrong key',
    'replacedItemId',
    { itemName: 'a', other: 'b' },
    [{ code: 'unknownZuqKeyName', zuqKeyName: 'other' }],
  ],
])('a mount with %s', (_, parameterName, keys, expected) => {
  const model = smallCatalog.getModelFor(axe.location)
  const issues = model && collectZuqFieldMountHostParameterIssues({ ...mountOn('', keys), parameterName }, model)
  expect(issues).toEqual(expected)
})
