import { expect, test } from 'vitest'
import { LocalizedStringValue } from './localized-string-value.ts'

test('texts are ordered by canonical locale and kept as written', () => {
  expect(LocalizedStringValue.parse({ ja: ' 剣', 'en-us': 'Sword' })).toEqual({
    kind: 'success',
    value: [
      { locale: 'en-US', text: 'Sword' },
      { locale: 'ja', text: ' 剣' },
    ],
  })
})

test.each([
  ['a list', [], { kind: 'notLocalizedText', actualType: 'array' }],
  ['a tag that is no locale', { english_: 'a' }, { kind: 'invalidLocale', locale: 'english_' }],
  ['two spellings of one locale', { 'en-us': 'a', 'en-US': 'b' }, { kind: 'duplicateLocale', locale: 'en-US' }],
  ['a number as text', { 'en-us': 1 }, { kind: 'textNotString', locale: 'en-us', actualType: 'number' }],
  ['a text of spaces', { ja: '   ' }, { kind: 'emptyText', locale: 'ja' }],
  ['two empty texts', { en: '', ja: '剣', ko: '' }, { kind: 'emptyText', locale: 'en', alsoIn: ['ko'] }],
])('%s is no localized text', (_, value, error) => {
  expect(LocalizedStringValue.parse(value)).toEqual({ kind: 'failure', error })
})
