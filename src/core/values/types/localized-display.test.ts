import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from './localized-display.ts'

test('display texts are stored again as they were read, and shown without blank ones', () => {
  const stored = { ja: { label: '剣', unit: '' }, en: { description: ' ' }, 'ko-kr': { label: '검' } }
  const display = Result.unwrap(LocalizedDisplay.create(stored))
  expect(display.toSnapshotDto()).toEqual(stored)
  expect(display.texts).toEqual({ ja: { label: '剣' }, en: {}, 'ko-kr': { label: '검' } })
})

test('only where nothing was stored nothing is stored', () => {
  expect(Result.unwrap(LocalizedDisplay.create(undefined)).isEmpty).toBe(true)
  expect(Result.unwrap(LocalizedDisplay.create({ en: {} })).isEmpty).toBe(false)
})

test.each([
  ['a text in place of the fields', { en: 'Sword' }],
  ['an unknown field', { en: { name: 'Sword' } }],
  ['a tag that is no locale', { english_: { label: 'Sword' } }],
])('%s is refused', (_, value) => {
  expect(LocalizedDisplay.create(value)).toMatchObject({ kind: 'failure', error: { subject: 'LocalizedDisplay' } })
})
