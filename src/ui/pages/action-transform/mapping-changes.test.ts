/*
 * Checks how the mappings of one request field change when its source is switched. The cases run
 * fillFrom, switchField and mappingSources on small hand-made fields, with no catalog behind them.
 * Most start from a list that also holds an unrelated mapping, so each change has to leave its
 * neighbours alone. The expected results are plain mapping lists, compared in order where the
 * order matters.
 */
import { expect, test } from 'vitest'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { mappingKindOffers } from '#core/editing/action-transforms/mapping-kinds.ts'
import { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { fillFrom, type MappingSource, mappingSources, switchField } from './mapping-changes.ts'

const text: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }
/**
 * With no properties, nothing inside this object can be started, which is the edge case of the
 * switching test below.
 */
const box: CatalogSchemaType = {
  kind: 'innerModel',
  service: KvxServiceName.trusted('inventory'),
  modelName: KvxModelName.trusted('Box'),
  properties: [],
  isChildResource: false,
}
const texts: CatalogSchemaType = { kind: 'array', elementType: text }

const fieldOf = (name: string, type: CatalogSchemaType) => ({
  path: BindingParameterPath.trusted(name),
  slot: { name: KvxPropertyName.trusted(name), type },
})
const [bag, tags] = [fieldOf('bag', text), fieldOf('tags', texts)]
const other = OutputParameterMapping.static(BindingParameterPath.trusted('other'), 'stays')

const named = (name: string) => ({ name: TransformParameterName.trusted(name) })
/**
 * Stands in for the mappingAt of a fitting key: it takes the path and returns a mapping without a
 * keyPropertyName.
 */
const mounted = (parameterName: BindingParameterPath) => ({
  kind: 'mountedResourceProperty' as const,
  parameterName,
  resourceRef: ResourceRef.local('masterData', MasterDataResourceId.trusted('md_Bag')),
})
const nothing = { parameters: [], keys: [], parts: [] }

// Each row overrides a part of the empty offer. With size and bag on offer, the field bag takes
// the parameter of its own name; with size and color neither name matches, so just the kind is
// checked. Without keys the old value 'red' has to survive.
test.each<[string, MappingSource, Partial<Parameters<typeof fillFrom>[3]>, object]>([
  ['the parameter of its name', 'parameter', { parameters: [named('size'), named('bag')] }, { sourceParameter: 'bag' }],
  [
    'a parameter still to be chosen',
    'parameter',
    { parameters: [named('size'), named('color')] },
    { kind: 'parameter' },
  ],
  ['the key of a resource', 'resourceKey', { keys: [{ mappingAt: mounted }] }, { kind: 'mountedResourceProperty' }],
  ['what it had, without such a key', 'resourceKey', {}, { kind: 'static', value: 'red' }],
  ['a value still to be entered', 'static', {}, { kind: 'static', value: null }],
  ['a placeholder', 'placeholder', {}, { kind: 'placeholder' }],
])('a field gets %s', (_, source, offered, expected) => {
  const before = [OutputParameterMapping.static(bag.path, 'red'), other]
  const after = fillFrom(before, bag, source, { ...nothing, ...offered })
  // Still two mappings: the new one replaces that of bag instead of joining it.
  expect(after).toHaveLength(2)
  expect(after).toContain(other)
  // toMatchObject compares the listed properties alone, so the parameterName need not be repeated
  // in the table.
  expect(after.find(({ parameterName }) => parameterName === 'bag')).toMatchObject(expected)
})

const elementOf = (index: number, value: string) =>
  OutputParameterMapping.static(BindingParameterPath.element(tags.path, index), value)

test('a list is filled with the elements that it had before, else with those of its fixed value', () => {
  const whole = [other, OutputParameterMapping.static(tags.path, ['a', 'b'])]
  // No parts are kept here, so the fixed value ['a', 'b'] is split into one mapping for index 0
  // and one for index 1.
  expect(fillFrom(whole, tags, 'elements', nothing)).toEqual([other, elementOf(0, 'a'), elementOf(1, 'b')])
  // Kept parts win over the fixed value: 'c' comes back, and 'a' and 'b' are dropped.
  expect(fillFrom(whole, tags, 'elements', { ...nothing, parts: [elementOf(0, 'c')] })).toEqual([
    other,
    elementOf(0, 'c'),
  ])
})

test.each([
  ['a text waits for a parameter', bag, [OutputParameterMapping.parameter(bag.path)]],
  [
    'an object that needs nothing inside is there all the same',
    fieldOf('box', box),
    [OutputParameterMapping.static(BindingParameterPath.trusted('box'), {})],
  ],
])('switched on, %s', (_, field, added) => {
  const on = switchField([other], field, true)
  expect(on).toEqual([other, ...added])
  // Switching off undoes switching on, whether the field got a parameter or an empty object.
  expect(switchField(on, field, false)).toEqual([other])
})

const kindsFor = (currentMappingKind: OutputParameterMapping['kind']) =>
  mappingKindOffers({
    transformParameters: [],
    mountableResourceRefKeys: [],
    currentMappingKind,
    preserveResourceKeyWhenCurrent: true,
  }).availableKinds

test('nobody is offered to write a whole list by hand, unless it is stored so', () => {
  const offered = (present: MappingSource, parts?: 'elements') =>
    mappingSources(kindsFor('static'), present, parts).map(({ source }) => source)
  expect(offered('static')).toEqual(['parameter', 'static', 'placeholder'])
  // The source in use is 'elements', so 'static' is filtered out; in the next case it is in use
  // itself and stays.
  expect(offered('elements', 'elements')).toEqual(['elements', 'parameter', 'placeholder'])
  expect(offered('static', 'elements')).toEqual(['elements', 'parameter', 'static', 'placeholder'])
})
