/*
 * Runs putBinding and clearPlace over tables of fixed values. Each record of paths and values
 * becomes a list of static bindings, and the result is compared with the list made from the
 * expected record. As lists are compared, the order of the keys in an expected record counts as
 * well.
 */
import { expect, test } from 'vitest'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { clearPlace, putBinding } from './put-binding.ts'

const fixed = (values: Readonly<Record<string, StaticValue>>): readonly RuntimeValueBinding[] =>
  Object.entries(values).map(([name, value]) => ({
    kind: 'static',
    parameterName: BindingParameterPath.trusted(name),
    value,
  }))

test.each([
  ['a field gets a value', { a: 1 }, { b: 2 }, { a: 1, b: 2 }],
  ['another value takes its place', { a: 1, b: 1, c: 1 }, { b: 2 }, { a: 1, b: 2, c: 1 }],
  [
    'a part of a fixed object',
    { price: { item: 'gold', count: 1 } },
    { 'price.count': 2 },
    { 'price.item': 'gold', 'price.count': 2 },
  ],
  ['an object that was left out', { price: null }, { 'price.count': 2 }, { 'price.count': 2 }],
  [
    'a whole object in place of its parts',
    { 'price.item': 'gold', 'price.count': 1 },
    { price: null },
    { price: null },
  ],
])('%s', (_, before, put, after) => {
  const [binding] = fixed(put)
  expect(binding && Result.unwrap(putBinding(fixed(before), binding))).toEqual(fixed(after))
})

// An emptied element is put back at the end of the list, which is why names[0] follows names[1]
// here. It comes back as {} when the path went on inside it, and as null when the path was the
// element itself.
test.each([
  ['a field', { a: 1, b: 2 }, 'a', { b: 2 }],
  ['the last field of an element, which stays', { 'prices[0].count': 1 }, 'prices[0].count', { 'prices[0]': {} }],
  [
    'an element of plain values, which stays',
    { 'names[0]': 'a', 'names[1]': 'b' },
    'names[0]',
    { 'names[1]': 'b', 'names[0]': null },
  ],
])('nothing fills %s any more', (_, before, path, after) => {
  expect(Result.unwrap(clearPlace(fixed(before), BindingParameterPath.trusted(path)))).toEqual(fixed(after))
})
