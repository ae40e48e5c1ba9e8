import { describe, expect, test, vi } from 'vitest'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import {
  type AggregationFunctionName,
  type AggregationSource,
  createAggregateReader,
  evaluateAggregationFunction,
} from './aggregation.ts'

const priceId = PropertyId.trusted('prop_price')
const integer: PropertyType = { kind: 'primitive', primitiveType: 'int32' }

const itemsWith = (...values: unknown[]): AggregationSource => ({
  name: 'Item',
  properties: [
    { id: priceId, name: 'price', type: integer },
    { id: PropertyId.trusted('prop_label'), name: 'label', type: { kind: 'primitive', primitiveType: 'string' } },
    {
      id: PropertyId.trusted('prop_rewards'),
      name: 'rewards',
      type: { kind: 'list', elementType: { kind: 'inlineElement', schema: null } },
    },
  ],
  rows: values.map((value) => ({ storedValue: (id) => (id === priceId ? value : undefined) })),
})

const typeName = 'Item'
test.each<[string, AggregationFunctionName, string, unknown[], unknown]>([
  ['sum skips null', 'SUM', 'prop_price', [2, null, 3], 5],
  ['minimum skips null', 'MIN', 'prop_price', [2, null, 3], 2],
  ['maximum skips absent values', 'MAX', 'prop_price', [-2, undefined, -3], -2],
  ['sum of no values is zero', 'SUM', 'prop_price', [null], 0],
  [
    'maximum of no values',
    'MAX',
    'prop_price',
    [null],
    { code: 'EXPR_EMPTY_AGGREGATION', functionName: 'MAX', typeName, propertyName: 'price' },
  ],
  [
    'text in a row',
    'SUM',
    'prop_price',
    [1, '5'],
    { code: 'EXPR_NON_NUMERIC_AGGREGATION_VALUE', functionName: 'SUM', typeName, propertyName: 'price' },
  ],
  [
    'a fraction where whole numbers belong',
    'SUM',
    'prop_price',
    [1, 1.5],
    { code: 'EXPR_NON_NUMERIC_AGGREGATION_VALUE', functionName: 'SUM', typeName, propertyName: 'price' },
  ],
  [
    'unknown property by id',
    'SUM',
    'prop_gone',
    [],
    { code: 'EXPR_UNKNOWN_PROPERTY', typeName, propertyReference: { kind: 'id', propertyId: 'prop_gone' } },
  ],
  [
    'unknown property by name',
    'SUM',
    'price',
    [],
    { code: 'EXPR_UNKNOWN_PROPERTY', typeName, propertyReference: { kind: 'name', propertyName: 'price' } },
  ],
  ['text property', 'SUM', 'prop_label', [], { code: 'EXPR_NON_NUMERIC_PROPERTY', typeName, propertyName: 'label' }],
  [
    'inline list property',
    'SUM',
    'prop_rewards',
    [],
    { code: 'EXPR_NON_NUMERIC_PROPERTY', typeName, propertyName: 'rewards' },
  ],
])('%s', (_, functionName, propertyArgument, values, expected) => {
  const result = evaluateAggregationFunction({ functionName, propertyArgument }, itemsWith(...values))
  expect(result.kind === 'success' ? result.value : result.error).toEqual(expected)
})

describe('the aggregate reader', () => {
  const typeId = DomainTypeId.trusted('dt_item')
  const mount = MountPath.inlineElement(MountPath.local(typeId), [PropertyId.trusted('prop_rewards')])
  const sum = { functionName: 'SUM', propertyArgument: 'prop_price' } as const

  test('resolves an inline list once, also when that fails', () => {
    const cause = { kind: 'storageError', message: 'gone' } as const
    const resolve = vi.fn(() => Result.failure(cause))
    const read = createAggregateReader(new Map(), resolve)
    const error = { code: 'EXPR_AGGREGATION_SOURCE_UNRESOLVED', mount, cause }
    const selector = { kind: 'inlineElement', mount: structuredClone(mount) } as const
    expect(read({ ...sum, selector: { kind: 'inlineElement', mount } })).toEqual(Result.failure(error))
    expect(read({ ...sum, functionName: 'MAX', selector })).toEqual(Result.failure(error))
    expect(resolve).toHaveBeenCalledTimes(1)
  })

  test('refuses a type that the package does not deploy', () => {
    const read = createAggregateReader(new Map(), () => Result.success(itemsWith()))
    expect(read({ ...sum, selector: { kind: 'ordinary', typeId } })).toEqual(
      Result.failure({ code: 'EXPR_UNKNOWN_DOMAIN_TYPE', typeReference: { kind: 'id', typeId } }),
    )
  })
})
