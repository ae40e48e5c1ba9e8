/*
 * Checks that domain types and master data come out in an order that does not depend on how they
 * were stored. The inputs are deliberately shuffled, and ids alone are compared.
 */
import { expect, test } from 'vitest'
import { domainTypesInReadingOrder, masterDataInReadingOrder } from './reading-order.ts'

test('local types come before overlays, each by name and then by id', () => {
  const types = [
    { kind: 'overlay', id: 'dt_1', name: 'Armor' },
    { kind: 'local', id: 'dt_3', name: 'Shop' },
    { kind: 'local', id: 'dt_2', name: 'shop' },
    { kind: 'local', id: 'dt_4', name: 'Item' },
  ] as const
  // `Shop` and `shop` yield the same name key, so the id decides between them.
  expect(domainTypesInReadingOrder(types).map(({ id }) => id)).toEqual(['dt_4', 'dt_2', 'dt_3', 'dt_1'])
})

const resource = (id: string, modelName: string, parent?: string | readonly [parent: string, list: string]) => ({
  id,
  location: { service: 'shop', modelName },
  ...(parent === undefined
    ? {}
    : typeof parent === 'string'
      ? { parent: { kind: 'direct' as const, parentId: parent } }
      : { parent: { kind: 'arrayElement' as const, parentId: parent[0], arrayProperty: parent[1] } }),
})

// `orphan` names a parent that is not stored, so it is placed among the roots.
test('each resource follows its parent, direct children before elements of lists', () => {
  const stored = [
    resource('element', 'Alpha', ['root', 'prices']),
    resource('other root', 'Zeta'),
    resource('grandchild', 'Alpha', 'child'),
    resource('child', 'Zeta', 'root'),
    resource('root', 'Item'),
    resource('orphan', 'Beta', 'gone'),
    resource('first child', 'Item', 'root'),
  ]
  expect(masterDataInReadingOrder(stored).map(({ id }) => id)).toEqual([
    'orphan',
    'root',
    'first child',
    'child',
    'grandchild',
    'element',
    'other root',
  ])
})

test('resources in a circle come last, each once, with what hangs on them', () => {
  const stored = [
    resource('hanging', 'Alpha', 'b'),
    resource('b', 'Beta', 'c'),
    resource('c', 'Gamma', 'b'),
    resource('root', 'Item'),
  ]
  // Nothing here is reachable from a root except `root` itself. The rest follow by model name,
  // which puts `hanging` ahead of its parent `b`.
  expect(masterDataInReadingOrder(stored).map(({ id }) => id)).toEqual(['root', 'hanging', 'b', 'c'])
})
