import type { Page } from 'playwright-core'
import { judged, timeToAnswer } from './project-dots.ts'
import type { Bench } from './ratio.ts'
import { letter } from './rows-page.ts'
import { openRows, showReferences } from './rows-window.ts'

type Mode = 'simple' | 'advanced'

/** Of the same table, which all rounds show in the advanced mode afterwards. */
const inMode = (mode: Mode, time: (page: Page) => Promise<number>) => async (): Promise<number> => {
  const { page } = await openRows()
  await show(page, mode)
  const found = await time(page)
  await show(page, 'advanced')
  return found
}

async function show(page: Page, mode: Mode): Promise<void> {
  await page.getByTestId(`mode-toggle-${mode}`).click()
  await page.locator('.grid-cell').first().waitFor()
  await showReferences(page)
  // What the page works out when it is shown.
  await page.waitForTimeout(500)
}

async function steps(page: Page): Promise<number> {
  const time = await timeToAnswer(
    page,
    () => page.getByTestId('nav-simple-home').click(),
    `document.querySelector('[data-testid=step-validation-fact]') && !document.querySelector('main .opacity-50')`,
  )
  await page.goBack()
  return time
}

export const simpleMode: readonly Bench[] = [
  {
    name: 'from a changed row to all steps of simple mode',
    floorName: 'all packages judged after it',
    bar: 1.3,
    rounds: 7,
    floor: inMode('advanced', judged),
    measured: inMode('simple', steps),
  },
  {
    name: 'from a key in a cell to its letter in simple mode',
    floorName: 'the same in "Master data"',
    bar: 1.1,
    rounds: 15,
    floor: inMode('advanced', letter),
    measured: inMode('simple', letter),
  },
]
