import { expect, test, vi } from 'vitest'
import { openLocalizedPage } from './localized-pages.ts'

const pages = { en: 'https://example.com/en', ja: 'https://example.com/ja' }

test('the page of the language is opened, and a failure is answered and logged', async () => {
  const openExternal = vi.fn(async () => {})
  const log = vi.fn()
  expect(await openLocalizedPage({ language: 'ja', pages, openExternal, log })).toBe(true)
  expect(await openLocalizedPage({ language: 'ko', pages, openExternal, log })).toBe(false)
  expect(openExternal.mock.calls).toEqual([['https://example.com/ja']])

  openExternal.mockRejectedValue(new Error('no browser'))
  expect(await openLocalizedPage({ language: 'en', pages, openExternal, log })).toBe(false)
  expect(log.mock.calls).toEqual([['[Pages] https://example.com/en could not be opened: Error: no browser']])
})
