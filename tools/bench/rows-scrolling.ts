import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { busyTime, type TimedPage, timedPage } from './busy-time.ts'
import type { Bench } from './ratio.ts'
import { openRows, showReferences } from './rows-window.ts'

const FRAMES = 30
const ROW_HEIGHT = 28

/** Reads what the rows show as far as they are scrolled, and can draw the same over them without React. */
const PAGE = `
  globalThis.readTexts = async (height) => {
    const box = document.querySelector('.grid-box')
    const columns = Array.from({ length: box.ariaColCount - 1 }, () => ({}))
    for (const title of box.querySelectorAll('.grid-title')) {
      const isPinned = title.closest('.grid-pinned') !== null
      columns[title.ariaColIndex - 2] = { width: title.offsetWidth, isPinned }
    }
    for (const [index, column] of columns.entries()) column.draw = (texts) => texts[index]
    const rows = Array.from({ length: box.ariaRowCount - 1 }, () => [])
    for (let top = 0; top < height; top += box.clientHeight) {
      box.scrollTo(0, top)
      await painted()
      for (const cell of box.querySelectorAll('.grid-row .grid-cell')) {
        rows[cell.closest('.grid-row').ariaRowIndex - 2][cell.ariaColIndex - 2] = cell.textContent
      }
    }
    globalThis.showPlain = () => {
      const { left, top, width, height } = box.getBoundingClientRect()
      const plain = Object.assign(document.createElement('div'), { className: 'grid-box plain' })
      plain.style.cssText =
        'position: fixed; left: ' + left + 'px; top: ' + top + 'px; width: ' + width + 'px; height: ' + height + 'px'
      document.body.append(plain)
      plainGrid.drawPlainGrid(plain, rows, columns)
      // Below it, the browser would still look at the rows of the page.
      box.style.visibility = 'hidden'
    }
    globalThis.hidePlain = () => {
      document.querySelector('.plain')?.remove()
      box.style.visibility = ''
    }
  }`

let timed: Promise<TimedPage> | undefined

async function openTexts(): Promise<TimedPage> {
  const { page } = await openRows()
  const entry = fileURLToPath(new URL('../look/plain-grid.ts', import.meta.url))
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'plainGrid' } },
  })
  const [output] = Array.isArray(built) ? built : []
  if (output === undefined) throw new Error('The plain grid was not built')
  await page.evaluate(`${output.output[0].code}; globalThis.plainGrid = plainGrid`)
  await page.evaluate(PAGE)
  await page.evaluate(`readTexts(${(FRAMES + 1) * 100 * ROW_HEIGHT})`)
  return timedPage(page)
}

const scroll = (page: Page, box: string, rowsAFrame: number) =>
  page.evaluate(`(async () => {
    const box = document.querySelector('${box}')
    for (let frame = 0; frame < ${FRAMES}; frame += 1) {
      box.scrollBy(0, ${rowsAFrame * ROW_HEIGHT})
      await new Promise(requestAnimationFrame)
    }
  })()`)

const scrollingBench = (rowsAFrame: number, bar: number): Bench => {
  const timeOf = async (box: string): Promise<number> => {
    timed ??= openTexts()
    const opened = await timed
    const { page } = opened
    if (box === '.plain') await page.evaluate('showPlain()')
    // With all kinds of texts in sight, localized ones among them.
    await page.evaluate(`document.querySelector('${box}').scrollTo(0, 0)`)
    const time = await busyTime(opened, () => scroll(page, box, rowsAFrame))
    await page.evaluate('hidePlain()')
    return time
  }
  return {
    name: `scrolling the page of 10,000 rows by ${rowsAFrame} rows a frame`,
    floorName: 'the same texts drawn without React',
    bar,
    rounds: 9,
    floor: () => timeOf('.plain'),
    measured: () => timeOf('.grid-box'),
    afterEach: async () => showReferences((await openRows()).page),
  }
}

export const rowsScrolling: readonly Bench[] = [scrollingBench(5, 1.5), scrollingBench(100, 3.5)]
