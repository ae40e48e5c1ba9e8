/*
 * Tests the checks on the tree that resources form through their parents: circles, missing parents
 * and array elements that are filled twice or authored from two sides. Builders place resources
 * under a parent by short name, and the expected results fix both content and order, so that the
 * order of the input must not show.
 */
import { expect, test } from 'vitest'
import { STORED_PROGRAMS } from '#fixtures/stored-bindings.ts'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { actionListAuthoringConflicts, compareArrayElementPosition, diagnoseHierarchy } from './resource-hierarchy.ts'

/**
 * Takes the parent's name without the `md_` that its id begins with.
 */
const direct = (name: string, parent: string) =>
  masterDataResource(name, { parent: { kind: 'direct', parentId: `md_${parent}` } })
const element = (name: string, parent: string, index: number) =>
  masterDataResource(name, {
    parent: { kind: 'arrayElement', parentId: `md_${parent}`, arrayProperty: 'items', index },
  })
const root = masterDataResource('root')
/**
 * Spread beneath the expectation of each case, so a case names only what is wrong and the other
 * lists must be empty.
 */
const sound = { cycleEdges: [], orphanParents: [], arrayElementIndexCollisions: [] }

// In the case with circles, tail leads into z, y, x and back to z. It belongs to no circle itself,
// and `md_x` is the smallest of the three that do; b is its own parent. An index of 2 ** 53 - 1
// would be out of reach for code that counts up through the elements.
test.each([
  ['a tree', [direct('a', 'root'), root, element('b', 'a', 0), element('c', 'a', 1)], {}],
  [
    'circles, each with a tail',
    [direct('tail', 'z'), direct('z', 'y'), direct('y', 'x'), direct('x', 'z'), direct('b', 'b')],
    { cycleEdges: [{ resourceId: 'md_b' }, { resourceId: 'md_x' }] },
  ],
  [
    'missing parents',
    [direct('b', 'gone'), direct('a', 'b'), element('c', 'gone', 0)],
    {
      orphanParents: [
        { resourceId: 'md_b', missingParentId: 'md_gone' },
        { resourceId: 'md_c', missingParentId: 'md_gone' },
      ],
    },
  ],
  [
    'shared elements, also far behind all others',
    [
      root,
      element('d', 'root', 2 ** 53 - 1),
      element('c', 'root', 2 ** 53 - 1),
      element('b', 'root', 0),
      element('a', 'root', 0),
    ],
    {
      arrayElementIndexCollisions: [
        { parentId: 'md_root', arrayProperty: 'items', index: 0, resourceIds: ['md_a', 'md_b'] },
        { parentId: 'md_root', arrayProperty: 'items', index: 2 ** 53 - 1, resourceIds: ['md_c', 'md_d'] },
      ],
    },
  ],
])('%s', (_, resources, expected) => {
  expect(diagnoseHierarchy(resources)).toEqual({ ...sound, ...expected })
  // The reversed input makes walks start elsewhere and slots fill in another order, yet the
  // diagnosis must be the same.
  expect(diagnoseHierarchy(resources.toReversed())).toEqual({ ...sound, ...expected })
})

test('an action list is authored by its resource or by children, not by both', () => {
  const author = (program?: object) =>
    masterDataResource('root', { actionPropertyBindings: [{ propertyName: 'items', program }] })
  // The elements are given as b, a and expected as a, b. The direct child c fills no element and
  // must not be listed.
  const children = [element('b', 'root', 0), element('a', 'root', 1), direct('c', 'root')]
  expect(actionListAuthoringConflicts([author(STORED_PROGRAMS.concrete), ...children])).toEqual([
    { kind: 'actionListAuthoredTwice', parentId: 'md_root', propertyName: 'items', childIds: ['md_a', 'md_b'] },
  ])
  // A group without a program authors nothing, so the children are the only authors.
  expect(actionListAuthoringConflicts([author(), ...children])).toEqual([])
})

test('elements stand in the order of their index, behind resources that are none', () => {
  // Indexes 10 and 9 would be the wrong way round if compared as text.
  const [last, first] = [element('a', 'root', 10), element('b', 'root', 9)]
  expect([last, first, root].sort(compareArrayElementPosition)).toEqual([root, first, last])
})
