/*
 * Checks the list operations with strings whose letters are the items, so that each row shows the
 * lists side by side.
 */
import { expect, test } from 'vitest'
import { reordered, withItemFor, withListChange } from './list-change.ts'

test.each([
  ['nothing changed since', 'abc', 'cab', 'cab'],
  ['a new item follows its neighbour', 'axbc', 'cba', 'cbax'],
  ['new items at the beginning stay there, in their order', 'xyab', 'ba', 'xyba'],
  ['items that are gone are passed over', 'ac', 'cba', 'ca'],
])('another order: %s', (_, now, order, expected) => {
  expect(reordered([...now], [...order]).join('')).toBe(expected)
})

// The texts are the list now, as it was found, as it was left, and the result. In 'both have
// added' others added x and this change added c: the order 'acb' is taken, and x, which it does
// not name, goes behind its neighbour b.
test.each([
  ['nothing changed since', 'ab', 'ab', 'bac', 'bac'],
  ['both have added', 'abx', 'ab', 'acb', 'acbx'],
  ['what others removed stays away', 'a', 'ab', 'bac', 'ac'],
  ['what was removed here is gone', 'abx', 'ab', 'a', 'ax'],
  ['both have added the same', 'abc', 'ab', 'abc', 'abc'],
  ['others have another order', 'cba', 'abc', 'axbc', 'cbax'],
])('a change to a list that others have changed: %s', (_, now, before, after, expected) => {
  expect(withListChange([...now], { before: [...before], after: [...after] }).join('')).toBe(expected)
})

test.each([
  ['in the place of what it stands for', 'abc', 'B', 'aBc'],
  ['once for several', 'abcb', 'B', 'aBc'],
  ['at the end when it is new', 'ac', 'B', 'acB'],
  ['or goes', 'abc', undefined, 'ac'],
])('an item stands %s', (_, list, item, expected) => {
  expect(withItemFor([...list], (each) => each === 'b', item).join('')).toBe(expected)
})
