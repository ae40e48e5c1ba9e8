import { expect, test } from 'vitest'
import { z } from 'zod'
import { guardedPropertyTree } from '#core/values/grammars/property-tree-grammar.ts'
import { referenceGrammar } from '#core/values/grammars/reference-grammar.ts'
import { MAX_NESTING_DEPTH, NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { Result } from '#core/values/result.ts'
import { FULL_STORED_TYPES, inlineListOf, storedProperty, storedSchema } from '#fixtures/stored-types.ts'
import { DeclaredProperties, elementSchemaOf } from './property-tree.ts'
import { authoringPropertyTypeInput } from './property-type-input.ts'
import { type PropertyReading, propertyOf, propertyTypeOf } from './restore-property.ts'

const reading = (mode: PropertyReading['mode']): PropertyReading => ({ mode, traversal: new NestedTreeTraversal() })

test.each([
  ['text', 'text', [], 'domain type property'],
  [
    'an unknown hint before a broken id',
    { ...storedProperty('a b'), bindingHint: 'asset' },
    ['bindingHint'],
    'binding hint',
  ],
  [
    'a type without elements',
    storedProperty('a', { type: { kind: 'list' } }),
    ['type', 'elementType'],
    'list element type',
  ],
  [
    'a list of lists',
    storedProperty('a', { type: { kind: 'list', elementType: { kind: 'list' } } }),
    ['type', 'elementType', 'kind'],
    'property type kind',
  ],
  [
    'a member beside the schema',
    storedProperty('a', { type: { kind: 'list', elementType: { kind: 'inlineElement', schema: null, min: 1 } } }),
    ['type', 'elementType', 'min'],
    'no such field',
  ],
  [
    'a broken property inside elements',
    storedProperty('a', { type: inlineListOf(storedSchema([storedProperty('b', { requirement: null })])) }),
    ['type', 'elementType', 'schema', 'declared', 0, 'requirement'],
    'requirement',
  ],
])('restoring refuses %s', (_, stored, path, expected) => {
  expect(propertyOf(stored)).toMatchObject({ error: { path, problem: { expected } } })
})

test.each(FULL_STORED_TYPES.local.declared)('the property $name is stored and written alike', (stored) => {
  const grammar = guardedPropertyTree({
    selection: z.string(),
    references: referenceGrammar(z.string(), z.string()),
    exactOptionals: true,
    condition: z.never(),
  })
  expect(propertyOf(stored).kind).toBe('success')
  expect(grammar.domainTypeProperty.parse(stored)).toEqual(stored)
})

test('element schemas nest to a limit', () => {
  const nested = (depth: number): Readonly<Record<string, unknown>> =>
    inlineListOf(depth === 0 ? null : storedSchema([storedProperty('deeper', { type: nested(depth - 1) })]))
  expect(propertyTypeOf(nested(MAX_NESTING_DEPTH)).kind).toBe('success')
  const refused = propertyTypeOf(nested(MAX_NESTING_DEPTH + 1))
  expect(refused).toMatchObject({ error: { problem: { kind: 'invalidValue', reason: 'depthLimitExceeded' } } })
})

test.each([
  ['the name of the row id', storedProperty('a', { name: 'id' }), { code: 'reservedPropertyName', propertyName: 'id' }],
  ['the id of the row id', storedProperty('a', { id: 'id' }), { code: 'duplicatePropertyId', propertyId: 'id' }],
  [
    'a hint that its type cannot have',
    storedProperty('a', { type: { kind: 'localizedString' } }),
    { code: 'localizedStringRequiresAssetDelivery', propertyName: 'a', bindingHint: 'none' },
  ],
])('a stored property may have %s, a new one may not', (_, stored, error) => {
  expect(propertyOf(stored).kind).toBe('success')
  for (const mode of ['create', 'update'] as const) {
    expect(propertyOf(stored, reading(mode))).toMatchObject({
      error: { path: [], problem: { kind: 'invalidComposition' }, cause: { errors: [error] } },
    })
  }
})

test('an update continues the property of its id, without the checks of a new one', () => {
  const rewards = storedProperty('rewards', {
    type: inlineListOf(
      storedSchema([storedProperty('code'), storedProperty('text', { type: { kind: 'localizedString' } })]),
    ),
    localizedDisplay: { en: { label: 'Rewards' } },
  })
  const previous = Result.unwrap(propertyOf(rewards))
  const current = Result.unwrap(DeclaredProperties.from([previous]))
  expect(Result.unwrap(propertyOf(structuredClone(rewards), reading('update'), current))).toBe(previous)

  const renamed = Result.unwrap(propertyOf({ ...rewards, name: 'prizes' }, reading('update'), current))
  expect(renamed).toMatchObject({ id: previous.id, name: 'prizes' })
  expect(renamed.type).toBe(previous.type)
})

test('a form may leave targets open, also inside elements', () => {
  const shop = { ...storedProperty('shop'), type: { kind: 'ref', targetTypeId: '' } } as const
  const schema = { ...storedSchema([]), declared: [shop] }
  const input = { kind: 'list', elementType: { kind: 'inlineElement', schema } } as const
  const type = Result.unwrap(authoringPropertyTypeInput(input))
  expect(elementSchemaOf(type)?.declared.toArray()).toMatchObject([{ type: { kind: 'ref' } }])
  expect(authoringPropertyTypeInput({ kind: 'inline', targetTypeId: null })).toEqual(Result.success({ kind: 'inline' }))
  expect(authoringPropertyTypeInput({ kind: 'inline', targetTypeId: 'a b' })).toMatchObject({
    error: { path: ['targetTypeId'] },
  })
})
