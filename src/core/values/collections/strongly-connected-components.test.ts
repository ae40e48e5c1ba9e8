/*
 * Checks the grouping of nodes, the order of the groups, and the behaviour on deep and on
 * incomplete graphs.
 */
import { expect, test } from 'vitest'
import { stronglyConnectedComponents } from './strongly-connected-components.ts'

const graph = (edges: Record<string, string[]>) => new Map(Object.entries(edges))

// The edge from f to c does not draw c into the circle of d, e and f, because c is already closed
// by then.
test('components come dependencies first, their members in the order of discovery', () => {
  const found = stronglyConnectedComponents(
    graph({ a: ['b'], b: ['a'], c: ['a', 'c'], d: ['e'], e: ['f'], f: ['d', 'c'] }),
  )
  expect(found.components).toEqual([['a', 'b'], ['c'], ['d', 'e', 'f']])
  expect([...found.componentOf]).toEqual([
    ['a', 0],
    ['b', 0],
    ['c', 1],
    ['d', 2],
    ['e', 2],
    ['f', 2],
  ])
})

// The last node has no successors, so it is closed first and becomes component 0.
test('a long chain does not exhaust the call stack', () => {
  const length = 100_000
  const chain = new Map(Array.from({ length }, (_, node) => [node, node + 1 < length ? [node + 1] : []]))
  expect(stronglyConnectedComponents(chain).components[0]).toEqual([length - 1])
})

test('an edge to an unknown node is a broken invariant', () => {
  expect(() => stronglyConnectedComponents(graph({ a: ['x'] }))).toThrow(
    "Programming invariant violated: node 'x' has no adjacency entry",
  )
})
