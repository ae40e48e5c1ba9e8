import { expect, test } from 'vitest'
import { StaticValueBinding } from '#core/model/bindings/value-binding.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { expandStaticAncestors } from './static-values.ts'

const pathOf = BindingParameterPath.trusted
const bindingOf = (path: string, value: StaticValue) => Result.unwrap(StaticValueBinding.create(pathOf(path), value))
const bindingsOf = (values: Readonly<Record<string, StaticValue>>) =>
  Object.entries(values).map(([path, value]) => bindingOf(path, value))

test.each([
  [
    'a place inside an object',
    { price: { amount: 5, tax: { rate: 1 } }, name: 'a' },
    'price.tax.rate',
    { name: 'a', 'price.amount': 5, 'price.tax.rate': 1 },
  ],
  [
    'a place inside a list',
    { prices: [{ amount: 5 }, 7] },
    'prices[0].amount',
    { 'prices[1]': 7, 'prices[0].amount': 5 },
  ],
  ['a whole field', { price: { amount: 5 } }, 'price', { price: { amount: 5 } }],
])('opens the fixed values around %s', (_, values, path, expected) => {
  expect(expandStaticAncestors(bindingsOf(values), path, bindingOf)).toEqual(Result.success(bindingsOf(expected)))
})

test.each([
  ['request.price', { '1st': 5 }, { kind: 'staticObjectKeyNotFieldName', parameterName: 'price', key: '1st' }],
  ['prices[0]', [5], { kind: 'invalidArrayPath', path: 'prices[0]' }],
])('refuses to open %s where a part can have no binding', (path, value, failure) => {
  expect(expandStaticAncestors([bindingOf(path, value)], `${path}.amount`, bindingOf)).toEqual(Result.failure(failure))
})
