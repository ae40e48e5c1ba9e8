import type { Page } from 'playwright-core'
import { openTabs, PACKAGES, showTab } from './open-projects.ts'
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

const changeWord = async (): Promise<number> =>
  (await openType()).evaluate<number>(
    `timeOf(() => { document.querySelector('[data-testid=page-back]').firstChild.data += '.' })`,
  )

/** Draws all texts of the longest page anew, in elements that do nothing. */
const drawPlainTexts = async (): Promise<number> => {
  const page = await openType()
  await clickType(page, 'Long')
  const time = await page.evaluate<number>(`(async () => {
    const rows = [...document.querySelectorAll('[data-testid=property-table] tbody tr')].map((row) =>
      [...row.querySelectorAll('td')].map((cell) => cell.querySelector('input')?.value ?? cell.textContent))
    const box = document.createElement('div')
    box.style.cssText = 'position: fixed; inset: 0; overflow: auto; background: white'
    const time = await timeOf(() => {
      for (const texts of rows) {
        const line = document.createElement('div')
        line.style.cssText = 'display: grid; grid-template-columns: repeat(7, 1fr); height: 32px'
        for (const text of texts) line.append(Object.assign(document.createElement('span'), { textContent: text }))
        box.append(line)
      }
      document.body.append(box)
    })
    box.remove()
    return time
  })()`)
  return time
}

let renames = 0

const renameProperty = async (): Promise<number> => {
  const page = await openType()
  renames += 1
  return page.evaluate(`(async () => {
    const field = document.querySelector('[data-testid=property-name-input]')
    field.focus()
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, 'renamed${renames}')
    field.dispatchEvent(new Event('input', { bubbles: true }))
    return timeOf(() => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })))
  })()`)
}

const nextFrame = { floorName: 'one changed word on the same page', floor: changeWord, rounds: 15 } as const

export const typePage: readonly Bench[] = [
  {
    ...nextFrame,
    name: 'from the click on another type with ten properties to its page',
    bar: 4,
    measured: async () => clickType(await openType(), 'Second'),
  },
  { ...nextFrame, name: 'from Enter on a renamed property to table and tree', bar: 4, measured: renameProperty },
  {
    name: 'first paint of a type with 100 properties',
    floorName: 'the same texts as plain elements',
    bar: 3,
    rounds: 9,
    floor: drawPlainTexts,
    measured: async () => clickType(await openType(), 'Long'),
  },
]
