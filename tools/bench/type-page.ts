import { basename } from 'node:path'
import type { Page } from 'playwright-core'
import { openTabs, PACKAGES, showTab } from './open-projects.ts'
import { changeWord, drawPlainTexts } from './plain-page.ts'
import type { Bench } from './ratio.ts'

const showsType = (name: string): string =>
  `(() => document.querySelector('[data-testid=domain-type-name]')?.value === '${name}')`

const clickType = (page: Page, name: string): Promise<number> =>
  page.evaluate(`timeOf(() => document.querySelector('a[href$="/types/dt_${name}"]').click(), ${showsType(name)})`)

let isOpen = false

/** The page of a type with ten properties, in a project of 40 packages. */
async function openType(): Promise<Page> {
  const { page, large } = await openTabs()
  if (!isOpen) {
    await showTab(page, large, PACKAGES)
    await page.getByTestId('package-typed').click()
    await page.getByTestId('package-overview').waitFor()
    await clickType(page, 'Long')
    // Its findings come later than the page.
    await page.waitForTimeout(3000)
    isOpen = true
  }
  await clickType(page, 'First')
  return page
}

const changePlainWord = async () => changeWord(await openType())

async function drawLongest(): Promise<number> {
  const page = await openType()
  await clickType(page, 'Long')
  return drawPlainTexts(page, {
    lines: '[data-testid=property-table] tbody tr',
    cells: 'td',
    columns: 'repeat(7, 1fr)',
  })
}

let renames = 0

/** Types another name into the first property of the shown type; `press` is evaluated, and presses Enter by `confirm`. */
function renameProperty(page: Page, press: string): Promise<number> {
  renames += 1
  return page.evaluate(`(async () => {
    const field = document.querySelector('[data-testid=property-name-input]')
    field.focus()
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, 'renamed${renames}')
    field.dispatchEvent(new Event('input', { bubbles: true }))
    const confirm = () => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    return ${press}
  })()`)
}

/** From an edit until also what only a deployment finds is known. */
const JUDGED_MS = 3000

/** Tasks of the page run between two messages, so that the longest wait for one is the longest task. */
const LONGEST_FREEZE = `new Promise((resolve) => {
  const { port1, port2 } = new MessageChannel()
  const end = performance.now() + ${JUDGED_MS}
  let last = performance.now()
  let longest = 0
  port1.onmessage = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    if (now < end) port2.postMessage(null)
    else resolve(longest)
  }
  port2.postMessage(null)
})`

/** Renames a property of the type on which all packages build, in the package with most rows. */
async function longestFreezeAfterEdit(thenClick: string): Promise<number> {
  const { page, large } = await openTabs()
  await page.getByTestId('tab-bar').getByText(basename(large)).click()
  await page.getByTestId('nav-packages').click()
  await page.getByTestId('package-p1').click()
  await page.getByTestId('tree-link-domain-type-dt_P1Type1').click()
  await page.getByTestId('domain-type-page').waitFor()
  await page.waitForTimeout(JUDGED_MS)
  return renameProperty(page, `(confirm(), ${thenClick}, ${LONGEST_FREEZE})`)
}

const nextFrame = { floorName: 'one changed word on the same page', floor: changePlainWord, rounds: 15 } as const

export const typePage: readonly Bench[] = [
  {
    ...nextFrame,
    name: 'from the click on another type with ten properties to its page',
    bar: 4,
    measured: async () => clickType(await openType(), 'Second'),
  },
  {
    ...nextFrame,
    name: 'from Enter on a renamed property to table and tree',
    bar: 4,
    measured: async () => renameProperty(await openType(), 'timeOf(confirm)'),
  },
  {
    name: 'first paint of a type with 100 properties',
    floorName: 'the same texts as plain elements',
    bar: 3,
    rounds: 9,
    floor: drawLongest,
    measured: async () => clickType(await openType(), 'Long'),
  },
  {
    name: 'longest freeze while 40 packages are judged after an edit',
    floorName: 'the dearest of them judged alone',
    bar: 1.5,
    rounds: 5,
    floor: () => longestFreezeAfterEdit('0'),
    measured: () => longestFreezeAfterEdit(`document.querySelector('[data-testid=nav-packages]').click()`),
  },
]
