import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from './localized-display.ts'

test('display texts come back as they were stored, without blank ones', () => {
  const display = Result.unwrap(
    LocalizedDisplay.create({ ja: { label: '剣', unit: '' }, en: { description: ' ' }, 'ko-kr': { label: '검' } }),
  )
  expect(display.toSnapshotDto()).toEqual({ ja: { label: '剣' }, 'ko-kr': { label: '검' } })
  expect(display.isEmpty).toBe(false)
})

test.each([
  ['nothing', undefined],
  ['an object without texts', { en: {} }],
])('%s gives the one empty display', (_, value) => {
  expect(LocalizedDisplay.create(value)).toEqual(Result.success(LocalizedDisplay.empty))
  expect(Result.unwrap(LocalizedDisplay.create(value)).isEmpty).toBe(true)
})

test.each([
  ['a text in place of the fields', { en: 'Sword' }],
  ['an unknown field', { en: { name: 'Sword' } }],
  ['a tag that is no locale', { english_: { label: 'Sword' } }],
])('%s is refused', (_, value) => {
  expect(LocalizedDisplay.create(value)).toMatchObject({ kind: 'failure', error: { subject: 'LocalizedDisplay' } })
})
