/*
 * Tests the collection of action property transforms through its stored form: one transform for
 * each property, equality, the listing of nested calls, and the paths at which restoring reports
 * errors. The helpers fill in defaults, so that each case states only what differs.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { ActionPropertyTransformCollection } from './action-property-transform.ts'

const call = (transformId: string, ...args: readonly object[]): object => ({
  target: { kind: 'selected', transformPackageId: 'base', transformId },
  arguments: args,
})
/**
 * The given fields are spread last, so they replace the defaults, such as the mode or the whole
 * invocation.
 */
const transform = (property: string, fields: object = {}) => ({
  targetPropertyId: property,
  invocation: call('at_give'),
  mode: 'replace',
  ...fields,
})
const collection = (...transforms: readonly object[]) =>
  Result.unwrap(ActionPropertyTransformCollection.restore(transforms))

test('a property has one transform', () => {
  expect(ActionPropertyTransformCollection.restore([transform('a'), transform('a', { mode: 'append' })])).toMatchObject(
    {
      error: { cause: { kind: 'duplicate', entity: 'TargetPropertyId', value: 'a' } },
    },
  )
  // Empty collections are one shared object, which is why identity is expected.
  expect(collection()).toBe(ActionPropertyTransformCollection.empty())
})

test.each([
  ['the same in another order', [transform('b'), transform('a')], true],
  ['one less', [transform('a')], false],
  ['another mode', [transform('a'), transform('b', { mode: 'append' })], false],
  ['another call', [transform('a'), transform('b', { invocation: call('at_take') })], false],
])('%s: equal %s', (_, others, equal) => {
  // The left side stays the same throughout: a and b, both calling at_give and both in mode
  // replace.
  expect(collection(transform('a'), transform('b')).equals(collection(...others))).toBe(equal)
})

test('calls inside arguments are listed after their caller', () => {
  const nested = { parameterName: 'reward', source: { kind: 'actionTransformRef', invocation: call('at_inner') } }
  const transforms = collection(transform('a', { invocation: call('at_outer', nested) }), transform('b'))
  // The call nested in a comes before the one of b. A walk level by level would give at_outer,
  // at_give, at_inner instead.
  expect(transforms.invocations().map(({ target }) => target)).toMatchObject([
    { transformId: 'at_outer' },
    { transformId: 'at_inner' },
    { transformId: 'at_give' },
  ])
})

test('a transform of a domain type reads properties of its own rows', () => {
  const argument = { parameterName: 'count', source: { kind: 'domainProperty', source: { scopes: [] } } }
  expect(
    ActionPropertyTransformCollection.restore([transform('a', { invocation: call('at_give', argument) })]),
  ).toMatchObject({
    error: { path: [0, 'invocation', 'arguments', 0, 'source', 'source'] },
  })
  // The index in the path comes from the array and the rest from the transform, so the two have to
  // be joined in this order.
  expect(ActionPropertyTransformCollection.restore([transform('a', { mode: 'prepend' })])).toMatchObject({
    error: { path: [0, 'mode'], problem: { expected: 'replace or append' } },
  })
})
