import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { RECENT_PROJECTS_FILE } from '#host/app-data/recent-projects.ts'
import { createWindowHost } from '#host/channels/window-host.ts'
import { createBrowserShell } from '#host/shell/browser/browser-shell.ts'
import { APP_ORIGIN, createAppProtocolHandler } from '#host/shell/pages/app-protocol.ts'
import { createShellEnvironment } from '#host/shell/system/shell-environment.ts'
import { DEBUGGING_PORT, shownPages } from '../../tests/browser/shown-pages.ts'
import { root } from '../build/setup.mjs'

/**
 * Times a click from within the page, from right after a frame until the one with its outcome has been painted: whatever
 * waits for a frame waits equally long.
 */
const PAGE = `
  globalThis.find = (text, within) =>
    [...document.querySelectorAll(within + ' button')].find((button) => button.textContent.includes(text))
  /** Ends with the first frame that is painted while this holds. */
  globalThis.painted = (isThere = () => true) =>
    new Promise((resolve) => {
      const inFrame = () => {
        if (isThere()) setTimeout(() => resolve(performance.now()))
        else requestAnimationFrame(inFrame)
      }
      requestAnimationFrame(inFrame)
    })
  globalThis.timeOf = async (act, isThere) => {
    await painted()
    const start = performance.now()
    act()
    return (await painted(isThere)) - start
  }`

export type RealWindow = { readonly page: Page; readonly close: () => Promise<void> }

/**
 * The window as it ships, on its start page, where these projects are the recent ones. They go with the window.
 * `appData` are more files of the application data folder, by their names.
 */
export async function openRealWindow(
  projects: readonly string[],
  appData: Readonly<Record<string, string>> = {},
): Promise<RealWindow> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-window-bench-')))
  const recent = projects.map((path, index) => ({
    canonicalPath: path,
    displayPath: path,
    id: `${index}`,
    name: path,
    openedAt: '2026-11-20T08:30:00Z',
  }))
  writeFileSync(join(folder, RECENT_PROJECTS_FILE), JSON.stringify({ version: 1, projects: recent }))
  for (const [name, text] of Object.entries(appData)) writeFileSync(join(folder, name), text)
  const environment = createShellEnvironment({
    packaged: false,
    applicationRoot: root,
    appDataFolder: folder,
    commandLine: [],
  })
  const shell = createBrowserShell({ environment, browserArguments: DEBUGGING_PORT })
  await shell.start({
    ...createWindowHost(shell),
    origin: APP_ORIGIN,
    serve: createAppProtocolHandler(join(root, 'dist/window')),
    onLastWindowClosed() {},
  })
  await shell.openWindow({ path: '/' })
  const [page] = (await shownPages(folder)).pages()
  if (page === undefined) throw new Error('No page is shown')
  await page.getByTestId('recent-projects').waitFor()
  await page.evaluate(PAGE)
  return {
    page,
    async close() {
      // The window asks about unsaved work before it goes.
      if (await page.getByTestId('save').isVisible()) {
        await page.keyboard.press('Control+s')
        await page.getByTestId('save').and(page.locator('[aria-disabled=true][aria-busy=false]')).waitFor()
      }
      await shell.quit()
      for (const path of [folder, ...projects]) rmSync(path, { recursive: true, force: true })
    },
  }
}
