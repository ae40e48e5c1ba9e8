/*
 * Checks, on small graphs written as plain records, the order, the cycles and the failure that
 * orderExpressionDependencies gives.
 */
import { expect, test } from 'vitest'
import { orderExpressionDependencies } from './dependency-order.ts'

const order = (graph: Record<string, string[]>) => orderExpressionDependencies(new Map(Object.entries(graph)))

test('every expression comes after those it references', () => {
  expect(order({ total: ['tax', 'net'], tax: ['net'], net: [], other: [] }).sorted).toEqual([
    'net',
    'tax',
    'total',
    'other',
  ])
})

test('each circle is reported once, by its shortest way back, apart from what only depends on it', () => {
  // The first cyclic name in key order is 'b'. It reaches 'a' directly as well as through 'c', so
  // the circle is reported as b, a, while 'c' still counts as cyclic.
  const result = order({ late: ['early'], early: ['b'], b: ['c', 'a'], c: ['a'], a: ['b'], self: ['self'], free: [] })
  expect(result).toEqual({
    sorted: ['free'],
    cycles: [['b', 'a'], ['self']],
    cyclicNodes: new Set(['a', 'b', 'c', 'self']),
    cycleDependentNodes: ['early', 'late'],
  })
})

test('a long chain of references does not overflow the call stack', () => {
  // Each name but the last references the next one, so p50000 must come out first.
  const graph = new Map(Array.from({ length: 50_000 }, (_, index) => [`p${index}`, [`p${index + 1}`]]))
  graph.set('p50000', [])
  expect(orderExpressionDependencies(graph).sorted.slice(0, 2)).toEqual(['p50000', 'p49999'])
})

test('a reference outside the graph is a programming error', () => {
  expect(() => order({ a: ['x'] })).toThrow("expression node 'a' references unknown node 'x'")
})
