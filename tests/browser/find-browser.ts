import { existsSync } from 'node:fs'
import { findBrowser } from '#host/shell/browser/find-browser.ts'

const found = await findBrowser()

/** Path of the browser that the program itself would take, or null. */
export const installedBrowser: string | null = found.kind === 'success' ? found.value : null

const HEADLESS_SHELL = '/usr/bin/chromium-headless-shell'

/** What pages without a window open in. Debian's headless shell starts and draws them in two thirds of the time. */
export const browserOfPages: string | null = existsSync(HEADLESS_SHELL) ? HEADLESS_SHELL : installedBrowser

const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY)

/** For `describe.skipIf(!canOpenPages())`. Where CI is set, a machine without a browser fails instead. */
export const canOpenPages = (): boolean => isReady(browserOfPages === null ? NO_BROWSER : null)

/** The same for windows, which need the whole browser and a display. */
export const canOpenWindows = (): boolean =>
  isReady(installedBrowser === null ? NO_BROWSER : hasDisplay ? null : 'there is no display')

const NO_BROWSER = 'no browser is installed'

function isReady(missing: string | null): boolean {
  if (missing === null) return true
  if (process.env.CI) throw new Error(`The browser tests cannot run: ${missing}`)
  console.warn(`Browser tests are skipped: ${missing}`)
  return false
}
