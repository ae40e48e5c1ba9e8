/*
 * Pins the exact one-line texts of formatUnknownDetail and describeZuqFormatIssue, the latter fed
 * with issues that parseZuqFormat itself reports rather than with hand-made ones.
 */
import { expect, test } from 'vitest'
import { parseZuqFormat } from '#core/values/names/zuq-format.ts'
import { describeZuqFormatIssue, formatUnknownDetail } from './diagnostic-texts.ts'

const loop: Record<string, unknown> = {}
loop.self = loop

test.each([
  [-0, '-0'],
  [Number.NaN, 'NaN'],
  ['ab', '"ab"'],
  [10n, '10'],
  [Symbol('s'), 'Symbol(s)'],
  [() => 1, '[function]'],
  [{ toJSON: () => undefined }, 'undefined'],
  [[1, null], '[1,null]'],
  [loop, '[unserializable]'],
])('an unexpected value in one line: %s', (value, text) => {
  expect(formatUnknownDetail(value)).toBe(text)
})

test.each([
  ['{a}{a}', 'Duplicate key: `a`'],
  ['{a b}', 'Key name `a b` contains a colon, a brace or whitespace'],
  ['a}', 'Unmatched closing brace'],
])('the fault of the format %s reads in English', (format, text) => {
  const parsed = parseZuqFormat(format)
  // For a format that parses, the left side is false, so toBe fails instead of passing unnoticed.
  expect(parsed.kind === 'failure' && describeZuqFormatIssue(parsed.error)).toBe(text)
})
