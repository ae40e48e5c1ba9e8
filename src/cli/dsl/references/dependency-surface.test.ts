import { expect, test } from 'vitest'
import { Bind } from '#cli/dsl/module/binding-makers.ts'
import { type Dependency, dependency } from './dependency-surface.ts'
import type { SurfaceDocument, SurfaceType } from './surface-document.ts'

const item: SurfaceType = {
  id: 'dt_Item',
  singleEntry: false,
  shippedRowIds: [],
  canonicalPackageId: 'goods',
  canonicalTypeId: 'dt_Item',
  mountedBy: [],
  uiComponents: {},
  properties: { slots: 'prop_slots' },
  propertyDetails: {},
  inlineSchemas: {
    slots: {
      properties: { id: 'id', gem: 'prop_gem', parts: 'prop_parts' },
      elementKey: null,
      uiComponents: {},
      inlineSchemas: { parts: { properties: { id: 'id', size: 'prop_size' }, elementKey: null, uiComponents: {} } },
    },
  },
}
const surface: SurfaceDocument = {
  packageId: 'goods',
  types: { Item: item },
  actionTransforms: { give: { id: 'at_give' }, take: { id: 'at_take' } },
  actionTransformSignatures: {
    give: { parameters: { item: { type: 'string', required: true }, count: { type: 'int64', required: false } } },
  },
  masterDataResources: {},
}
const goods = dependency(surface)

test.each<[string, (goods: Dependency) => unknown, string]>([
  ['an unknown type', () => goods.type('Itm'), 'Surface "goods" publishes no type "Itm". It has Item'],
  ['a name that all objects have', () => goods.typeId('constructor'), 'publishes no type "constructor"'],
  [
    'arguments that do not fit',
    () => goods.transformCall('give', { itm: Bind.static('gold') }),
    'ActionTransform "give" has no parameter "itm" and needs the required parameter "item". ' +
      'Its parameters: item (string, required), count (int64)',
  ],
  [
    'a transform of an old surface',
    () => goods.transformCall('take', {}),
    'publishes no parameters of ActionTransform "take"; write the surface again with dsl surfaces',
  ],
  [
    'a type without such a list',
    () => goods.inlineElements('Item', 'gems', []),
    '"Item" publishes no owned schema "gems"',
  ],
  [
    'an id of an element',
    () => goods.inlineElements('Item', 'slots', [{ parts: [{ id: 'a' }] }]),
    'owned schema "Item.slots.parts" derives its id; a value cannot set it',
  ],
  ['no surface at all', () => dependency(JSON.parse('{"a":1}')), 'takes the content of a surface file'],
])('%s ends the evaluation', (_, use, message) => {
  expect(() => use(goods)).toThrow(message)
})

test('the elements of a list are stored under the ids of their properties', () => {
  expect(goods.inlineElements('Item', 'slots', [{ gem: 'ruby', parts: [{ size: 1 }] }])).toEqual([
    { prop_gem: 'ruby', prop_parts: [{ prop_size: 1 }] },
  ])
})
