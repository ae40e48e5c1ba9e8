import type { CDPSession, Page } from 'playwright-core'

export type TimedPage = { readonly page: Page; readonly devtools: CDPSession }

export async function timedPage(page: Page): Promise<TimedPage> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return { page, devtools }
}

/** Milliseconds that the page's thread is busy, from the first event to the last paint. */
export async function busyTime({ page, devtools }: TimedPage, act: () => Promise<unknown>): Promise<number> {
  const now = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  await settled(page)
  const start = await now()
  await act()
  await settled(page)
  return (await now()) - start
}

const settled = (page: Page) =>
  page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))))
