/*
 * Times typing, first paint and scrolling of a table in a real browser, once with the grid and
 * once with a plain drawing of the same texts. All rounds share one page, which opens at the first
 * use; `show` switches the table in it and `clear` runs after each round. The browser and the
 * server stay up until `closeGridPage` is called.
 */
import { chromium, type Page } from 'playwright-core'
import { installedBrowser } from '../../tests/browser/find-browser.ts'
import { serveLook } from '../look/serve-look.ts'
import { busyTime, type TimedPage, timedPage } from './busy-time.ts'
import type { Bench } from './ratio.ts'

type Table = 'grid' | 'plain'

/**
 * Holds the promise and not the page, so callers that come while it is still opening wait for the
 * same one.
 */
let opened: Promise<TimedPage> | undefined
let close: (() => Promise<void>) | undefined

/**
 * Does nothing when no page was ever opened.
 */
export const closeGridPage = async (): Promise<void> => close?.()

/** One page for all rounds; it closes with the bench. */
function openPage(): Promise<TimedPage> {
  opened ??= openNewPage()
  return opened
}

async function openNewPage(): Promise<TimedPage> {
  if (installedBrowser === null) throw new Error('No browser is installed')
  const look = await serveLook()
  const browser = await chromium.launch({ executablePath: installedBrowser })
  // Set as soon as the browser runs, so that both can still be closed if loading the page fails
  // further down.
  close = async () => {
    await browser.close()
    await look.close()
  }
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.goto(`${look.address}?sheet=grid-speed`)
  await page.getByTestId('no-table').waitFor({ state: 'attached' })
  return timedPage(page)
}

/** The page learns by an event of the browser which table to draw. */
const show = (page: Page, table: Table | '') =>
  page.evaluate((newValue) => {
    // Sent by hand, because a browser fires this event only in other documents than the one that
    // writes to the storage.
    window.dispatchEvent(new StorageEvent('storage', { newValue }))
  }, table)

const clear = async () => show((await openPage()).page, '')

async function firstPaint(table: Table): Promise<number> {
  // Here the switch to the table is itself what is measured; in `typing` and `scrolling` it
  // happens before the measuring begins.
  const opened = await openPage()
  return busyTime(opened, () => show(opened.page, table))
}

async function typing(table: Table): Promise<number> {
  const opened = await openPage()
  const { page } = opened
  await show(page, table)
  // The grid needs a selected cell to take the key. The click comes before the measured part, and
  // the plain table gets the key without one.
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
        // Looked up once for all 30 frames; if no such box exists, the loop only lets the frames
        // pass.
        const box = document.querySelector('.grid-box')
        for (let frame = 0; frame < 30; frame += 1) {
          box?.scrollBy(0, distance)
          // Waiting for a frame after each scroll keeps it at one scroll a frame. With 5 rows that
          // is 5 × 28 = 140 pixels a frame and 4,200 in the whole run.
          await new Promise(requestAnimationFrame)
        }
      }, rowsAFrame * 28),
    )
  }

/**
 * Both sides run the same function and differ only in the table they name.
 */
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
