import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { afterAll, inject } from 'vitest'
import { test as base } from './app-data-folder.ts'
import { PATIENCE_MS } from './patience.ts'

let browser: Promise<Browser> | undefined
const connect = () => {
  browser ??= chromium.connect(inject('sharedBrowser'))
  return browser
}
afterAll(async () => (await browser)?.close())

/**
 * For pages of the browser that all tests share. Each has its own storage, and the focus as if it were alone, so that
 * many run at once.
 */
export const test = base
  .extend('newContext', ({ onTestFinished }) => async (options?: BrowserContextOptions) => {
    const context = await (await connect()).newContext(options)
    context.setDefaultTimeout(PATIENCE_MS)
    onTestFinished(() => context.close())
    return context
  })
  .extend('keptPage', ({ task, onTestFinished }) => async (options: BrowserContextOptions) => {
    const page = free.pop() ?? (await newPage(options))
    onTestFinished(async () => {
      if (task.result?.state === 'fail' || !(await forget(page, options))) await page.context().close()
      else free.push(page)
    })
    return page
  })

/** Opening a page takes several times as long as going to another address: a new one compiles all scripts anew. */
const free: Page[] = []

async function newPage(options: BrowserContextOptions): Promise<Page> {
  const context = await (await connect()).newContext(options)
  context.setDefaultTimeout(PATIENCE_MS)
  return await context.newPage()
}

/** Whether the next test finds the page as if it were new. */
async function forget(page: Page, { colorScheme = null }: BrowserContextOptions): Promise<boolean> {
  await page.emulateMedia({ colorScheme })
  await page.mouse.move(-1, -1)
  return await page.evaluate(() => localStorage.length + sessionStorage.length === 0)
}
