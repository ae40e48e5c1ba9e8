/*
 * Checks that keys drawn for new rows sort exactly where the rows were put, also as file names,
 * and that they stay short. The put helper draws keys for a place in a sorted list and splices
 * them in there; asRead then sorts the names as a folder would, and a difference between the two
 * orders fails the test.
 */
import { describe, expect, test } from 'vitest'
import { AuthoredValueRowKey } from './instance-records.ts'
import { compareRowKeys, RowKeyOrder } from './row-key-order.ts'

const keysOf = (...texts: string[]) => texts.map(AuthoredValueRowKey.trusted).sort(compareRowKeys)
const drawn = (count: number) => keysOf(...Array.from({ length: count }, AuthoredValueRowKey.generate))
/** As a folder gives them back. */
const asRead = (keys: readonly AuthoredValueRowKey[]) =>
  keys
    .map((key) => `${key}.json`)
    .sort()
    .map((name) => name.slice(0, -'.json'.length))

/** Puts new keys below the one at the place, and above all at -1. */
function put(keys: readonly AuthoredValueRowKey[], place: number, count = 1): readonly AuthoredValueRowKey[] {
  // At -1 this reads undefined, which asks for a place above all keys.
  const draw = new RowKeyOrder(keys).below(keys[place])
  return keys.toSpliced(place + 1, 0, ...Array.from({ length: count }, () => draw()))
}

const days = keysOf(...Array.from({ length: 12 }, (_, day) => `row_day_${day + 1}`))

describe('new rows are read where they were put, under short keys', () => {
  // Each placeOf gets the step and the present number of keys. In the last case, step 1 with 11
  // keys gives 7919 % 12 - 1 = 10, behind the last key; the places are the same on every run.
  test.each([
    ['below the one that was added last', (step: number) => 4 + step],
    ['below one and the same', () => 4],
    ['above all', () => -1],
    ['behind all', (_: number, count: number) => count - 1],
    ['at any place', (step: number, count: number) => ((step * 7919) % (count + 1)) - 1],
  ])('%s', (_, placeOf) => {
    for (const present of [drawn(10), put([], -1, 10), days]) {
      let keys = present
      for (let step = 0; step < 300; step += 1) keys = put(keys, placeOf(step, keys.length))
      expect(asRead(keys)).toEqual(keys)
      expect(Math.max(...keys.map(({ length }) => length))).toBeLessThan(60)
      expect(keys.every((key) => AuthoredValueRowKey.create(key).kind === 'success')).toBe(true)
    }
  })

  test('many at once, and others between these', () => {
    const keys = put(put(put(days, 3, 2000), 700, 50), 720, 3)
    expect(asRead(keys)).toEqual(keys)
    expect(Math.max(...keys.map(({ length }) => length))).toBeLessThan(40)
  })

  // The file ending takes part in the order: sword-2.json comes before sword.json, since a hyphen
  // sorts before a dot, though sword alone comes before sword-2.
  test.each([
    ['a longer one', ['row_day_1', 'row_day_10']],
    [
      'one that was written for another tool',
      ['1st', 'Row_A', 'row', 'row_', 'row_-', 'row_A', 'sword', 'sword-2', 'sword_'],
    ],
    ['one behind all that are drawn', ['row_day', 'row_zebra', 'row_zz', 'row_zz-']],
    ['one among those that are drawn behind all', ['row_day', 'row_z', 'row_z00000000n', 'row_z9b']],
    ['the highest that can be counted', ['row_day', 'row_z999999999']],
  ])('whatever people have called the files of others: %s', (_, names) => {
    let keys: readonly AuthoredValueRowKey[] = keysOf(...names)
    // Steps by two to pass the key just put in: each old key gets one new key below it and one
    // goes above all, hence 2 * n + 1.
    for (let place = -1; place < keys.length; place += 2) keys = put(keys, place)
    expect(asRead(keys)).toEqual(keys)
    expect(keys).toHaveLength(2 * names.length + 1)
  })
})

test('rows that two people put into one place stand there side by side', () => {
  const [mine, theirs] = [put(days, 3), put(days, 3)]
  const merged = keysOf(...new Set([...mine, ...theirs]))
  // Either of the two may come first, so places 4 and 5 are compared as a set.
  expect(new Set(merged.slice(4, 6))).toEqual(new Set([mine[4], theirs[4]]))
  expect(merged).toHaveLength(days.length + 2)
})
