import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { busyTime, type TimedPage, timedPage } from './busy-time.ts'
import type { Bench } from './ratio.ts'
import { type OpenedRows, openRows } from './rows-window.ts'

async function timeOfKey(page: Page, key: string, isThere: string, plain = 'undefined'): Promise<number> {
  await page.evaluate(`awaitKey(() => ${isThere}, ${plain})`)
  await page.keyboard.press(key)
  return page.evaluate('keyTime')
}

/** Columns by their titles, as the page counts them. */
const columnOf = (page: Page, title: string): Promise<string> =>
  page.evaluate(`[...document.querySelectorAll('[role=columnheader]')]
    .find((header) => header.textContent.trim() === '${title}').getAttribute('aria-colindex')`)

let edits = 0

/** Each edit in another row, so that none finds what an earlier one has left. */
function nextRow(): number {
  edits += 1
  return 2 + (edits % 20)
}

export const entry = (title: string, textOf: (edit: number) => string, isDone: string) => async (): Promise<number> => {
  const { page } = await openRows()
  const column = await columnOf(page, title)
  const row = nextRow()
  const text = textOf(edits)
  const cell = `cellAt(${row}, ${column})`
  await page.locator(`.grid-row[aria-rowindex="${row}"] .grid-cell[aria-colindex="${column}"]`).click()
  await page.keyboard.insertText(text)
  return timeOfKey(page, 'Enter', `${cell}.textContent === '${text}' && ${cell}${isDone}`)
}

async function plainCell(): Promise<number> {
  const { page } = await openRows()
  const cell = `cellAt(${nextRow()}, 2).firstChild`
  return timeOfKey(page, 'Enter', 'true', `() => { ${cell}.data += '.' }`)
}

export async function letter(): Promise<number> {
  const { page } = await openRows()
  await page.locator(`.grid-row[aria-rowindex="${nextRow()}"] .grid-cell[aria-colindex="3"]`).click()
  const time = await timeOfKey(page, 'a', `document.querySelector('.grid-field').value === 'a'`)
  await page.keyboard.press('Escape')
  return time
}

/** With an edit the whole project is judged anew, as soon as nobody has typed for a second. */
async function letterWhileJudged(): Promise<number> {
  const { page } = await openRows()
  await entry('next', (edit) => `nobody-${edit}`, '.isConnected')()
  await page.waitForTimeout(950 + 50 * (edits % 6))
  return letter()
}

/** Processor time of the page's thread: whatever else the machine does falls on neither. */
async function busyTimeOf(act: (page: Page) => Promise<unknown>): Promise<number> {
  const { page } = await openRows()
  timed ??= timedPage(page)
  return busyTime(await timed, () => act(page))
}

let timed: Promise<TimedPage> | undefined

/** The same elements once more, over the page. */
const plainRows = (): Promise<number> =>
  busyTimeOf((page) =>
    page.evaluate(`(async () => {
      const box = document.querySelector('.grid-box')
      const copy = document.createElement('div')
      copy.className = box.className
      copy.style.cssText = 'position:fixed;inset:0;background:white'
      copy.innerHTML = box.innerHTML
      document.body.append(copy)
      await painted()
      copy.remove()
    })()`),
  )

