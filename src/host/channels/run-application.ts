/**
 * The program ends with its last window. Windows may hold unsaved work: once one is open, an error that nobody caught
 * is only logged, and a signal asks the windows as "Quit" does. The browser belongs to another process group than the
 * host, so that Ctrl+C does not reach it.
 *
 * The browser has no private schemes, so the application protocol is an https origin that never resolves. Each
 * megabyte on the way into the page costs some 20 ms and each request half a millisecond, so that large data ships
 * packed and the first script stays small.
 */

import { findPackageJSON } from 'node:module'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { APP_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { openAppDataFolder } from '#host/app-data/app-data-folder.ts'
import { ensureBrowser } from '#host/shell/browser/browser-install.ts'
import { createBrowserShell } from '#host/shell/browser/browser-shell.ts'
import type { ShellEnvironment, ShellOptions } from '#host/shell/desktop-shell.ts'
import { APP_ORIGIN, createAppProtocolHandler } from '#host/shell/pages/app-protocol.ts'
import { RELEASE_SETTINGS } from '#host/shell/system/release-settings.ts'
import { createShellEnvironment } from '#host/shell/system/shell-environment.ts'
import { protectWindows } from './protect-windows.ts'
import type { WindowHost } from './window-host.ts'

type WindowPages = Pick<ShellOptions, 'origin' | 'serve'>

/** Opens the window and ends with the last one, or has the running copy of the program open one. */
export async function runApplication(pages?: WindowPages): Promise<void> {
  const refusal = await runWindows(pages).catch(errorText)
  if (refusal === null) return
  console.error(refusal)
  process.exitCode = 1
}

/** Why no window opened, or what closed them all, where the user did not; else null. */
async function runWindows(pages: WindowPages | undefined): Promise<string | null> {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return NO_DISPLAY
  const environment = findEnvironment()
  const shell = createBrowserShell({ environment, externalAddresses: Object.values(RELEASE_SETTINGS.downloadPages) })
  const lastWindowClosed = Promise.withResolvers<string | undefined>()
  const host = Promise.withResolvers<WindowHost>()
  const serve = Promise.withResolvers<ShellOptions['serve']>()
  async function openWindow(): Promise<void> {
    const window = await shell.openWindow({ path: `/?language=${environment.preferredLanguage}` })
    const { greet } = await host.promise
    greet(window)
  }
  const openAnother = () => void openWindow().catch((error) => console.error(errorText(error)))

  if ((await shell.claimFirstInstance([], openAnother)) === 'forwarded') return null
  try {
    const browser = await ensureBrowser(console.error)
    if (browser.kind === 'failure') return browser.error
    const started = shell.start({
      origin: pages?.origin ?? APP_ORIGIN,
      serve: async (request) => (await serve.promise)(request),
      onRequest: async (request) => (await host.promise).onRequest(request),
      onWindowClosed: async (window) => (await host.promise).onWindowClosed(window),
      onLastWindowClosed: lastWindowClosed.resolve,
    })
    // The browser takes longest to start; the larger part of the host and the window's files are loaded meanwhile.
    const loaded = nextTurn().then(() => {
      host.resolve(import('./window-host.ts').then(({ createWindowHost }) => createWindowHost(shell)))
      serve.resolve(pages?.serve ?? createAppProtocolHandler(join(environment.applicationRoot, 'dist/window')))
    })
    await Promise.all([started, loaded])
    await openWindow()
    protectWindows(shell.quit)
    const lost = await lastWindowClosed.promise
    return lost === undefined
      ? null
      : `The browser was ended (${lost}) and took its windows along. Start ${APP_NAME} again.`
  } finally {
    await shell.quit()
  }
}

const NO_DISPLAY =
  'There is no display to open the window on. ' +
  'The command line works without one: "npm start -- --help" lists its commands.'

function findEnvironment(): ShellEnvironment {
  const packageFile = findPackageJSON(import.meta.url)
  if (packageFile === undefined) throw new Error('The program is not in its folder')
  const applicationRoot = dirname(packageFile)
  return createShellEnvironment({
    packaged: false,
    applicationRoot,
    appDataFolder: openAppDataFolder(),
    commandLine: [process.execPath, join(applicationRoot, 'dist/program/main.js'), 'cli'],
  })
}
