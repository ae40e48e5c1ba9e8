/*
 * Pins down what callers of the collections rely on: which error wins when items clash, which
 * order edits keep, and when an edit hands back the very same object. One small subclass and one
 * set of rules serve the tests.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { Collection, EditableCollection, mapIfChanged, type SecondaryKey } from './collection.ts'

type Item = { readonly id: string; readonly name: string }
const item = (id: string, name = id): Item => ({ id, name })

const byName: SecondaryKey<Item, string> = {
  extract: ({ name }) => name,
  onCollision: ({ id, name }) => `name ${name} of ${id}`,
}
const rules = {
  keyOf: ({ id }: Item) => id,
  duplicateError: ({ id, name }: Item) => `duplicate ${id} (${name})`,
  missingError: (id: string) => `missing ${id}`,
  secondaryKeys: [byName],
}

class Items extends EditableCollection<string, Item, Items> {
  protected override regenerate(byKey: ReadonlyMap<string, Item>): Items {
    return new Items(byKey)
  }
}
const build = (...items: Item[]) =>
  Result.unwrap(Collection.buildUnique({ ...rules, items, build: (byKey) => new Items(byKey) }))

test.each([
  ['the later item of one key is reported', [item('a'), item('b'), item('a', 'again')], 'duplicate a (again)'],
  ['a shared name is reported', [item('a', 'same'), item('b', 'same')], 'name same of b'],
  ['the key is tested before the name', [item('a', 'same'), item('a', 'same')], 'duplicate a (same)'],
])('%s', (_, items, error) => {
  // `build` would give 'built', so a failure also shows that it is not used after a clash.
  expect(Collection.buildUnique({ ...rules, items, build: () => 'built' })).toEqual(Result.failure(error))
})

test('edits keep the order and the class, and refuse what breaks a rule', () => {
  const items = build(item('b'), item('a'))
  const replaced = Result.unwrap(items.replaceUnique(item('b', 'new'), rules))
  expect(replaced).toBeInstanceOf(Items)
  // Setting a key that a `Map` already has keeps its place, so the new `b` stays first.
  expect(replaced.toArray()).toEqual([item('b', 'new'), item('a')])
  expect(Result.unwrap(items.addUnique(item('c'), rules)).toArray()).toEqual([item('b'), item('a'), item('c')])
  expect(items.toArray()).toEqual([item('b'), item('a')])

  expect(items.addUnique(item('a', 'other'), rules)).toEqual(Result.failure('duplicate a (other)'))
  expect(items.addUnique(item('c', 'a'), rules)).toEqual(Result.failure('name a of c'))
  // Only the replaced item is exempt from the name test; here the name belongs to `a`, another
  // item.
  expect(items.replaceUnique(item('b', 'a'), rules)).toEqual(Result.failure('name a of b'))
  expect(items.replaceUnique(item('c'), rules)).toEqual(Result.failure('missing c'))
  expect(items.removeExisting('c', rules.missingError)).toEqual(Result.failure('missing c'))
  expect(Result.unwrap(items.removeExisting('b', rules.missingError)).toArray()).toEqual([item('a')])
  // Both items map to the key `same`. The one made from `a` comes second, so it is the one
  // reported.
  expect(items.mapUniqueEntries(({ name }) => item('same', name), rules)).toEqual(Result.failure('duplicate same (a)'))
})

test('an edit that changes nothing gives the same collection', () => {
  const a = item('a')
  const items = build(a, item('b'))
  // `toBe` tests identity. Items are compared by reference, so an equal copy of `a` would count as
  // a change.
  expect(items.withUpserted(a, 'a')).toBe(items)
  expect(items.withRemovedKeys(['c'])).toBe(items)
  // The name `a` is taken, but by the item being replaced, so this is no collision.
  expect(Result.unwrap(items.replaceUnique(a, rules))).toBe(items)
  expect(Result.unwrap(items.mapUniqueEntries((same) => same, rules))).toBe(items)
  const list = [1, 2]
  expect(mapIfChanged(list, (number) => number)).toBe(list)
  expect(mapIfChanged(list, (number) => number * 2)).toEqual([2, 4])
})
