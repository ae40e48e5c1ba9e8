/*
 * Checks how the keys of a referenced resource are found and which value wins, on one small
 * project that all tests share. The first table exercises the preparation alone, the single test
 * covers the step from player data to its master data, and the last table runs the complete
 * resolver on a row.
 */
import { expect, test } from 'vitest'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveTargetResourceAndPackage } from './mounted-resource-property.ts'
import { createResourceKeyResolver } from './output-resource-keys.ts'
import { prepareResourceKeyResolution } from './resource-key-resolution.ts'

/**
 * `Items` reads its name from the property `code` of a row, while `Fixed` and `Shop` have static
 * names. Both item resources sit under `Shop`, so `namespaceName` is `main` for either.
 */
const project = buildProject({
  base: {
    types: { Item: { properties: { code: 'string' } } },
    masterData: {
      Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
      Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', bindings: { name: 'Item.code' } },
      Fixed: { model: 'shop/ItemModel', parent: 'Shop', bindings: { name: 'static sword' } },
    },
    userData: { Bought: { model: 'shop/Purchase', master: 'Items' } },
  },
})
const bound = requirePackage(project, PackageId.trusted('base'))
const resourceId = (name: string) => MasterDataResourceId.trusted(`md_${name}`)
const refOf = (name: string) => ResourceRef.local('masterData', resourceId(name))

// `expected` has two meanings: the static keys if preparation succeeds, and the unresolved names
// if it fails. In the first case `itemName` has an owner but no static value, because it depends
// on the row.
test.each([
  ['own and parent keys', ['itemName', 'namespaceName'], ['md_Items', 'md_Shop'], { namespaceName: 'main' }],
  ['a key that the model lacks', ['itemName', 'offerName'], undefined, ['offerName']],
  ['a path inside a field', ['items[0].itemName'], undefined, ['items[0].itemName']],
])('the keys of a referenced resource: %s', (_, names, owners, expected) => {
  const target = resolveTargetResourceAndPackage(refOf('Items'), bound)
  if (target === undefined) throw new Error('The package has the resource')
  const bindings = names.map((name) => ({ parameterName: BindingParameterPath.trusted(name) }))
  const prepared = prepareResourceKeyResolution(bindings, target, smallCatalog)
  // A case that lands in the wrong branch fails too: a record of keys never equals the list of
  // names, and `owners` is undefined where a failure is expected.
  if (prepared.kind === 'failure') {
    expect(prepared.error).toEqual({ reason: 'unresolvedKeys', keyNames: expected })
  } else {
    const { keys, staticKeys } = prepared.value
    expect(keys.map(({ candidates }) => candidates[0]?.ownerResource.id)).toEqual(owners)
    expect(Object.fromEntries(staticKeys.map(({ parameterName, value }) => [parameterName, value]))).toEqual(expected)
  }
})

// `Bought` names `Items` as its master, so the target is the master data and not the user data
// resource.
test('data of a player has the keys of its master data', () => {
  const ref = ResourceRef.local('userData', UserDataResourceId.trusted('ud_Bought'))
  expect(resolveTargetResourceAndPackage(ref, bound)?.resource.id).toBe('md_Items')
})

const mountedKey = (parameterName: string, resource: string, keyPropertyName?: string) => ({
  kind: 'mountedResourceProperty',
  parameterName,
  resourceRef: refOf(resource),
  ...(keyPropertyName === undefined ? {} : { keyPropertyName }),
})

// In the third case the mounted `sword` beats the row's `axe`. In the fourth, `Items` gives
// nothing for `offerName`, and `itemName` stays out although `Fixed` itself would supply `sword`.
test.each<[string, string, readonly object[], Readonly<Record<string, StaticValue>>]>([
  ['of the row itself', 'Items', [], { itemName: 'axe', namespaceName: 'main' }],
  ['of another resource are known when they are fixed', 'Fixed', [], { itemName: 'sword', namespaceName: 'main' }],
  ['of a mounted resource come first', 'Items', [mountedKey('itemName', 'Fixed')], { itemName: 'sword' }],
  [
    'of a mounted resource that has no value leave the field empty',
    'Fixed',
    [mountedKey('itemName', 'Items', 'offerName')],
    { namespaceName: 'main' },
  ],
])('keys %s', (_, resource, parameterMappings, expected) => {
  const output = Result.unwrap(
    ActionTransformDirectOutput.restore({
      kind: 'direct',
      resourceRef: refOf(resource),
      parameterMappings,
      conditions: [],
    }),
  )
  // The row comes from `Items` in every case, even where the output refers to `Fixed`.
  const rowResource = bound.pkg.masterDataResources.get(resourceId('Items'))
  if (rowResource === undefined) throw new Error('The package has the resource')
  const resolver = createResourceKeyResolver({ pkg: bound.pkg, project, catalog: smallCatalog })
  // The stub answers `axe` to whatever it is asked, so `axe` marks a value read from the row,
  // while `sword` and `main` come from static bindings.
  const keys = Object.fromEntries(resolver(output, rowResource, { getValue: () => 'axe' }))
  expect(keys).toMatchObject(expected)
  // `toMatchObject` accepts extra keys, so an `itemName` that should be absent has to be checked
  // on its own.
  expect('itemName' in keys).toBe('itemName' in expected)
})
