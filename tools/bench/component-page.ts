import { basename } from 'node:path'
import type { Page } from 'playwright-core'
import { openTabs } from './open-projects.ts'
import { drawPlainTexts } from './plain-page.ts'
import type { Bench } from './ratio.ts'

/** The items of each component, as `open-projects.ts` makes them. */
const ITEMS = { First: 10, Long: 100 } as const

const clickComponent = (page: Page, name: keyof typeof ITEMS): Promise<number> =>
  page.evaluate(
    `timeOf(() => document.querySelector('a[href$="/ui-components/ui_${name}"]').click(),
      () => document.querySelectorAll('[data-testid^=open-item-]').length === ${ITEMS[name]})`,
  )

let isOpen = false

async function openComponent(): Promise<Page> {
  const { page, large } = await openTabs()
  if (!isOpen) {
    await page.getByTestId('tab-bar').getByText(basename(large)).click()
    await page.getByTestId('nav-packages').click()
    await page.getByTestId('package-typed').click()
    await page.getByTestId('package-overview').waitFor()
    await clickComponent(page, 'Long')
    // Its findings come later than the page.
    await page.waitForTimeout(3000)
    isOpen = true
  }
  await clickComponent(page, 'First')
  return page
}

async function drawLongest(): Promise<number> {
  const page = await openComponent()
  await clickComponent(page, 'Long')
  return drawPlainTexts(page, { lines: '[data-testid=item-table] tr', cells: 'td', columns: 'repeat(6, 1fr)' })
}

export const componentPage: Bench = {
  name: 'first paint of a UI component with 100 items',
  floorName: 'the same texts as plain elements',
  bar: 3,
  rounds: 9,
  floor: drawLongest,
  measured: async () => clickComponent(await openComponent(), 'Long'),
}
