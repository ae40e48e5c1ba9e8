import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import { type ChannelRegistry, createChannelRegistry } from './channel-registry.ts'
import { installPathCommand, type PathCommandInstall } from './install-path-command.ts'
import { openDownloadPage } from './open-download-page.ts'
import { listRecentProjects } from './projects/list-recent-projects.ts'
import { removeRecentProject } from './projects/remove-recent-project.ts'
import { respondToAppClose } from './respond-to-app-close.ts'
import { setAppLanguage } from './set-app-language.ts'

export type WindowChannelServices = {
  readonly recentProjects: RecentProjectsStore
  readonly pathCommand: PathCommandInstall
  setWindowLanguage(window: ShellWindow, language: string): void
  /** False when the page could not be opened. */
  openLocalizedPage(language: string): Promise<boolean>
  /** Takes what only the host's developers may read. */
  log?(line: string): void
}

/** The channels that the start page needs, and those of the window itself. */
export function createWindowChannels(services: WindowChannelServices): ChannelRegistry {
  const { recentProjects, pathCommand, setWindowLanguage, openLocalizedPage, log } = services
  const channels = createChannelRegistry(log)
  channels.register('listRecentProjects', listRecentProjects(recentProjects))
  channels.register('removeRecentProject', removeRecentProject(recentProjects))
  channels.register('respondToAppClose', respondToAppClose)
  channels.register('setAppLanguage', setAppLanguage(setWindowLanguage))
  channels.register('installPathCommand', installPathCommand(pathCommand))
  channels.register('openDownloadPage', openDownloadPage(openLocalizedPage))
  return channels
}
