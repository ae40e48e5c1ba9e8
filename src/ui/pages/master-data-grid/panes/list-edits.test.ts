/*
 * Checks that values and keys change together under each kind of edit, and when a known list is
 * given new keys.
 */
import { expect, test } from 'vitest'
import { editedList, keysFor, type ListEdit } from './list-edits.ts'

// Each case starts with a, b, c under the keys 0, 1, 2; the last two columns are the joined values
// and keys after the edit.
test.each<[string, ListEdit, string, string]>([
  ['one that is added comes last', { kind: 'add', element: 'd' }, 'abcd', '0123'],
  ['one that is typed anew keeps its fields', { kind: 'replace', index: 1, element: 'x' }, 'axc', '012'],
  ['one that goes takes its fields along', { kind: 'remove', index: 0 }, 'bc', '12'],
  ['one that moves takes its fields along', { kind: 'move', index: 2, step: -1 }, 'acb', '021'],
  ['the last one moves no further', { kind: 'move', index: 2, step: 1 }, 'abc', '012'],
])('of the elements of a list %s', (_, edit, values, keys) => {
  const list = ['a', 'b', 'c']
  const edited = editedList(list, keysFor(list), edit)
  expect([edited.values.join(''), edited.known.keys.join('')]).toEqual([values, keys])
})

test('the elements of a list that others have changed begin with new fields', () => {
  const known = keysFor(['a', 'b'])
  // Equal length is enough to keep the keys.
  expect(keysFor(['b', 'a'], known)).toBe(known)
  expect(keysFor(['a', 'b', 'c'], known).keys).toEqual([2, 3, 4])
})
