/*
 * Builds what a shell needs to serve its windows. The channels of the start page are registered at
 * once, those of projects only when a request names a channel that the registry does not have yet.
 * Both sets go into one registry, and both share the recent projects and the window languages
 * created here. Creating a host also sets the application menu.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { createTranslator } from '#core/messages/translator.ts'
import { createRecentProjectsStore, RECENT_PROJECTS_FILE } from '#host/app-data/recent-projects.ts'
import type { RemotePackageSettings } from '#host/packages/remote-package-access.ts'
import type { DesktopShell, ShellOptions, ShellWindow } from '#host/shell/desktop-shell.ts'
import { openLocalizedPage } from '#host/shell/pages/localized-pages.ts'
import { buildApplicationMenu } from '#host/shell/system/application-menu.ts'
import { runPathCommandInstall, shimPath } from '#host/shell/system/path-command.ts'
import { RELEASE_SETTINGS } from '#host/shell/system/release-settings.ts'
import { checkForAppUpdate } from '#host/shell/system/update-check.ts'
import { createWindowLanguages } from '#host/shell/system/window-language.ts'
import { describeThrown } from './describe-thrown.ts'
import type { registerProjectHost } from './project-host.ts'
import { createWindowChannels } from './window-channels.ts'

/** What the host does for its windows once they are there. */
export type WindowHost = Pick<ShellOptions, 'onRequest' | 'onWindowClosed'> & {
  /** Tells a new window what there is to offer. */
  greet(window: ShellWindow): Promise<void>
}

/** `packageSources` leads to other registries than those that the program asks. */
export function createWindowHost(shell: DesktopShell, packageSources: RemotePackageSettings = {}): WindowHost {
  const { environment, dialogs, openExternal, runAsAdministrator } = shell
  const { versionSource, downloadPages } = RELEASE_SETTINGS
  const languages = createWindowLanguages(environment.preferredLanguage)
  const recentProjects = createRecentProjectsStore({
    getFilePath: () => join(environment.appDataFolder, RECENT_PROJECTS_FILE),
  })
  const channels = createWindowChannels({
    recentProjects,
    pathCommand: {
      dialogs,
      // `textFor` is asked at each install, so the dialogs speak the language that the window has
      // by then.
      install: (window, messageBox) =>
        runPathCommandInstall({ translate: languages.textFor(window), environment, messageBox, runAsAdministrator }),
    },
    setWindowLanguage: languages.setWindowLanguage,
    openLocalizedPage: (language) => openLocalizedPage({ language, pages: downloadPages, openExternal }),
  })
  // The menu belongs to the application and not to one window, so its label follows the preferred
  // language of the environment.
  const installItem = {
    id: 'installPathCommand',
    label: createTranslator(environment.preferredLanguage)('dialogs:pathCommand.menuItem'),
  } as const
  shell.setApplicationMenu(buildApplicationMenu(environment.platform, installItem))

  let projectHost: Promise<ReturnType<typeof registerProjectHost> | undefined> | undefined
  /** Undefined when its files are gone, as after a new build; the next request tries again. */
  async function loadProjectHost() {
    try {
      const { registerProjectHost } = await import('./project-host.ts')
      const { textFor } = languages
      return registerProjectHost(channels, { shell, packageSources, recentProjects, textFor, log: console.error })
    } catch (error) {
      // Forgetting the promise lets the next request import again. The awaited import puts this
      // after the assignment in `onRequest`, which would otherwise overwrite it with the failed
      // load.
      projectHost = undefined
      console.error(`[Channels] The channels of projects could not be loaded: ${describeThrown(error)}`)
      return undefined
    }
  }

  return {
    async onRequest(request) {
      // The larger part of the host, which the start page does without.
      if (!channels.has(request.channel)) {
        // Requests that come in during the load wait for the same promise, so the project channels
        // are registered once. After a failed load the request still goes on to the registry,
        // which answers it with a rejection.
        projectHost ??= loadProjectHost()
        await projectHost
      }
      return channels.onRequest(request)
    },
    onWindowClosed(window) {
      languages.forgetWindow(window)
      // Going through the promise also reaches a window that closes while the import is running.
      // Nothing is loaded just for this, and a failed load yields undefined, which has nothing to
      // clean up.
      void projectHost?.then((host) => host?.onWindowClosed(window))
    },
    async greet(window) {
      // The window remembers a user who has declined.
      const command = shimPath(environment)
      // `existsSync` follows links, so a link whose target is gone counts as absent and brings the
      // offer.
      if (command !== null && !existsSync(command)) window.send('pathCommandOffer', {})
      // The offer goes out before this wait, so a slow update check does not hold it back.
      const release = await checkForAppUpdate({ source: versionSource, currentVersion: environment.version })
      if (release.kind !== 'updateAvailable') return
      const { currentVersion, latestVersion } = release
      window.send('appUpdateAvailable', { currentVersion, latestVersion })
    },
  }
}
