/*
 * Checks the rules behind the mapping editor without drawing anything: what a field is offered,
 * how values are turned into text or names, and how mappings are worded. One small project and the
 * real catalog are built once and shared by the tests, which only read them. Fields are named by
 * their path in a single action, so an expectation rests on the types that the catalog gives for
 * that action.
 */
import { expect, test } from 'vitest'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { resourceOptionsOf, TransformResourceImports } from '#core/editing/action-transforms/resource-imports.ts'
import { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import {
  fittingKeys,
  fittingParameters,
  mountedKey,
  namedEntryIn,
  shownMapping,
  withPlaceholderText,
} from './mapped-values.ts'

const actionName = UnverifiedKvxActionName('KvxInventory:AcquireSimpleItemsByUserId')
/**
 * Short for making a path from a text, as nearly every case needs one.
 */
const path = BindingParameterPath.trusted
/**
 * The least that a text field needs, for cases where only its type matters.
 */
const text = { type: { kind: 'primitive', primitiveType: 'string' } } as const

/**
 * The transform has one string and one int64 parameter, so that a field of either type finds
 * exactly one. Pocket lies inside Bag, which gives two resources with a key each.
 */
const project = buildProject({
  shop: {
    transforms: { give: { parameters: { bag: 'string', amount: 'int64' } } },
    masterData: {
      Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } },
      Pocket: { model: 'inventory/SimpleInventoryModel', parent: 'Bag', bindings: { name: 'static pocket' } },
    },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('shop'))
const { local } = resourceOptionsOf(project, pkg, realCatalog)
/**
 * Nothing is imported and no dependency offers anything, so the keys in the tests come from the
 * package's own two resources.
 */
const imports = new TransformResourceImports({
  importedResourceRefs: [],
  localResources: local,
  dependencyResourceOptions: [],
})

// Reads each offered key back through mappingAt, which also shows that the mapping it makes names
// that key. Both keys are strings and fit inventoryName; a count takes neither, and a field
// unknown to the action gets an empty list instead of an error.
test('a field is offered the keys that it can hold', () => {
  const keysAt = (field: string) => {
    const found = fittingKeys(imports, OutputMappingLeaf.resolveByName(realCatalog, actionName, path(field)))
    return found.map(({ mappingAt }) => mappingAt(path(field)).keyPropertyName)
  }
  expect(keysAt('inventoryName')).toEqual(['namespaceName', 'inventoryName'])
  expect(keysAt('acquireCounts[0].count')).toEqual([])
  expect(keysAt('nothing')).toEqual([])
})

// The editor may hand over null or a number, but a placeholder is sent as text: null becomes an
// empty one and 5 becomes "5".
test.each<[StaticValue, string]>([
  ['{userId}', '{userId}'],
  [null, ''],
  [5, '5'],
])('a placeholder of %j is sent as %j', (value, sent) => {
  // The expectation spreads the mapping, so a lost or altered path would fail too.
  const mapping = OutputParameterMapping.defaultPlaceholder(path('userId'))
  expect(withPlaceholderText(mapping, value)).toEqual({ ...mapping, value: sent })
})

// An empty name and no name differ: null in a naming field still gets the name editor, with
// nothing in it, while an object there, or a text in a field that names no entry, gives undefined.
test.each<[string, StaticValue, string | undefined]>([
  ['inventoryName', 'pocket', 'pocket'],
  ['inventoryName', null, ''],
  ['inventoryName', { a: 1 }, undefined],
  ['timeOffsetToken', 'now', undefined],
])('%s with %j names the entry %j', (field, value, name) => {
  const named = namedEntryIn(value, { field: text, path: path(field), actionName }, realCatalog)
  expect(named?.name).toBe(name)
})

test('a key is shown with its resource, and with its name where there are several', () => {
  const [option] = local
  // Fails the test at once if the resource has no key, and so spares the lines below a check for
  // undefined.
  const key = option?.keys[0] ?? expect.unreachable()
  const keyPropertyName = KvxPropertyName.trusted('itemName')
  const resourceRef = ResourceRef.local('masterData', MasterDataResourceId.trusted('md_Pocket'))
  // Without keys the lookup finds no resource, which leads to the missing text. With keys it
  // returns the real option with its keys replaced, so the number of keys can be set by the case.
  const shown = (mapping: { readonly keyPropertyName?: KvxPropertyName }, keys?: readonly ModelKey[]) =>
    mountedKey(
      { resourceRef, ...mapping },
      { exportedResource: () => keys && option && { ...option, keys } },
      { labelOf: () => 'Pocket', missing: 'Gone' },
    )
  // The same key is passed twice merely to have two of them. The name is then added if the mapping
  // has one, and left out if not. With a single key, the last check wants the result to be the
  // same with and without the name, apart from the text.
  expect(shown({ keyPropertyName }, [key, key])).toMatchObject({ text: 'Pocket · itemName' })
  expect(shown({}, [key, key]).text).toBe('Pocket')
  expect(shown({ keyPropertyName }).text).toBe('Gone')
  // A stored mapping may leave the name of the only key out.
  expect(shown({}, [key])).toEqual({ ...shown({ keyPropertyName: key.externalName }, [key]), text: 'Pocket' })
})

// The counterpart for parameters: bag is a string and fits the name, amount is an int64 and fits
// the count, and an unknown field is offered none.
test('a field is offered the parameters of its type', () => {
  const [give] = pkg.actionTransforms
  const offered = (field: string) =>
    fittingParameters(
      give?.parameters.toArray() ?? [],
      OutputMappingLeaf.resolveByName(realCatalog, actionName, path(field)),
    ).map(({ name }) => name)
  expect([offered('inventoryName'), offered('acquireCounts[0].count'), offered('nothing')]).toEqual([
    ['bag'],
    ['amount'],
    [],
  ])
})

/**
 * An enum with one value whose label differs from it, so that the test can tell "Fast" from
 * "fast".
 */
const choice: Pick<FormField, 'type' | 'name'> = {
  name: KvxPropertyName.trusted('mode'),
  type: { kind: 'enum', values: [{ value: 'fast', label: { en: 'Fast', ja: '高速', ko: '빠름' } }] } as never,
}

// One row for each way a mapping is worded. Rows that expect a source name it as "from"; the
// others leave it open, since the comparison looks only at the properties listed.
test.each<[string, OutputParameterMapping, object]>([
  ['no parameter yet', OutputParameterMapping.parameter(path('a')), { text: undefined }],
  [
    'a parameter',
    OutputParameterMapping.parameter(path('a'), TransformParameterName.trusted('level')),
    { text: 'level' },
  ],
  ['a choice', OutputParameterMapping.static(path('a'), 'fast'), { text: 'Fast' }],
  ['a placeholder', OutputParameterMapping.defaultPlaceholder(path('a')), { text: '{userId}' }],
  [
    'a key of another resource',
    {
      kind: 'mountedResourceProperty',
      parameterName: path('a'),
      resourceRef: ResourceRef.local('masterData', MasterDataResourceId.trusted('md_Pocket')),
    },
    { text: 'Pocket' },
  ],
  [
    'a key that the resource gives',
    { kind: 'resourceKey', parameterName: path('given') },
    { text: 'pocket', from: 'pages:masterDataResourceEditor.fromResource' },
  ],
  [
    'a key that the resource will give',
    { kind: 'resourceKey', parameterName: path('later') },
    { text: '', from: 'pages:masterDataResourceEditor.filledByResource' },
  ],
])('%s is shown as it is', (_, mapping, shown) => {
  // Holds a value for "given" and none for "later", which makes the two resource keys differ: the
  // first shows "pocket", the second an empty text with another source.
  const context = {
    field: choice,
    language: 'en',
    keyValues: { given: 'pocket' },
    // Stands in for the lookup of mounted keys, which has a test of its own above.
    mountedText: () => 'Pocket',
  } as const
  expect(shownMapping(mapping, context)).toMatchObject(shown)
})
