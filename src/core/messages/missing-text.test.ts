/*
 * Runs pairs of key and fallback through the formatter and compares the text shown: a fallback
 * that is not empty wins, otherwise the last part of the key is split into capitalised words.
 */
import { expect, test } from 'vitest'
import { formatMissingTranslationKey } from './missing-text.ts'

test.each([
  ['common:nav.masterData', undefined, 'Master Data'],
  ['common:nav.masterData', 'Rows', 'Rows'],
  ['common:nav.masterData', '', 'Master Data'],
  ['lastHTTPError', undefined, 'Last HTTP Error'],
  ['pages:status.not_yet-known', undefined, 'Not Yet Known'],
  ['common:', undefined, 'Translation unavailable'],
])('%s with the fallback %j shows %s', (key, fallback, shown) => {
  expect(formatMissingTranslationKey(key, fallback)).toBe(shown)
})
