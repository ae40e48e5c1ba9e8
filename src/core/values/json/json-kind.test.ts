import { expect, test } from 'vitest'
import { isPlainObject, jsonValueTypeName, toAsciiLowerCase } from './json-kind.ts'

test('each kind of JSON value has its own name', () => {
  const values = [null, true, 1, '', [], {}, undefined]
  expect(values.map(jsonValueTypeName)).toEqual(['null', 'boolean', 'number', 'string', 'array', 'object', 'undefined'])
})

test('only records as JSON gives them are plain', () => {
  expect([{}, Object.create(null), JSON.parse('{"__proto__":1}')].every(isPlainObject)).toBe(true)
  expect([null, [], new Date(0), new Map(), () => 1].some(isPlainObject)).toBe(false)
})

test('folding case leaves letters beyond A to Z alone', () => {
  expect(toAsciiLowerCase('KVX Äİ')).toBe('kvx Äİ')
})
