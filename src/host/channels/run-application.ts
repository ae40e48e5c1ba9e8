import { existsSync } from 'node:fs'
import { findPackageJSON } from 'node:module'
import { dirname, join } from 'node:path'
import { createTranslator } from '#core/messages/translator.ts'
import { APP_VERSION } from '#core/values/app-identity.ts'
import { findAppDataFolder } from '#host/app-data/app-data-folder.ts'
import { createRecentProjectsStore, RECENT_PROJECTS_FILE } from '#host/app-data/recent-projects.ts'
import { APP_ORIGIN, createAppProtocolHandler } from '#host/shell/app-protocol.ts'
import { buildApplicationMenu } from '#host/shell/application-menu.ts'
import { ensureBrowser } from '#host/shell/browser-install.ts'
import { createBrowserShell } from '#host/shell/browser-shell.ts'
import type { DesktopShell, ShellEnvironment, ShellOptions, ShellWindow } from '#host/shell/desktop-shell.ts'
import { openLocalizedPage } from '#host/shell/localized-pages.ts'
import { runPathCommandInstall, shimPath } from '#host/shell/path-command.ts'
import { RELEASE_SETTINGS } from '#host/shell/release-settings.ts'
import { createShellEnvironment } from '#host/shell/shell-environment.ts'
import { checkForAppUpdate } from '#host/shell/update-check.ts'
import { createWindowLanguages } from '#host/shell/window-language.ts'
import { createWindowChannels } from './window-channels.ts'

type WindowPages = Pick<ShellOptions, 'origin' | 'serve'>

/** Opens the window and ends with the last one, or has the running copy of the program open one. */
export async function runApplication(pages?: WindowPages): Promise<void> {
  const refusal = await runWindows(pages).catch(messageOf)
  if (refusal === null) return
  console.error(refusal)
  process.exitCode = 1
}

/** What kept the first window from opening, or null. */
async function runWindows(pages: WindowPages | undefined): Promise<string | null> {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return NO_DISPLAY
  const environment = findEnvironment()
  const shell = createBrowserShell({ environment, externalAddresses: Object.values(RELEASE_SETTINGS.downloadPages) })

  const lastWindowClosed = Promise.withResolvers<void>()
  const openWindow = () => shell.openWindow({ path: `/?language=${environment.preferredLanguage}` })
  const openAnother = () => void openWindow().then(announceUpdate, (error) => console.error(messageOf(error)))

  if ((await shell.claimFirstInstance([], openAnother)) === 'forwarded') return null
  try {
    const browser = await ensureBrowser(console.error)
    if (browser.kind === 'failure') return browser.error
    await shell.start({
      ...(pages ?? shippedPages(environment)),
      ...answersOf(shell),
      onLastWindowClosed: lastWindowClosed.resolve,
    })
    const opened = openWindow()
    shell.setApplicationMenu(
      buildApplicationMenu(environment.platform, {
        id: 'installPathCommand',
        label: createTranslator(environment.preferredLanguage)('dialogs:pathCommand.menuItem'),
      }),
    )
    const window = await opened
    announceUpdate(window)
    offerPathCommand(window, environment)
    await lastWindowClosed.promise
    return null
  } catch (error) {
    return messageOf(error)
  } finally {
    await shell.quit()
  }
}

async function announceUpdate(window: ShellWindow): Promise<void> {
  const release = await checkForAppUpdate({ source: RELEASE_SETTINGS.versionSource, currentVersion: APP_VERSION })
  if (release.kind !== 'updateAvailable') return
  window.send('appUpdateAvailable', { currentVersion: release.currentVersion, latestVersion: release.latestVersion })
}

/** The window remembers a user who has declined. */
function offerPathCommand(window: ShellWindow, environment: ShellEnvironment): void {
  const file = shimPath(environment)
  if (file !== null && !existsSync(file)) window.send('pathCommandOffer', {})
}

const NO_DISPLAY =
  'There is no display to open the window on. ' +
  'The command line works without one: "npm start -- --help" lists its commands.'

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

function findEnvironment(): ShellEnvironment {
  const packageFile = findPackageJSON(import.meta.url)
  if (packageFile === undefined) throw new Error('The program is not in its folder')
  const applicationRoot = dirname(packageFile)
  return createShellEnvironment({
    packaged: false,
    applicationRoot,
    appDataFolder: findAppDataFolder(),
    commandLine: [process.execPath, join(applicationRoot, 'dist/program/main.js'), 'cli'],
  })
}

const shippedPages = ({ applicationRoot }: ShellEnvironment): WindowPages => ({
  origin: APP_ORIGIN,
  serve: createAppProtocolHandler(join(applicationRoot, 'dist/window')),
})

/** How the host answers its windows. */
function answersOf(shell: DesktopShell): Pick<ShellOptions, 'onRequest' | 'onWindowClosed'> {
  const { environment, dialogs, openExternal, runAsAdministrator } = shell
  const languages = createWindowLanguages(environment.preferredLanguage)
  const channels = createWindowChannels({
    recentProjects: createRecentProjectsStore({
      getFilePath: () => join(environment.appDataFolder, RECENT_PROJECTS_FILE),
    }),
    pathCommand: {
      dialogs,
      install: (window, messageBox) =>
        runPathCommandInstall({ translate: languages.textFor(window), environment, messageBox, runAsAdministrator }),
    },
    setWindowLanguage: languages.setWindowLanguage,
    openLocalizedPage: (language) =>
      openLocalizedPage({ language, pages: RELEASE_SETTINGS.downloadPages, openExternal }),
  })
  return {
    onRequest: channels.onRequest,
    onWindowClosed: languages.forgetWindow,
  }
}
