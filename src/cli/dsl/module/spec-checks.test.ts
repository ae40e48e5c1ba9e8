import { expect, test } from 'vitest'
import { Bind } from './binding-makers.ts'
import { defineDomainType, defineMasterData, defineUiComponent, row } from './definitions.ts'
import { Prop } from './property-spec.ts'
import { checkSpec } from './spec-checks.ts'
import { UiItem, UiSource } from './ui-makers.ts'

const Item = defineDomainType('Item', { properties: { stack: Prop.int64(), next: Prop.ref('Item') } })
const header = { id: 'goods', version: '1.0.0' }

test('a package without faults has none, also where things lead back to themselves', () => {
  const group = defineMasterData({ model: { service: 'mission', modelName: 'MissionGroupModel' }, mount: Item })
  const task = defineMasterData({
    model: { service: 'mission', modelName: 'MissionTaskModel' },
    bindings: { targetCounter: { value: Bind.domainProperty(Item, 'stack') } },
    rowScope: {
      kind: 'matched',
      refType: Item,
      property: 'next',
      ancestor: () => parent,
      direction: 'childRefToAncestor',
    },
  })
  const parent = defineMasterData({ model: { service: 'mission', modelName: 'Namespace' }, children: [group, task] })
  const spec = {
    ...header,
    domainTypes: [Item],
    instances: [row(Item, 'gold', { stack: 5 })],
    masterDataResources: [parent],
    uiComponents: [defineUiComponent(Item, { items: [UiItem.label('Stack', { source: UiSource.prop('stack') })] })],
  }
  expect(checkSpec(spec)).toMatchObject({ errors: [], isReadable: true })
})

test.each<[string, object, string, string, boolean]>([
  [
    'a misspelt member',
    { domainTypes: [defineDomainType('Item', { properties: {}, singleEntri: true } as never)] },
    'domainTypes.Item.singleEntri',
    'is no member here; there are properties, compositeKey, singleEntry, localizedDisplay, localizedProperties, ' +
      'delegatedActions, sort',
    true,
  ],
  [
    'a text where a type belongs',
    { masterDataResources: [defineMasterData({ model: { service: 'a', modelName: 'b' }, mount: 'Item' as never })] },
    'package.masterDataResources[0].mount',
    'must be a type, not string',
    false,
  ],
  [
    'a type that is not defined yet',
    { instances: [row(undefined as never, 'gold', {})] },
    'package.instances[0].type',
    'is missing: a type belongs here',
    false,
  ],
  [
    'a type of another package that the script has made itself',
    {
      masterDataResources: [
        defineMasterData({
          model: { service: 'a', modelName: 'b' },
          rowScope: {
            kind: 'matched',
            refType: { kind: 'dependencyDomainType', name: 'Role' } as never,
            property: 'next',
            ancestor: () => defineMasterData({ model: { service: 'a', modelName: 'c' } }),
            direction: 'childRefToAncestor',
          },
        }),
      ],
    },
    'package.masterDataResources[0].rowScope.refType',
    'must be what type(…) of a dependency gives, not object',
    false,
  ],
  [
    'a binding without its source',
    {
      masterDataResources: [
        defineMasterData({
          model: { service: 'a', modelName: 'b' },
          bindings: { inner: { name: { kind: 'domainProperty' } } },
        }),
      ],
    },
    'package.masterDataResources[0].bindings.inner.name.source',
    'is missing: a source belongs here',
    false,
  ],
])('%s is told with its place', (_, parts, path, message, isReadable) => {
  expect(checkSpec({ ...header, ...parts })).toMatchObject({
    errors: [{ kind: 'schemaValidation', path, message }],
    isReadable,
  })
})

test('a method gives a new property and leaves the old one as it is', () => {
  const optional = Prop.string().display({ en: { label: 'Name' } })
  const required = optional.required().masterData()
  expect(required).toMatchObject({
    requirement: { kind: 'always' },
    bindingHint: 'masterData',
    localizedDisplay: { en: { label: 'Name' } },
  })
  expect(optional).toMatchObject({ requirement: { kind: 'never' } })
  expect(optional).not.toHaveProperty('bindingHint')
})
