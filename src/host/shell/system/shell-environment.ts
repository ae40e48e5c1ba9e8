import { tmpdir } from 'node:os'
import { APP_VERSION } from '#core/values/app-identity.ts'
import { findHomeFolder } from '#host/app-data/app-data-folder.ts'
import type { ShellEnvironment } from '#host/shell/desktop-shell.ts'

type EnvironmentSettings = Pick<ShellEnvironment, 'packaged' | 'applicationRoot' | 'appDataFolder' | 'commandLine'>

export const createShellEnvironment = (settings: EnvironmentSettings): ShellEnvironment => ({
  ...settings,
  platform: process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux',
  // macOS runs an application that was not moved after its download from a random read-only folder of this name.
  translocated: process.platform === 'darwin' && settings.applicationRoot.includes('/AppTranslocation/'),
  version: APP_VERSION,
  homeFolder: findHomeFolder(),
  tempFolder: tmpdir(),
  pathVariable: process.env.PATH ?? '',
  /** Found out when it is asked for, which takes some 15 ms that a start has to spare only later. */
  get preferredLanguage() {
    return Intl.DateTimeFormat().resolvedOptions().locale
  },
})
