import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import { type ChannelRegistry, createChannelRegistry } from './channel-registry.ts'
import { installPathCommand, type PathCommandInstall } from './install-path-command.ts'

type WindowChannelServices = {
  readonly recentProjects: RecentProjectsStore
  readonly pathCommand: PathCommandInstall
  /** From now on the host's own dialogs for this window speak its language. */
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
  channels.register('listRecentProjects', () => recentProjects.list())
  channels.register('removeRecentProject', async ({ recentProjectId }, { assertCurrent }): Promise<true> => {
    assertCurrent()
    await recentProjects.remove(recentProjectId, assertCurrent)
    return true
  })
  channels.register('respondToAppClose', ({ requestId, decision }, { window }) =>
    window.answerClose(requestId, decision),
  )
  channels.register('setAppLanguage', ({ language }, { window }) => {
    setWindowLanguage(window, language)
    return null
  })
  channels.register('installPathCommand', installPathCommand(pathCommand))
  channels.register('openDownloadPage', ({ language }) => openLocalizedPage(language))
  return channels
}
