import { expect, test } from 'vitest'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { PrimitiveType } from './primitive-type.ts'

const outOfInt32 = { kind: 'int32OutOfRange', min: -2147483648, max: 2147483647 }

test.each<[PrimitiveType, unknown, object | undefined]>([
  ['string', '', undefined],
  ['string', null, { kind: 'typeMismatch', expected: 'string', actualType: 'null' }],
  ['bool', 'true', { kind: 'typeMismatch', expected: 'bool', actualType: 'string' }],
  ['int32', 2147483647, undefined],
  ['int32', 2147483648, outOfInt32],
  ['int32', -2147483649, outOfInt32],
  ['int32', 1.5, { kind: 'int32ExpectedInteger' }],
  ['int32', Number.NaN, { kind: 'int32ExpectedInteger' }],
  ['int32', '12', { kind: 'typeMismatch', expected: 'int32', actualType: 'string' }],
  ['int64', 2 ** 53 - 1, undefined],
  ['int64', 1.5, { kind: 'int64ExpectedInteger' }],
  ['int64', 2 ** 53, { kind: 'int64UnsafeInteger' }],
  ['float32', 3.4e38, undefined],
  ['float32', 0.1, undefined],
  ['float32', 2 ** 128 - 2 ** 103, { kind: 'float32OutOfRange' }],
  ['float32', Number.NaN, { kind: 'floatNaN', primitiveType: 'float32' }],
  ['float64', 1e308, undefined],
  ['float64', '1', { kind: 'typeMismatch', expected: 'float64', actualType: 'string' }],
  ['float64', Number.NEGATIVE_INFINITY, { kind: 'floatNotFinite', primitiveType: 'float64' }],
  ['timestamp', 0, { kind: 'typeMismatch', expected: 'timestamp', actualType: 'number' }],
])('%s against %s', (type, value, issue) => {
  expect(PrimitiveType.validateValue(value, type)).toEqual(issue)
})

test.each([
  ['2024-02-29T12:30:15Z', Date.UTC(2024, 1, 29, 12, 30, 15)],
  ['2024-02-29T12:30:15.500Z', Date.UTC(2024, 1, 29, 12, 30, 15, 500)],
  ['2024-02-29T12:30:15.5Z', 'timestampInvalidValue'],
  ['2023-02-29T00:00:00Z', 'timestampInvalidValue'],
  ['2024-01-01T24:00:00Z', 'timestampInvalidValue'],
  ['2024-01-01T09:00:00+09:00', 'timestampInvalidValue'],
  ['0000-01-01T00:00:00Z', 'timestampInvalidValue'],
  // Without a zone the platform would read the local time of each machine.
  ['2024-01-01T00:00:00', 'timestampInvalidFormat'],
  ['tomorrow', 'timestampInvalidFormat'],
])('the timestamp %s', (text, expected) => {
  const result = PrimitiveType.parseTimestamp(text)
  expect(result.kind === 'success' ? result.value : result.error.kind).toBe(expected)
})

test('a value widens only where every value of its type fits', () => {
  const pairs = PrimitiveType.kinds.flatMap((from) =>
    PrimitiveType.kinds
      .filter((to) => from !== to && PrimitiveType.isWideningCompatible({ from, to }))
      .map((to) => `${from} to ${to}`),
  )
  expect(pairs).toEqual(['int32 to int64', 'int32 to float64', 'float32 to float64'])
  expect(PrimitiveType.isWideningCompatible({ from: 'bool', to: 'bool' })).toBe(true)
})

test.each<[string, StaticValue, number, StaticValue]>([
  ['an offset becomes the UTC reading', '2024-01-01T09:00:00+09:00', 0, '2024-01-01T00:00:00.000Z'],
  ['each element of a list', ['2024-01-01T09:00:00+09:00', 'soon'], 1, ['2024-01-01T00:00:00.000Z', 'soon']],
  [
    'a day that does not exist stays for the check to report',
    '2023-02-29T09:00:00+09:00',
    0,
    '2023-02-29T09:00:00+09:00',
  ],
])('a written timestamp is brought to its stored form: %s', (_, written, listDepth, stored) => {
  expect(PrimitiveType.coerceStaticValue(written, 'timestamp', listDepth)).toEqual(stored)
})

test('a list without anything to convert stays the same object', () => {
  const list = ['2024-01-01T00:00:00Z']
  expect(PrimitiveType.coerceStaticValue(list, 'timestamp', 1)).toBe(list)
})