const show = (page: Page, type: string): Promise<number> =>
  page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=type-p1-dt_${type}] a').click(),
    () => document.querySelector('.grid-box[aria-label="${type}"] .grid-cell') !== null,
  )`)

async function firstPaint(): Promise<number> {
  await show((await openRows()).page, 'P1Type2')
  return busyTimeOf((page) => show(page, 'P1Type1'))
}

const UNSAVED_EDITS = 500

let areEdited = false

/** Typed by the page itself: through the browser's own keys it would take a minute. */
async function openEditedRows(): Promise<OpenedRows> {
  const rows = await openRows()
  if (areEdited) return rows
  areEdited = true
  const { page } = rows
  const column = await columnOf(page, 'next')
  await page.locator(`.grid-row[aria-rowindex="30"] .grid-cell[aria-colindex="${column}"]`).click()
  await page.evaluate(`(async () => {
    for (let edit = 0; edit < ${UNSAVED_EDITS}; edit += 1) {
      const field = document.activeElement
      document.execCommand('insertText', false, 'nowhere-' + edit)
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true }))
      await painted()
    }
  })()`)
  return rows
}

/** Begins to measure the time between frames. */
const watchFrames = (page: Page): Promise<unknown> =>
  page.evaluate(`{
    globalThis.longestGap = 0
    let last = performance.now()
    const look = (now) => {
      longestGap = Math.max(longestGap, now - last)
      last = now
      globalThis.lookRequest = requestAnimationFrame(look)
    }
    globalThis.lookRequest = requestAnimationFrame(look)
  }`)

const longestGap = (page: Page): Promise<number> => page.evaluate(`(cancelAnimationFrame(lookRequest), longestGap)`)

/** The longest time between two frames while the folder is read again and all edits are made anew. */
async function longestFreeze(): Promise<number> {
  const { page, folder } = await openEditedRows()
  const manifest = join(folder, 'packages/p40/package.json')
  const content = JSON.parse(readFileSync(manifest, 'utf8'))
  writeFileSync(manifest, JSON.stringify({ ...content, name: `${content.name}.` }))
  const offer = page.getByTestId('project-line').getByText('Taking in its changes')
  await offer.waitFor()
  await watchFrames(page)
  await page.getByTestId('project-line-action').click()
  await offer.waitFor({ state: 'detached' })
  return longestGap(page)
}

/** The same from an edit on, until the project is judged again. */
async function longestFreezeOfJudgement(): Promise<number> {
  const { page } = await openRows()
  await entry('next', (edit) => `none-${edit}`, '.isConnected')()
  await watchFrames(page)
  await page.waitForTimeout(3000)
  return longestGap(page)
}

const nextFrame = async (): Promise<number> => (await openRows()).page.evaluate('timeOf(() => {})')

const PLAIN_TEXT = 'the same text painted without React'

export const rowsPage: readonly Bench[] = [
  {
    name: 'from Enter in a cell among 10,000 rows to its value and findings',
    floorName: PLAIN_TEXT,
    bar: 4,
    rounds: 15,
    floor: plainCell,
    measured: entry('next', (edit) => `nowhere-${edit}`, `.classList.contains('cell-struck')`),
  },
  {
    name: 'the same for a member of the key',
    floorName: PLAIN_TEXT,
    bar: 6,
    rounds: 15,
    floor: plainCell,
    measured: entry('code', (edit) => `code-${edit}`, '.isConnected'),
  },
  {
    name: 'from a key in a cell of the page to its letter',
    floorName: PLAIN_TEXT,
    bar: 2.5,
    rounds: 15,
    floor: plainCell,
    measured: letter,
  },
  {
    name: 'the same while the project is judged',
    floorName: 'a letter in a quiet window',
    bar: 1.5,
    rounds: 15,
    floor: letter,
    measured: letterWhileJudged,
  },
  {
    name: 'the longest freeze while the project is judged after an edit',
    floorName: 'the next frame',
    bar: 4,
    rounds: 7,
    floor: nextFrame,
    measured: longestFreezeOfJudgement,
  },
  {
    name: 'from the click on a type to its 10,000 rows',
    floorName: 'their texts painted without React',
    bar: 3,
    rounds: 9,
    floor: plainRows,
    measured: firstPaint,
  },
  {
    name: `the longest freeze while ${UNSAVED_EDITS} unsaved edits are made anew`,
    floorName: 'the next frame',
    bar: 4,
    rounds: 3,
    async floor() {
      const { page } = await openEditedRows()
      return page.evaluate<number>('timeOf(() => {})')
    },
    measured: longestFreeze,
  },
]
