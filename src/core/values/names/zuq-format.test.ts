/*
 * Checks the parser of brace formats with one full format, the empty format and a table of refused
 * formats, each with its issue.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { parseZuqFormat } from './zuq-format.ts'

// `region` is a system variable, so it stands in `keys` but not in `userKeys`.
test('a format is split into texts and keys, of which people fill some', () => {
  const region = { name: 'region', isSystemVariable: true }
  const script = { name: 'scriptName', isSystemVariable: false }
  expect(parseZuqFormat('zuq:{region}:script:{scriptName}')).toEqual(
    Result.success({
      format: 'zuq:{region}:script:{scriptName}',
      parts: [
        { kind: 'text', text: 'zuq:' },
        { kind: 'key', key: region },
        { kind: 'text', text: ':script:' },
        { kind: 'key', key: script },
      ],
      keys: [region, script],
      userKeys: [script],
    }),
  )
  expect(parseZuqFormat('')).toEqual(Result.success({ format: '', parts: [], keys: [], userKeys: [] }))
})

// `{{a}}` and `{a{b}}` give the same issue from two checks: one for a brace right behind the
// opening one, one for a brace further inside the name.
test.each([
  ['}{a}', { kind: 'unmatchedClosingBrace' }],
  ['{a}}', { kind: 'unmatchedClosingBrace' }],
  ['{{a}}', { kind: 'nestedBraces' }],
  ['{a{b}}', { kind: 'nestedBraces' }],
  ['a{b', { kind: 'unclosedBrace' }],
  ['a{}', { kind: 'emptyKeyName' }],
  ['{a b}', { kind: 'invalidKeyName', keyName: 'a b' }],
  ['{a:b}', { kind: 'invalidKeyName', keyName: 'a:b' }],
  ['{a}{b}{a}', { kind: 'duplicateKey', keyName: 'a' }],
])('%j is no format', (format, error) => {
  expect(parseZuqFormat(format)).toEqual(Result.failure(error))
})
