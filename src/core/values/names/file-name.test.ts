import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { fileNameKey, validateFileName } from './file-name.ts'

test.each([
  ['   ', 'empty'],
  [' . ', 'current_directory'],
  [' .. ', 'parent_directory'],
  ['a/../b', 'path_traversal'],
  ['..\\b', 'path_traversal'],
  ['a/b', 'path_separator'],
  ['a:b', 'reserved_chars'],
  ['a\nb', 'reserved_chars'],
  ['CON.json', 'reserved_device_name'],
  ['nul', 'reserved_device_name'],
  ['nul .txt', 'reserved_device_name'],
  ['name.', 'trailing_dot_or_space'],
  ['name ', 'trailing_dot_or_space'],
])('%j is no file name: %s', (name, refusal) => {
  expect(validateFileName(name)).toEqual(Result.failure(refusal))
})

test.each(['Shop.cs', '..hidden', 'a..b', 'console.cs', 'ショップ.cs', ' leading'])('%j is a file name', (name) => {
  expect(validateFileName(name)).toEqual(Result.success())
})

test('a long run of spaces inside a name is judged at once', () => {
  expect(validateFileName(`a${' '.repeat(1_000_000)}a`)).toEqual(Result.success())
})

test('names that differ in letter case or in the composition of a letter are one file', () => {
  expect(fileNameKey('Caf\u00e9.cs')).toBe(fileNameKey('cafe\u0301.CS'))
})
