import { describe, expect, test } from 'vitest'
import { MAX_NESTING_DEPTH, NestedTreeTraversal } from './nested-traversal.ts'
import { StaticValue, walkValue } from './static-value.ts'

const nested = (depth: number): unknown => {
  let value: unknown = 'core'
  for (let level = 0; level < depth; level += 1) value = [value]
  return value
}

const containing = (container: unknown[]): unknown[] => {
  container.push(container)
  return container
}

test.each<[string, StaticValue, StaticValue, boolean]>([
  ['members in another order', { a: 1, b: [2] }, { b: [2], a: 1 }, true],
  ['another order of elements', [1, 2], [2, 1], false],
  ['lists that differ in one element', [1, 2], [1, 3], false],
  ['another value of a member', { a: 1 }, { a: 2 }, false],
  ['a list and an object with the same entries', ['x'], { 0: 'x' }, false],
  ['0 and negative 0', 0, -0, true],
  ['null and an empty object', null, {}, false],
  ['a member that is only inherited', { toString: 'x' }, { other: 'x' }, false],
])('equality of %s', (_, a, b, isEqual) => {
  expect(StaticValue.equals(a, b)).toBe(isEqual)
})

test('an absent member equals a missing one', () => {
  const withAbsent: { a: number; b?: number } = { a: 1, b: undefined }
  expect(StaticValue.equals(withAbsent, { a: 1 })).toBe(true)
  expect(StaticValue.equals(withAbsent, { a: 1, c: 1 })).toBe(false)
})

test('a required value is answered by 0 and false, but not by blank text or an empty list', () => {
  expect([0, false, 'x', [null], {}].some(StaticValue.isEmptyForRequiredCheck)).toBe(false)
  expect([undefined, null, ' ', []].every(StaticValue.isEmptyForRequiredCheck)).toBe(true)
})

test.each([
  ['a text', 'x', 0],
  ['an empty list', [], 1],
  ['a list with an empty object', [{}], 2],
])('the height of %s', (_, value, height) => {
  expect(walkValue(value, new NestedTreeTraversal(), new Map())).toEqual({ kind: 'success', value: height })
})

describe('normalize', () => {
  test.each([
    ['a container inside itself', containing([]), 'circularReference'],
    ['nesting beyond the limit', nested(MAX_NESTING_DEPTH + 1), 'depthLimitExceeded'],
    // biome-ignore lint/suspicious/noSparseArray: the hole is what is refused
    ['a list with a hole', [1, , 2], 'unsupportedType'],
    [
      'an accessor',
      {
        get price() {
          return 1
        },
      },
      'unsupportedType',
    ],
    ['a member named by a symbol', { [Symbol('price')]: 1 }, 'unsupportedType'],
    ['a date', new Date(0), 'unsupportedType'],
    ['a number that saving would turn into null', [Number.POSITIVE_INFINITY], 'unsupportedType'],
    ['nothing', undefined, 'unsupportedType'],
  ])('refuses %s', (_, value, kind) => {
    expect(StaticValue.normalize(value)).toEqual({ kind: 'failure', error: { kind } })
  })

  test('gives plain data back as the same object, frozen', () => {
    const value = { rewards: [{ name: 'sword' }] }
    const normalized = StaticValue.normalize(value)
    expect(normalized).toEqual({ kind: 'success', value })
    expect(normalized.kind === 'success' && normalized.value).toBe(value)
    expect(Object.isFrozen(value.rewards[0])).toBe(true)
  })

  test('leaves out absent members and keeps the untouched parts', () => {
    const rewards = [1]
    const normalized = StaticValue.normalize({ rewards, note: undefined, ['__proto__']: 'own' })
    expect(normalized.kind).toBe('success')
    if (normalized.kind === 'failure') return
    expect(JSON.stringify(normalized.value)).toBe('{"rewards":[1],"__proto__":"own"}')
    expect(Object.values(normalized.value ?? {})[0]).toBe(rewards)
  })

  test('takes one object in two branches, and refuses a known one where it no longer fits', () => {
    const shared = { a: 1 }
    expect(StaticValue.normalize([shared, shared]).kind).toBe('success')
    const deep = nested(MAX_NESTING_DEPTH)
    expect(StaticValue.normalize(deep).kind).toBe('success')
    expect(StaticValue.normalize([deep])).toEqual({ kind: 'failure', error: { kind: 'depthLimitExceeded' } })
  })

  test('only plain data is in normalized form, and asking changes nothing', () => {
    const value = JSON.parse('{"a":[null]}')
    expect(StaticValue.isNormalized(value)).toBe(true)
    expect(Object.isFrozen(value)).toBe(false)
    expect(StaticValue.isNormalized({ a: undefined })).toBe(false)
  })
})
