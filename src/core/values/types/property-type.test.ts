import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { PropertyType } from './property-type.ts'

const item = DomainTypeId.trusted('dt_item')

test.each([
  [{ kind: 'primitive', primitiveType: 'int32' }],
  [{ kind: 'enum', values: [] }],
  [{ kind: 'ref' }],
  [{ kind: 'inline', targetTypeId: 'dt_item' }],
  [{ kind: 'acquireAction' }],
  [{ kind: 'localizedString' }],
  [{ kind: 'list', elementType: { kind: 'enum', values: ['a', 'a'] } }],
])('the stored type %j is restored', (stored) => {
  expect(PropertyType.restore(stored)).toEqual({ kind: 'success', value: stored })
})

test.each([
  ['a text', 'int32', [], 'property type'],
  ['an unknown kind', { kind: 'map' }, ['kind'], 'property type kind'],
  ['an inherited name as kind', { kind: 'toString' }, ['kind'], 'property type kind'],
  ['an unknown primitive', { kind: 'primitive', primitiveType: 'int' }, ['primitiveType'], 'primitive type'],
  ['an enum of numbers', { kind: 'enum', values: [1] }, ['values'], 'list of text'],
  [
    'a list in a list',
    { kind: 'list', elementType: { kind: 'list', elementType: { kind: 'ref' } } },
    ['elementType', 'kind'],
    'property type kind',
  ],
])('%s is refused at its place', (_, stored, path, expected) => {
  expect(PropertyType.restore(stored)).toMatchObject({
    kind: 'failure',
    error: { path, problem: { kind: 'invalidField', expected } },
  })
})

test.each([
  ['a field of another kind', { kind: 'ref', values: [] }],
  ['a reserved character in the target', { kind: 'ref', targetTypeId: 'a:b' }],
])('%s is refused', (_, stored) => {
  expect(PropertyType.restore(stored).kind).toBe('failure')
})

test('a transform parameter holds neither inline records nor localized text', () => {
  const parameter = { kind: 'list', elementType: { kind: 'ref', targetTypeId: item } }
  expect(PropertyType.restoreParameter(parameter)).toEqual({ kind: 'success', value: parameter })
  expect(PropertyType.restoreParameter({ kind: 'localizedString' })).toMatchObject({ error: { path: ['kind'] } })
  expect(PropertyType.restoreParameter({ kind: 'list', elementType: { kind: 'inline' } })).toMatchObject({
    error: { path: ['elementType', 'kind'] },
  })
})

test.each<[PropertyType, string]>([
  [PropertyType.enum(['a', 'b']), 'enum(a, b)'],
  [{ kind: 'ref' }, 'ref'],
  [{ kind: 'list', elementType: { kind: 'ref', targetTypeId: item } }, 'list<ref<Item>>'],
  [{ kind: 'list', elementType: { kind: 'inlineElement', schema: null } }, 'list<inlineElement>'],
])('the type %j reads as %s', (type, text) => {
  expect(PropertyType.format(type, () => 'Item')).toBe(text)
})

test('the referenced type is found through a list, that of inline records only on request', () => {
  const refs: PropertyType = { kind: 'list', elementType: { kind: 'ref', targetTypeId: item } }
  const inline: PropertyType = { kind: 'inline', targetTypeId: item }
  expect(PropertyType.referencedTypeId(refs, { includeInline: false })).toBe(item)
  expect(PropertyType.referencedTypeId(inline, { includeInline: false })).toBeUndefined()
  expect(PropertyType.referencedTypeId(inline, { includeInline: true })).toBe(item)
})

test('the first repeated enum value is found', () => {
  expect(PropertyType.findDuplicateEnumValue(PropertyType.enum(['a', 'b', 'c', 'b', 'a']))).toBe('b')
  expect(PropertyType.findDuplicateEnumValue(PropertyType.enum(['a', 'A']))).toBeUndefined()
})

test('one single reference is told from none and several', () => {
  const owner = { name: 'owner', type: { kind: 'ref', targetTypeId: item } } as const
  const buyer = { name: 'buyer', type: { kind: 'ref', targetTypeId: item } } as const
  const items = { name: 'items', type: { kind: 'list', elementType: { kind: 'ref', targetTypeId: item } } } as const
  const find = (accepted: readonly string[]) =>
    PropertyType.findScalarRefProperty([owner, items, buyer], ({ name }) => accepted.includes(name))
  expect(find(['items'])).toEqual({ kind: 'none' })
  expect(find(['items', 'buyer'])).toEqual({ kind: 'one', property: buyer })
  expect(find(['owner', 'buyer'])).toEqual({ kind: 'multiple', properties: [owner, buyer] })
})
