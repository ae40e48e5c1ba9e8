import { expect, test } from 'vitest'
import { z } from 'zod'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { guardedPropertyTree } from './property-tree-grammar.ts'
import { referenceGrammar } from './reference-grammar.ts'

const treeOf = (exactOptionals: boolean) => {
  const selection = z.string().min(1)
  return guardedPropertyTree({
    selection,
    references: referenceGrammar(selection, selection),
    exactOptionals,
    condition: z.strictObject({ kind: z.literal('isSet'), propertyName: z.string() }),
  })
}
const tree = treeOf(false)

const property = {
  id: 'prop_1',
  name: 'price',
  type: { kind: 'primitive', primitiveType: 'int32' } as unknown,
  requirement: { kind: 'always' },
  bindingHint: 'masterData',
}
const listOf = (declared: unknown[]) => ({
  kind: 'list',
  elementType: {
    kind: 'inlineElement',
    schema: { name: 'Reward', declared, elementKey: null, delegatedActions: [], sort: { key: null, direction: 'asc' } },
  },
})
const nestedList = (depth: number): unknown =>
  depth === 0 ? property.type : listOf([{ ...property, type: nestedList(depth - 1) }])

test.each([
  ['a plain property', property, true],
  ['an unknown member', { ...property, description: 'Price' }, false],
  ['no binding hint', { ...property, bindingHint: undefined }, false],
  ['an unknown binding hint', { ...property, bindingHint: 'asset' }, false],
  ['a display text', { ...property, localizedDisplay: { ja: { label: '値段' } } }, true],
  ['a display of another form', { ...property, localizedDisplay: { ja: '値段' } }, false],
  [
    'a condition',
    {
      ...property,
      requirement: { kind: 'conditional', condition: { kind: 'isSet', propertyName: 'x' }, requiredWhenMet: true },
    },
    true,
  ],
])('a domain type property with %s', (_, input, accepted) => {
  expect(tree.domainTypeProperty.safeParse(input).success).toBe(accepted)
})

test.each([
  ['inline elements without a schema', { kind: 'list', elementType: { kind: 'inlineElement', schema: null } }, true],
  ['inline elements inside inline elements', nestedList(3), true],
  ['lists', { kind: 'list', elementType: { kind: 'list', elementType: property.type } }, false],
  ['localized strings', { kind: 'list', elementType: { kind: 'localizedString' } }, false],
])('a list of %s', (_, input, accepted) => {
  expect(tree.domainPropertyType.safeParse(input).success).toBe(accepted)
})

test('a present display text without a value counts as absent, unless optionals are exact', () => {
  const input = { ...property, localizedDisplay: undefined }
  expect(tree.domainTypeProperty.safeParse(input).success).toBe(true)
  expect(treeOf(true).domainTypeProperty.safeParse(input).success).toBe(false)
  expect(treeOf(true).domainTypeProperty.safeParse(property).success).toBe(true)
})

test('a schema that declares itself, or nests too deep, is refused where it does', () => {
  const declared: unknown[] = []
  const circular = listOf(declared)
  declared.push({ ...property, type: circular })
  const issue = tree.domainTypeProperty.safeParse({ ...property, type: circular }).error?.issues[0]
  expect(issue).toMatchObject({
    message: 'Cyclic inline element schema',
    path: ['type', 'elementType', 'schema', 'declared', 0, 'type', 'elementType', 'schema'],
  })
  expect(tree.domainPropertyType.safeParse(nestedList(MAX_NESTING_DEPTH)).success).toBe(true)
  const tooDeep = tree.domainPropertyType.safeParse(nestedList(MAX_NESTING_DEPTH + 1))
  expect(tooDeep.error?.issues[0]?.message).toBe('Inline element schema depth exceeded')
})
