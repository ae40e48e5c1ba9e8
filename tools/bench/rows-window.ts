import type { Page } from 'playwright-core'
import { largeProject } from '#fixtures/large-project.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

/** Times a key from within the page, until what it changes has been painted. `plain` does the work in its place. */
const PAGE = `
  globalThis.cellAt = (row, column) =>
    document.querySelector('.grid-row[aria-rowindex="' + row + '"] .grid-cell[aria-colindex="' + column + '"]')
  globalThis.awaitKey = async (isThere, plain) => {
    await painted()
    globalThis.keyTime = new Promise((resolve) => {
      const onKeyDown = async (event) => {
        const start = performance.now()
        if (plain !== undefined) {
          event.preventDefault()
          event.stopImmediatePropagation()
          plain()
        }
        // The page answers the key first.
        await new Promise((next) => setTimeout(next))
        resolve((await painted(isThere)) - start)
      }
      addEventListener('keydown', onKeyDown, { capture: true, once: true })
    })
  }`

export type OpenedRows = { readonly page: Page; readonly folder: string }

let opened: Promise<OpenedRows> | undefined
let window: RealWindow | undefined

export const closeRowsWindow = async (): Promise<void> => window?.close()

/** The type with 10,000 rows, for all rounds. */
export function openRows(): Promise<OpenedRows> {
  opened ??= openNewRows()
  return opened
}

async function openNewRows(): Promise<OpenedRows> {
  const folder = await savedProjectFolder(largeProject({ packages: 40, types: 400, rows: 30_000, resources: true }))
  window = await openRealWindow([folder])
  const { page } = window
  await page.evaluate(PAGE)
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('nav-master-data').click()
  await page.getByTestId('table-p1-dt_P1Type1').click()
  await page.locator('.grid-cell').first().waitFor()
  await showReferences(page)
  return { page, folder }
}

/** In the first rows, beside the columns of the key, which stay in sight. */
export async function showReferences(page: Page): Promise<void> {
  await page.evaluate(`document.querySelector('.grid-box').scrollTo(9999, 0)`)
  await page.getByRole('columnheader', { name: 'next' }).waitFor()
}
