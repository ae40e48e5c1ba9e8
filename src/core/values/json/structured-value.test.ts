import { expect, test } from 'vitest'
import { MAX_NESTING_DEPTH } from './nested-traversal.ts'
import type { StaticValue } from './static-value.ts'
import { createMutableStructuredValue, normalizeStructuredValue, setNestedValue } from './structured-value.ts'

test('a nested write creates the containers that its path needs', () => {
  const root = createMutableStructuredValue()
  setNestedValue(root, [{ name: 'rewards', index: 2 }, { name: 'count' }], 5)
  setNestedValue(root, [{ name: '__proto__' }, { name: 'toString' }], 'plain member')
  expect(JSON.stringify(normalizeStructuredValue(root, 'test'))).toBe(
    '{"rewards":[null,null,{"count":5}],"__proto__":{"toString":"plain member"}}',
  )
})

test('a nested write leaves shared containers as they were', () => {
  const shared = { list: [{ count: 1 }], inner: { count: 1 } }
  const root = Object.assign(createMutableStructuredValue(), shared)
  setNestedValue(root, [{ name: 'list', index: 0 }, { name: 'count' }], 2)
  setNestedValue(root, [{ name: 'inner' }, { name: 'count' }], 2)
  expect(root).toEqual({ list: [{ count: 2 }], inner: { count: 2 } })
  expect(shared).toEqual({ list: [{ count: 1 }], inner: { count: 1 } })
})

test('a value as deep as the limit may stand under a path', () => {
  let value: StaticValue = 1
  for (let depth = 0; depth < MAX_NESTING_DEPTH; depth += 1) value = [value]
  const root = createMutableStructuredValue()
  setNestedValue(root, [{ name: 'a' }], value)
  expect(normalizeStructuredValue(root, 'test')).toEqual({ a: value })
})

test('an element index beyond those of a path is a broken invariant', () => {
  expect(() => setNestedValue(createMutableStructuredValue(), [{ name: 'a', index: 4_000_000_000 }], 1)).toThrow()
})
