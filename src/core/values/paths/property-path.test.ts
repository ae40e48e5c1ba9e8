/*
 * Checks how property paths are read, written back, compared and searched for overlaps and gaps,
 * along with the binding parameter paths and value paths that share their notation. Most cases
 * start from text, which the local `parse` turns into a path or throws on, so a mistyped case
 * cannot pass as a missing path.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath, ValuePath } from './property-path.ts'

const parse = (text: string) => {
  const path = PropertyPath.parse(text)
  if (path === undefined) throw new Error(`${text} is no path`)
  return path
}

/**
 * `deepPath(3)` gives `a.a.a`; 32 steps are accepted below and 33 refused.
 */
const deepPath = (steps: number): string => Array(steps).fill('a').join('.')

test.each(['rewards', 'rewards[0].count', 'a.b[9999].c', 'eventId.{eventName}', deepPath(32)])(
  '%s is a path and is written as it was read',
  (text) => {
    const path = parse(text)
    expect(PropertyPath.formatSteps(path.segments)).toBe(text)
    expect(BindingParameterPath.topLevelName(BindingParameterPath.trusted(text))).toBe(path.topLevel)
  },
)

// A step in braces cannot come first, and it counts towards the 32 steps, as the last row shows.
// The index 10000 is one more than the highest accepted.
test.each([
  '',
  'a b',
  'a..b',
  'a[01]',
  'a[-1]',
  'a[0][1]',
  '{eventName}',
  'rewards[10000]',
  'rewards[4000000000].count',
  deepPath(33),
  `${deepPath(32)}.{a}`,
])('%j is no path', (text) => {
  expect(PropertyPath.parse(text)).toBeUndefined()
  expect(BindingParameterPath.create(text).kind).toBe('failure')
})

test('only a whole field has elements and a name', () => {
  const field = BindingParameterPath.trusted('rewards')
  const element = BindingParameterPath.element(field, 3)
  expect(element).toBe('rewards[3]')
  expect([BindingParameterPath.canIndex(field), BindingParameterPath.canIndex(element)]).toEqual([true, false])
  // The field can have elements, but not at an index that parsing would refuse.
  expect(BindingParameterPath.canIndex(field, 10_000)).toBe(false)
  expect([BindingParameterPath.asPropertyName(field), BindingParameterPath.asPropertyName(element)]).toEqual([
    'rewards',
    undefined,
  ])
  expect(parse('rewards').isBelowTopLevel).toBe(false)
  expect(parse('rewards[3]').isBelowTopLevel).toBe(true)
})

// A shared beginning of the text is not enough: 'rewards' starts with 'reward' but does not lie in
// it. `isAncestorOf` is strict, so a path is not its own ancestor.
test('a path lies in another only at a step', () => {
  expect(isSameOrDescendantPropertyPath('reward.count', 'reward')).toBe(true)
  expect(isSameOrDescendantPropertyPath('reward[1]', 'reward')).toBe(true)
  expect(isSameOrDescendantPropertyPath('rewards', 'reward')).toBe(false)
  expect(PropertyPath.isAncestorOf(parse('a[1]'), parse('a[10]'))).toBe(false)
  expect(PropertyPath.isAncestorOf(parse('a'), parse('a'))).toBe(false)
  expect(PropertyPath.elementIndexOf(parse('a.b'), parse('a.b[2].c'))).toBe(2)
  expect(PropertyPath.elementIndexOf(parse('a.b'), parse('a.c[2]'))).toBeUndefined()
})

// Pairs are expected child by child in the order of the input, so 'a.b.c' comes with both its
// parents before 'a.b'. 'ab' lies in nothing, and `x` is indexed by two paths but has a field in a
// third.
test('overlaps are pairs of whole and part, and of array and object', () => {
  expect(PropertyPath.findOverlaps(['a.b.c', 'a', 'x[0]', 'x.y', 'x[1]', 'a.b', 'ab'], parse)).toEqual({
    ancestors: [
      { parent: 'a', child: 'a.b.c' },
      { parent: 'a.b', child: 'a.b.c' },
      { parent: 'a', child: 'a.b' },
    ],
    containers: [
      { array: 'x[0]', object: 'x.y' },
      { array: 'x[1]', object: 'x.y' },
    ],
  })
})

// The indices of `a` are sorted to 0, 2, 4, so the gap is at 1 and the item at 2 is named,
// although `a[4]` comes first in the input. `c` has 0 and 1 and is not reported.
test('a gap is reported for each array, with the first item behind it', () => {
  expect(PropertyPath.nonContiguousArrayIndices(['a[4]', 'a[2].b[1]', 'a[0]', 'c[1]', 'c[0]'], parse)).toEqual([
    { arrayPath: 'a', indices: [0, 2, 4], firstAfterGap: 'a[2].b[1]' },
    { arrayPath: 'a[2].b', indices: [1], firstAfterGap: 'a[2].b[1]' },
  ])
})

// The empty value path is written as empty text, which is no property path.
test('a value path is written like a property path', () => {
  expect(ValuePath.format(ValuePath.fromPropertyPath(parse('a[2].b')))).toBe('a[2].b')
  expect(ValuePath.format([])).toBe('')
  expect(Result.valueOrUndefined(BindingParameterPath.create('a[2].b'))).toBe('a[2].b')
})
