import { expect, test } from 'vitest'
import { parsePrimitiveText } from './primitive-text.ts'
import type { PrimitiveType } from './primitive-type.ts'

test.each<[PrimitiveType, string, unknown]>([
  ['string', ' １２ ', ' １２ '],
  ['int32', '１２', 12],
  ['int32', ' 1,200 ', 1200],
  ['int32', '−5', -5],
  ['int32', '5.00', 5],
  ['float64', '1,234.5', 1234.5],
  ['float64', '1.5e3', 1500],
  ['float64', '1.000', 1],
  ['bool', 'TRUE', true],
  ['bool', 'Yes', true],
  ['bool', '○', true],
  ['bool', 'いいえ', false],
  ['bool', '아니요', false],
  ['timestamp', '2026-08-01T15:00:00Z', '2026-08-01T15:00:00Z'],
  ['timestamp', '2026-08-01T15:00:00+09:00', '2026-08-01T06:00:00.000Z'],
  ['timestamp', '2026/8/1 15:00', '2026-08-01T15:00:00Z'],
  ['timestamp', '2026-08-01', '2026-08-01T00:00:00Z'],
  ['timestamp', '2026年8月1日 15:00', '2026-08-01T15:00:00Z'],
  ['timestamp', '2026. 8. 1 오후 3:00:00', '2026-08-01T15:00:00Z'],
  ['timestamp', '2026/08/01 午前 12:30', '2026-08-01T00:30:00Z'],
])('%s takes "%s"', (type, text, value) => {
  expect(parsePrimitiveText(text, type)).toEqual({ kind: 'success', value })
})

test.each<[PrimitiveType, string, string]>([
  ['float64', '1,5', 'decimalComma'],
  ['int32', '1,5', 'decimalComma'],
  ['int64', '1.23E+17', 'wholeNumberInexact'],
  ['int64', '9007199254740993', 'wholeNumberInexact'],
  ['int32', '1.5', 'textUnreadable'],
  ['int32', '1.000', 'textUnreadable'],
  ['int32', '1e3', 'textUnreadable'],
  ['int32', '3000000000', 'wholeNumberTooLarge'],
  ['int32', '', 'textUnreadable'],
  ['float64', '12 gold', 'textUnreadable'],
  ['bool', 'perhaps', 'textUnreadable'],
  ['timestamp', '8/1/2026', 'dateOrderUnclear'],
  ['timestamp', '2026/2/30', 'textUnreadable'],
])('%s refuses "%s"', (type, text, error) => {
  expect(parsePrimitiveText(text, type)).toEqual({ kind: 'failure', error })
})
