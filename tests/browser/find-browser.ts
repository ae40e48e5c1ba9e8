import { findBrowser } from '#host/shell/browser/find-browser.ts'

const found = await findBrowser()

/** Path of the browser that the program itself would take, or null. */
export const installedBrowser: string | null = found.kind === 'success' ? found.value : null

const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY)

/** For `describe.skipIf(!canOpenPages())`. Where CI is set, a machine without a browser fails instead. */
export const canOpenPages = (): boolean => isReady(installedBrowser === null ? 'no browser is installed' : null)

/** The same for windows, which also need a display. */
export const canOpenWindows = (): boolean => canOpenPages() && isReady(hasDisplay ? null : 'there is no display')

function isReady(missing: string | null): boolean {
  if (missing === null) return true
  if (process.env.CI) throw new Error(`The browser tests cannot run: ${missing}`)
  console.warn(`Browser tests are skipped: ${missing}`)
  return false
}
