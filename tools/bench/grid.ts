import { type CDPSession, chromium, type Page } from 'playwright-core'
import { installedBrowser } from '../../tests/browser/find-browser.ts'
import { serveLook } from '../look/serve-look.ts'
import type { Bench } from './ratio.ts'

type Table = 'grid' | 'plain'
type OpenedPage = { readonly page: Page; readonly devtools: CDPSession }

let opened: Promise<OpenedPage> | undefined
let close: (() => Promise<void>) | undefined

export const closeGridPage = async (): Promise<void> => close?.()

/** One page for all rounds; it closes with the bench. */
function openPage(): Promise<OpenedPage> {
  opened ??= openNewPage()
  return opened
}

async function openNewPage(): Promise<OpenedPage> {
  if (installedBrowser === null) throw new Error('No browser is installed')
  const look = await serveLook()
  const browser = await chromium.launch({ executablePath: installedBrowser })
  close = async () => {
    await browser.close()
    await look.close()
  }
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.goto(`${look.address}?sheet=grid-speed`)
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return { page, devtools }
}

/** Milliseconds that the page's thread is busy, from the first event to the last paint. */
async function busyTime({ page, devtools }: OpenedPage, act: () => Promise<unknown>): Promise<number> {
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

/** The page learns by an event of the browser which table to draw. */
const show = (page: Page, table: Table | '') =>
  page.evaluate((newValue) => {
    window.dispatchEvent(new StorageEvent('storage', { newValue }))
  }, table)

const clear = async () => show((await openPage()).page, '')

async function firstPaint(table: Table): Promise<number> {
  const opened = await openPage()
  return busyTime(opened, () => show(opened.page, table))
}

async function typing(table: Table): Promise<number> {
  const opened = await openPage()
  const { page } = opened
  await show(page, table)
  if (table === 'grid') await page.locator('.grid-cell').first().click()
  return busyTime(opened, () => page.keyboard.press('a'))
}

const scrolling =
  (rowsAFrame: number) =>
  async (table: Table): Promise<number> => {
    const opened = await openPage()
    await show(opened.page, table)
    return busyTime(opened, () =>
      opened.page.evaluate(async (distance) => {
        const box = document.querySelector('.grid-box')
        for (let frame = 0; frame < 30; frame += 1) {
          box?.scrollBy(0, distance)
          await new Promise(requestAnimationFrame)
        }
      }, rowsAFrame * 28),
    )
  }

const gridBench = (name: string, bar: number, rounds: number, measure: (table: Table) => Promise<number>): Bench => ({
  name,
  floorName: 'the same texts drawn without React',
  bar,
  rounds,
  floor: () => measure('plain'),
  measured: () => measure('grid'),
  afterEach: clear,
})

export const grid: readonly Bench[] = [
  gridBench('from a key in a selected cell to its letter', 2.5, 25, typing),
  gridBench('first paint of a table of 10,000 rows', 3, 15, firstPaint),
  gridBench('scrolling it by 5 rows a frame', 1.5, 7, scrolling(5)),
  gridBench('scrolling it by 100 rows a frame', 3.5, 7, scrolling(100)),
]
