import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  type CDPSession,
  chromium,
  type Page,
} from 'playwright-core'
import { test as base } from './app-data-folder.ts'
import { browserOfPages } from './find-browser.ts'
import { PATIENCE_MS } from './patience.ts'

/**
 * For pages of the browser that all tests share. Each has its own storage, and the focus as if it were alone, so that
 * many run at once.
 */
export const test = base
  /** One for each process that runs tests, and with it a clipboard. */
  // biome-ignore lint/correctness/noEmptyPattern: the test runner refuses a fixture whose first parameter has a name
  .extend('browser', { scope: 'worker' }, async ({}, { onCleanup }) => {
    const browser = await chromium.launch(browserOfPages === null ? {} : { executablePath: browserOfPages })
    // A process that ends without it has no time to delete the browser's folders.
    onCleanup(() => browser.close())
    return browser
  })
  .extend('newContext', ({ browser, onTestFinished }) => async (options?: BrowserContextOptions) => {
    const context = await contextIn(browser, options)
    onTestFinished(() => context.close())
    return context
  })
  /** A page that other tests have used before, as if it were new. */
  .extend('keptPage', ({ browser, task, onTestFinished }) => async (options: BrowserContextOptions = {}) => {
    const kind = JSON.stringify(options)
    const free = freePages.get(kind) ?? []
    freePages.set(kind, free)
    const page = free.pop() ?? (await newPage(browser, options))
    onTestFinished(async () => {
      if (task.result?.state !== 'fail' && (await forget(page, options))) free.push(page)
      else await page.context().close()
    })
    return page
  })

/** By their options. A new page takes several times as long as another address in an old one: it compiles all scripts. */
const freePages = new Map<string, Page[]>()

/** Alone in its context, which its user closes. */
export const newPage = async (browser: Browser, options?: BrowserContextOptions): Promise<Page> =>
  (await contextIn(browser, options)).newPage()

async function contextIn(browser: Browser, options: BrowserContextOptions = {}): Promise<BrowserContext> {
  // The shell allows its windows the same.
  const context = await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'], ...options })
  context.setDefaultTimeout(PATIENCE_MS)
  return context
}

const sessions = new WeakMap<Page, CDPSession[]>()

/** Ends with the test: what it has slowed down would stay slow for the next one. */
export async function devtoolsSession(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page)
  sessions.set(page, [...(sessions.get(page) ?? []), session])
  return session
}

/** Whether the next test finds the page as if it were new. */
async function forget(page: Page, options: BrowserContextOptions) {
  if (page.isClosed()) return false
  const session = await devtoolsSession(page)
  await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
  await resetSurroundings(page, options)
  return true
}

/** Speed, size, colors, pointer and the way back are those of a new page; what its document remembers stays. */
export async function resetSurroundings(
  page: Page,
  { colorScheme = null, viewport = USUAL_SIZE }: BrowserContextOptions = {},
): Promise<void> {
  const session = await devtoolsSession(page)
  await session.send('Page.resetNavigationHistory')
  await Promise.all((sessions.get(page) ?? []).map((one) => one.detach()))
  sessions.delete(page)
  await page.emulateMedia({ colorScheme })
  if (viewport !== null) await page.setViewportSize(viewport)
  await page.mouse.move(-1, -1)
}

const USUAL_SIZE = { width: 1280, height: 720 }
