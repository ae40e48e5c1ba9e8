import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Page } from 'playwright-core'
import type { HostEvents } from '#core/contract/host-events.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import { newPage, resetSurroundings } from './shared-browser.ts'
import { type ShownApplication, showWindow, startHost, type TestHost, test as windowTest } from './shown-application.ts'

/** Shows the start page between two tests. */
type LivingWindow = {
  readonly page: Page
  /** Of the window when nobody had done anything in it. */
  readonly imprint: string
  /** Gives the window as this host is to see it. */
  serve(host: TestHost): ShellWindow
  /** For the host that was served last the window is closed now. */
  end(): void
}

const free: LivingWindow[] = []

/**
 * The application without settings, in a window that may have served other tests: its scripts are at work already, and
 * to start them takes most of the time of a new one. The host and its folder are always new. What a test leaves in the
 * window is taken away, or else the window is closed, as it always is after a test that has failed.
 */
export const test = windowTest.extend(
  'reuseApplication',
  ({ browser, appDataFolder, task, onTestFinished }) =>
    async (): Promise<ShownApplication> => {
      const living = free.pop() ?? (await openLivingWindow(browser, appDataFolder))
      const { page } = living
      const { host, isIdle, ...seen } = startHost(appDataFolder)
      onTestFinished(async () => {
        const isEmpty = task.result?.state !== 'fail' && (await emptyWindow(living, isIdle).catch(() => false))
        living.end()
        if (isEmpty) free.push(living)
        else await page.context().close()
      })
      async function openWindow() {
        const other = await page.context().newPage()
        onTestFinished(() => other.close())
        return { page: other, window: (await showWindow(other, host)).window }
      }
      return { page, window: living.serve(host), ...seen, openWindow }
    },
)

async function openLivingWindow(browser: Browser, appDataFolder: string): Promise<LivingWindow> {
  const page = await newPage(browser)
  // Most tests leave a project in advanced mode, which the window remembers.
  await page.addInitScript(() => {
    localStorage['varn-ui'] ??= JSON.stringify({ state: { hasUsedAdvancedMode: true }, version: 0 })
  })
  let present: { readonly host: TestHost; readonly window?: ShellWindow } = startHost(appDataFolder)
  const { window } = await showWindow(page, {
    menu: () => present.host.menu(),
    // Each test's own host does.
    async greet() {},
    onRequest: (request) => present.host.onRequest({ ...request, window: present.window ?? request.window }),
    onWindowClosed: (closed) => present.host.onWindowClosed(present.window ?? closed),
  })
  await page.getByTestId('welcome-page').waitFor()
  let served = new AbortController()
  return {
    page,
    imprint: await imprintOf(page),
    serve(host) {
      served = new AbortController()
      const seen = until(served.signal, window)
      present = { host, window: seen }
      host.greet(seen)
      return seen
    },
    end() {
      served.abort()
      if (present.window !== undefined) present.host.onWindowClosed(present.window)
    },
  }
}

/** From the signal on, the window is gone for whoever still holds it. */
const until = (end: AbortSignal, window: ShellWindow): ShellWindow => ({
  ...window,
  isDestroyed: () => end.aborted || window.isDestroyed(),
  currentDocument: () => (end.aborted ? null : window.currentDocument()),
  send<E extends keyof HostEvents>(event: E, payload: HostEvents[E]) {
    if (!end.aborted) window.send(event, payload)
  },
})

/** In steps of `STEP_MS`. What takes longer costs more than a new window. */
const MOST_STEPS = 200
const STEP_MS = 50

/** Whether the window is now as it was before all tests. Rejects when it is gone. */
async function emptyWindow({ page, imprint }: LivingWindow, isIdle: () => boolean): Promise<boolean> {
  for (let step = 0; step < MOST_STEPS; step += 1) {
    const state = await page.evaluate(leaveAll)
    if (state === 'left' && isIdle()) {
      await resetSurroundings(page)
      return (await emptyClipboard(page)) && (await imprintOf(page)) === imprint
    }
    if (state === 'covered') await page.keyboard.press('Escape')
    await delay(STEP_MS)
  }
  return false
}

/** Takes the next step back to the start page, as a user does who keeps nothing. Runs in the page. */
function leaveAll(): 'left' | 'leaving' | 'covered' {
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)
  const discard = find('[data-testid=unsaved-discard]')
  if (discard === null && find('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]')) return 'covered'
  const next =
    discard ??
    find('[data-testid=tab-bar] [role=toolbar] > div > button:last-of-type') ??
    // The offer of the start page stays, since its answer would be remembered.
    find('[data-sonner-toast]:not([data-testid=path-command-offer]) [data-close-button]')
  next?.click()
  return next === null && find('[data-testid=welcome-page]') ? 'left' : 'leaving'
}

/** False when there was something in it: of copied rows the window remembers more than their text. */
const emptyClipboard = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const { clipboard } = navigator
    if ((await clipboard.readText()) === '') return true
    await clipboard.writeText('')
    return false
  })

/** Changes with all that the window remembers beyond its projects: language, colors, mode, sizes, targets, answers. */
const imprintOf = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const { title, documentElement } = document
    const attributes = [...documentElement.attributes].map(({ name, value }) => [name, value])
    return JSON.stringify([title, attributes, { ...localStorage }, { ...sessionStorage }])
  })
