import { existsSync } from 'node:fs'
import { Launcher } from 'chrome-launcher'

/** Path of an installed browser, or null. `CHROME_PATH` goes before all others. */
export function findBrowser(): string | null {
  const path = process.env.CHROME_PATH ?? Launcher.getInstallations()[0]
  return path !== undefined && existsSync(path) ? path : null
}

/** For `describe.skipIf(!canOpenWindows())`. Where CI is set, a machine without browser or display fails instead. */
export function canOpenWindows(): boolean {
  const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY)
  const reason = !hasDisplay ? 'there is no display' : findBrowser() === null ? 'no browser is installed' : null
  if (reason === null) return true
  if (process.env.CI) throw new Error(`The browser tests cannot run: ${reason}`)
  console.warn(`Browser tests are skipped: ${reason}`)
  return false
}
