import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core'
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
export const test = base.extend('newContext', ({ onTestFinished }) => async (options?: BrowserContextOptions) => {
  const context = await (await connect()).newContext(options)
  context.setDefaultTimeout(PATIENCE_MS)
  onTestFinished(() => context.close())
  return context
})
