import fc from 'fast-check'
import { expect, test } from 'vitest'
import { StaticValueBinding } from '#core/model/bindings/value-binding.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { authoredSlotsOf, type MergeEntry, mergeNestedBindings } from './merged-bindings.ts'
import { areBindingValuesEquivalent, expandStaticAncestors } from './static-values.ts'

const pathOf = BindingParameterPath.trusted
const bindingOf = (path: string, value: StaticValue) => Result.unwrap(StaticValueBinding.create(pathOf(path), value))
const bindingsOf = (values: Readonly<Record<string, StaticValue>>) =>
  Object.entries(values).map(([path, value]) => bindingOf(path, value))

const entryOf = (binding: StaticValueBinding): MergeEntry => ({
  path: PropertyPath.fromBindingParameterPath(binding.parameterName),
  binding: { ...binding, authoredBinding: binding },
})

const merge = (bindings: readonly StaticValueBinding[]) => {
  const [first, ...others] = bindings.map(entryOf)
  if (first === undefined) throw new Error('Nothing to merge')
  return mergeNestedBindings([first, ...others], first.path.topLevel)
}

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

const member = fc.stringMatching(/^[a-z]{1,3}$/)
const plainValue = fc.letrec<{ value: StaticValue; object: StaticValue }>((tie) => ({
  value: fc.oneof({ maxDepth: 3 }, fc.integer(), fc.string(), tie('object')),
  object: fc.dictionary(member, tie('value'), { minKeys: 1, maxKeys: 3 }),
})).object

test('an opened value merges into an equal one', () => {
  fc.assert(
    fc.property(plainValue, fc.array(member, { minLength: 1, maxLength: 3 }), (value, steps) => {
      const opened = expandStaticAncestors([bindingOf('top', value)], ['top', ...steps].join('.'), bindingOf)
      return areBindingValuesEquivalent(merge(Result.unwrap(opened)).value, value)
    }),
  )
})

test('a value of the whole field that is no object gives way to those of its parts', () => {
  expect(merge(bindingsOf({ price: 'five', 'price.amount': 5 }))).toMatchObject({
    value: { amount: 5 },
    issues: [{ kind: 'nestedBindingNotMerged', parameterName: 'price' }],
  })
})

test.each([
  ['parts that share no place', ['price.amount', 'price.tax'], ['price.amount', 'price.tax']],
  ['names that differ by letter case', ['price.amount', 'price.Amount'], []],
  ['a part inside another', ['price.tax', 'price.tax.rate', 'price.amount'], ['price.amount']],
  ['whole values', ['price', 'price'], ['price']],
])('knows which authored bindings stand in a field that merges %s', (_, paths, expected) => {
  const slots = authoredSlotsOf(paths.map((path) => entryOf(bindingOf(path, 1))))
  expect(slots.map(({ parameterName }) => parameterName)).toEqual(expected)
})
