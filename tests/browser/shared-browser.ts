import { type Browser, type BrowserContextOptions, type CDPSession, chromium, type Page } from 'playwright-core'
import { test as base } from './app-data-folder.ts'
import { browserOfPages } from './find-browser.ts'
import { PATIENCE_MS } from './patience.ts'

let browser: Promise<Browser> | undefined

/** One for each process that runs tests, and with it a clipboard. It ends with the process. */
const launched = () => {
  browser ??= chromium.launch(browserOfPages === null ? {} : { executablePath: browserOfPages })
  return browser
}

/**
 * For pages of the browser that all tests share. Each has its own storage, and the focus as if it were alone, so that
 * many run at once.
 */
export const test = base
  .extend('newContext', ({ onTestFinished }) => async (options?: BrowserContextOptions) => {
    const context = await (await launched()).newContext(options)
    context.setDefaultTimeout(PATIENCE_MS)
    onTestFinished(() => context.close())
    return context
  })
  /** A page that other tests have used before, as if it were new. */
  .extend('keptPage', ({ task, onTestFinished }) => async (options: BrowserContextOptions = {}) => {
    const kind = JSON.stringify(options)
    const free = freePages.get(kind) ?? []
    freePages.set(kind, free)
    const page = free.pop() ?? (await newPage(options))
    onTestFinished(async () => {
      if (task.result?.state !== 'fail' && (await forget(page, options))) free.push(page)
      else await page.context().close()
    })
    return page
  })

/** By their options. A new page takes several times as long as another address in an old one: it compiles all scripts. */
const freePages = new Map<string, Page[]>()

async function newPage(options: BrowserContextOptions): Promise<Page> {
  const context = await (await launched()).newContext(options)
  context.setDefaultTimeout(PATIENCE_MS)
  return await context.newPage()
}

const sessions = new WeakMap<Page, CDPSession[]>()

/** Ends with the test: what it has slowed down would stay slow for the next one. */
export async function devtoolsSession(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page)
  sessions.set(page, [...(sessions.get(page) ?? []), session])
  return session
}

/** Whether the next test finds the page as if it were new. */
async function forget(page: Page, { colorScheme = null, viewport = USUAL_SIZE }: BrowserContextOptions) {
  if (page.isClosed()) return false
  const session = await devtoolsSession(page)
  await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
  await session.send('Page.resetNavigationHistory')
  await Promise.all((sessions.get(page) ?? []).map((one) => one.detach()))
  sessions.delete(page)
  await page.emulateMedia({ colorScheme })
  if (viewport !== null) await page.setViewportSize(viewport)
  await page.mouse.move(-1, -1)
  return true
}

const USUAL_SIZE = { width: 1280, height: 720 }
