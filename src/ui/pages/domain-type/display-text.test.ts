import { expect, test } from 'vitest'
import { displayTextIn, titleIn } from './display-text.ts'

const display = { 'ja-JP': { label: '旧' }, ja: { label: '品物' }, en: { label: 'Item', unit: 'pcs' } }

test.each([
  ['the language itself', 'label', 'ja', { locale: 'ja', value: '品物', fallback: '' }],
  ['another language while there is none', 'unit', 'ja', { locale: 'ja', value: '', fallback: 'pcs' }],
] as const)('a text is shown in %s', (_, field, language, expected) => {
  expect(displayTextIn(display, field, language)).toEqual(expected)
})

test('texts of a country are those of its language, and are written back there', () => {
  const { ja, ...others } = display
  expect(displayTextIn(others, 'label', 'ja')).toMatchObject({ locale: 'ja-JP', value: '旧' })
})

test('a title is the label of any language before it is the name for code', () => {
  expect(titleIn({ name: 'item', localizedDisplay: { en: { label: 'Item' } } }, 'ko')).toBe('Item')
  expect(titleIn({ name: 'item', localizedDisplay: {} }, 'ko')).toBe('item')
})
