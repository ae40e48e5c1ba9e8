import { expect, test } from 'vitest'
import { type IntegerType, numberOfId } from './id-numbers.ts'

test.each<[string, IntegerType, number | undefined]>([
  ['1', 'int32', 1],
  ['0', 'int32', 0],
  ['-5', 'int32', -5],
  ['99999999999', 'int64', 99_999_999_999],
  ['99999999999', 'int32', undefined],
  ['9007199254740993', 'int64', undefined],
  ['gold', 'int32', undefined],
  ['02', 'int32', undefined],
  ['1.0', 'int32', undefined],
  ['1.5', 'int64', undefined],
  ['-0', 'int32', undefined],
  ['1e3', 'int32', undefined],
  ['NaN', 'int64', undefined],
  ['', 'int32', undefined],
])('of the ID "%s" as an %s', (id, type, expected) => {
  expect(numberOfId(id, type)).toBe(expected)
})
