/*
 * Checks the functions that read and change one part of an entry, without any rendering. The first
 * tests cover how a choice of source or value turns into a part, complete or still waiting. The
 * others write parts into records, actions and bindings and read them back, to show that
 * neighbouring parts and entries stay as they were.
 */
import { expect, test } from 'vitest'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ElementProjectionBinding } from '#core/model/bindings/user-data/element-projection-binding.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { ActionTransformId, DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import {
  type EntryPart,
  partFrom,
  partOfAction,
  partOfRecord,
  partOfValue,
  withActionPart,
  withEntry,
  withRecordPart,
} from './entry-parts.ts'

const propertyId = PropertyId.trusted('prop_today')
const one = [{ value: propertyId }]
const two = [...one, { value: 'prop_total' }]

const leftOut: EntryPart = { kind: 'skip' }
const daily: EntryPart = { kind: 'static', value: 'daily' }
const intoToday: EntryPart = { kind: 'domainProperty', propertyId }

// While a property is awaited the former part stays, so `daily` is still in force with two
// candidates. Turning to a value drops the property at once. The 0 shows that only null counts as
// emptied, not every falsy value.
test.each([
  ['goes into the only property', partFrom('domainProperty', daily, one), { part: intoToday }],
  ['waits for one of several', partFrom('domainProperty', daily, two), { part: daily, choosing: 'domainProperty' }],
  ['waits for a value', partFrom('static', intoToday, two), { part: leftOut, choosing: 'static' }],
  ['is left out', partFrom('skip', intoToday, two), { part: leftOut }],
  ['must have a value', partOfValue(0), { part: { kind: 'static', value: 0 } }],
  ['has its value emptied', partOfValue(null), { part: leftOut, choosing: 'static' }],
])('a part of an entry %s', (_, choice, expected) => {
  expect(choice).toEqual(expected)
})

test('a part that is left out already does not change', () => {
  // `toBe` and not `toEqual`: `PartRow` compares parts by identity to tell whether there is
  // anything to report, so the same object has to come back.
  expect(partFrom('static', leftOut, two).part).toBe(leftOut)
})

const [reset, value] = [KvxPropertyName.trusted('resetType'), KvxPropertyName.trusted('value')]
const empty = { selectors: [], projections: [] }

test.each([
  ['is left out', leftOut, { selectors: [{ fieldName: reset, value: 'daily' }], projections: [] }],
  [
    'is a condition',
    daily,
    {
      selectors: [
        { fieldName: reset, value: 'daily' },
        { fieldName: value, value: 'daily' },
      ],
      projections: [],
    },
  ],
  [
    'goes into a property',
    intoToday,
    {
      selectors: [{ fieldName: reset, value: 'daily' }],
      projections: [{ fieldName: value, targetPropertyId: propertyId }],
    },
  ],
])('one part of a record %s, and the others stay', (_, part, expected) => {
  // The part starts once as a selector and once as a projection. A change of kind must therefore
  // take it out of the other list too, or the record would hold the field twice.
  for (const before of [daily, intoToday]) {
    const record = withRecordPart(withRecordPart(empty, reset, daily), value, before)
    const changed = withRecordPart(record, value, part)
    expect(changed).toEqual(expected)
    expect([partOfRecord(changed, reset), partOfRecord(changed, value)]).toEqual([daily, part])
  }
})

test('one part of an action is read, and the others stay', () => {
  const [item, count] = [TransformParameterName.trusted('item'), TransformParameterName.trusted('count')]
  const target = TransformTarget.selected(PackageId.trusted('game'), ActionTransformId.trusted('at_giveItem'))
  const given = withActionPart({ target, arguments: [] }, item, intoToday)
  // `count` is written twice, and the second write has to replace the first instead of adding
  // another argument of that name.
  const counted = withActionPart(withActionPart(given, count, intoToday), count, daily)
  expect([partOfAction(counted, item), partOfAction(counted, count)]).toEqual([intoToday, daily])
  // Leaving `count` out removes its argument entirely, which gives back the entry that had only
  // `item`.
  expect(withActionPart(counted, count, leftOut)).toEqual(given)
})

test('an entry is replaced, removed or added', () => {
  const [first, second, third] = ['1', '2', '3'].map((text) =>
    withRecordPart(empty, value, { kind: 'static', value: text }),
  )
  // Narrows the three for the type checker; mapping three texts yields three entries.
  if (!first || !second || !third) throw new Error('There are three entries')
  const binding: ElementProjectionBinding = {
    kind: 'elementProjection',
    parameterName: KvxPropertyName.trusted('values'),
    targetMountPath: MountPath.local(DomainTypeId.trusted('dt_Counter')),
    entries: [first, second],
  }
  expect(withEntry(binding, 0, third).entries).toEqual([third, second])
  expect(withEntry(binding, 0, undefined).entries).toEqual([second])
  // Position 2 equals the length of the list, so nothing is replaced and the entry is appended.
  expect(withEntry(binding, 2, third).entries).toEqual([first, second, third])
})
