/*
 * Drives the page readers with fake listings to check at which page each limit on time, size and
 * repetition stops them. The counts of calls pin the exact page.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { readAllPages, readPages } from './read-pages.ts'

test('a listing that goes on and on ends after some minutes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const readPage = vi.fn(async () => {
    // After six pages the clock stands at 300,000 ms, which is not yet over the limit, so a
    // seventh is read; at 350,000 the eighth is refused.
    vi.advanceTimersByTime(50_000)
    return { items: [{ name: 'stack' }], nextPageToken: 'more' }
  })
  await expect(readPages(readPage, 1000)).rejects.toMatchObject({ code: 'TIMEOUT' })
  expect(readPage).toHaveBeenCalledTimes(7)
})

test('a listing that would fill the memory ends before that', async () => {
  // Eight pages make about 240 Mi characters, under the limit of 256 Mi; the ninth makes 270 Mi.
  const template = ' '.repeat(30 * 1024 * 1024)
  const readPage = vi.fn(async () => ({ items: [{ name: 'stack', template }], nextPageToken: 'more' }))
  await expect(readPages(readPage, 1000)).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
  expect(readPage).toHaveBeenCalledTimes(9)
})

test('a long listing is read whole, and one that goes round in circles is none', async () => {
  const pagesOf =
    (count: number, last: string | undefined) =>
    async (pageToken = '0') => ({
      items: [{ name: pageToken }],
      nextPageToken: Number(pageToken) + 1 < count ? String(Number(pageToken) + 1) : last,
    })
  expect(await readAllPages(pagesOf(300, undefined))).toHaveLength(300)
  // The tokens run 1, 2, 1, so the third page repeats one.
  const readPage = vi.fn(pagesOf(3, '1'))
  await expect(readAllPages(readPage)).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
  expect(readPage).toHaveBeenCalledTimes(3)
})
