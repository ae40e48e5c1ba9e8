/*
 * Covers how display texts keep their stored form while blank ones are hidden from readers, and
 * how edits find a locale by its canonical tag.
 */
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
  // A locale without fields still counts as stored, since `isEmpty` compares with the shared empty
  // instance.
  expect(Result.unwrap(LocalizedDisplay.create({ en: {} })).isEmpty).toBe(false)
})

test('texts are written one by one, and blank ones are left out', () => {
  const display = Result.unwrap(LocalizedDisplay.create({ en: { label: 'Sword' }, 'ja-jp': { label: '剣' } }))
  // 'ja-JP' matches the stored 'ja-jp', whose spelling and label stay; `en` loses its only text
  // and is dropped.
  const described = Result.unwrap(display.withTexts({ 'ja-JP': { description: '武器' }, en: { label: ' ' } }))
  expect(described.toSnapshotDto()).toEqual({ 'ja-jp': { label: '剣', description: '武器' } })
  // Blanks for absent texts change nothing, so the same instance comes back.
  expect(Result.unwrap(display.withTexts({ en: { label: 'Sword', unit: '' }, ko: { label: '' } }))).toBe(display)
  // 'ja' is another locale than 'ja-jp', so its new text remains when the other is emptied.
  expect(Result.unwrap(described.withTexts({ ja: { label: 'x' }, 'ja-jp': { label: '', description: '' } }))).not.toBe(
    LocalizedDisplay.empty,
  )
  expect(Result.unwrap(described.withTexts({ 'ja-jp': { label: '', description: '' } })).isEmpty).toBe(true)
})

test.each([
  ['a text in place of the fields', { en: 'Sword' }],
  ['an unknown field', { en: { name: 'Sword' } }],
  ['a tag that is no locale', { english_: { label: 'Sword' } }],
])('%s is refused', (_, value) => {
  expect(LocalizedDisplay.create(value)).toMatchObject({ kind: 'failure', error: { subject: 'LocalizedDisplay' } })
})
