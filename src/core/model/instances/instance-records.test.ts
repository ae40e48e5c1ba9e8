/*
 * Pins how rows and overrides are read from their stored form, refused and written back. Plain
 * objects go through the restore functions, and the results are unwrapped or matched against an
 * error with its path. Further tests build a new row from entries and lay overrides over a row's
 * values. Each test makes its own records on top of the shared type and property ids, so their
 * order does not matter.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  AuthoredDomainInstance,
  AuthoredValueRowKey,
  createRowRestore,
  OverlayDomainInstance,
  restoreAuthored,
  restoreInstanceValues,
  restoreOverlay,
} from './instance-records.ts'

const type = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }
const price = PropertyId.trusted('prop_price')
const code = PropertyId.trusted('prop_code')

test('a row reads back as it was written', () => {
  const stored = { type, id: 'sword', rowKey: 'row_1', values: { prop_price: 5, prop_tags: ['a', null] } }
  const row = Result.unwrap(restoreAuthored(structuredClone(stored)))
  expect(row.values.get(price)).toBe(5)
  // Compared as text, so the order of the fields and of the values counts too, and the null inside
  // the list has to survive.
  expect(JSON.stringify(AuthoredDomainInstance.toSnapshotDto(row))).toBe(JSON.stringify(stored))
})

test('an override reads back as it was written', () => {
  const stored = { type, sourceInstanceId: 'sword', overrides: { prop_price: 3 }, suppressed: true }
  const overlay = Result.unwrap(restoreOverlay(structuredClone(stored)))
  expect(JSON.stringify(OverlayDomainInstance.toSnapshotDto(overlay))).toBe(JSON.stringify(stored))
})

test.each([
  ['a list in place of values', [], ['values'], { kind: 'invalidField', expected: 'record' }],
  ['a name that is no property id', { 'a b': 1 }, ['values', 'a b'], { kind: 'invalidComposition' }],
  ['a value for the row id', { id: 'x' }, ['values', 'id'], { kind: 'invalidValue', reason: 'reservedId' }],
  ['a value that JSON cannot write', { x: Number.NaN }, ['values', 'x'], { reason: 'unsupportedType' }],
])('restoring refuses %s', (_, json, path, problem) => {
  expect(restoreInstanceValues('values', json)).toMatchObject({ error: { path, problem } })
})

test('rows of one list share their type, and each is checked as if it stood alone', () => {
  const rows = createRowRestore()
  const stored = { type, id: 'sword', rowKey: 'row_1', values: { prop_price: 5 } }
  // Each row is cloned, so a type shared by both can only come from the restore's own memory, not
  // from the input.
  const [first, second] = [stored, stored].map((row) => Result.unwrap(rows.authored(structuredClone(row))))
  expect(second?.type).toBe(first?.type)
  // The remembered type is still that of 'base' here, and this row must not be given it.
  expect(rows.authored({ ...stored, type: { ...type, packageId: 'event' } })).toMatchObject({
    value: { type: { packageId: 'event' } },
  })
  expect(rows.authored({ ...stored, type: { ...type, name: 'Item' } })).toMatchObject({
    error: { path: ['type', 'name'] },
  })
  // The id is refused although this restore has already accepted other rows, because a refused
  // name is not remembered as known.
  expect(rows.authored({ ...stored, values: { id: 'x' } })).toMatchObject({ error: { path: ['values', 'id'] } })
})

test('a new row takes no value for its id', () => {
  const head = { type, id: DomainTypeInstanceId.trusted('sword'), rowKey: AuthoredValueRowKey.generate() }
  expect(AuthoredDomainInstance.create({ ...head, values: [[price, 5]] })).toMatchObject({ kind: 'success' })
  expect(AuthoredDomainInstance.create({ ...head, values: [[PropertyId.trusted('id'), 'x']] })).toMatchObject({
    error: { refusal: { code: 'instanceIdValueNotAllowed' } },
  })
  expect(AuthoredDomainInstance.create({ ...head, values: [[price, () => 5]] })).toMatchObject({
    error: { refusal: { code: 'instanceValueNotStorable', propertyId: price, reason: 'unsupportedType' } },
  })
})

test('overrides stand in the place of the values that they change', () => {
  const overlay = Result.unwrap(
    restoreOverlay({
      type,
      sourceInstanceId: 'sword',
      overrides: { prop_code: 'x', prop_price: 3 },
      suppressed: false,
    }),
  )
  const values = new Map([[price, 5]])
  // The overrides name prop_code first, yet prop_price leads the result: it keeps the row's place
  // and takes 3, while prop_code is new to the row and goes to the end.
  expect([...OverlayDomainInstance.applyTo(overlay, values)]).toEqual([
    [price, 3],
    [code, 'x'],
  ])
  expect(OverlayDomainInstance.writesValues(overlay)).toBe(true)
  expect(OverlayDomainInstance.writesValues({ ...overlay, suppressed: true })).toBe(false)
  expect(OverlayDomainInstance.applyTo({ ...overlay, overrides: new Map() }, values)).toBe(values)
})
