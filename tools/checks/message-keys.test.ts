import { expect, test } from 'vitest'
import { findMessageFaults } from './message-keys.ts'

const faults = (files: Record<string, unknown>): string[] =>
  findMessageFaults({
    en: { common: files.en },
    ja: { common: files.ja },
    ko: { common: files.ko },
  }).map(({ file, rule }) => `${file}: ${rule}`)

test('names the language that lacks a text', () => {
  const texts = { menu: { open: 'Open' } }
  expect(faults({ en: texts, ja: texts, ko: { menu: {} } })).toEqual([
    'src/core/messages/locales/ko/common.json: the text "menu.open" is missing (en, ja have it)',
  ])
})

test('names a text with other parameters; plural forms count as one text', () => {
  const en = { rows_one: 'one row in {{name}}', rows_other: '{{count}} rows in {{name}}' }
  const ja = { rows_other: '{{name}}の{{count}}行' }
  expect(faults({ en, ja, ko: { rows_other: '{{count}}개 행' } })).toEqual([
    'src/core/messages/locales/ko/common.json: the text "rows" takes the parameters [count], in "en" it takes [count, name]',
  ])
})
