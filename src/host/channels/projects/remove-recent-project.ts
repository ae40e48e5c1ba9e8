/*
 * Removes one entry from the recent projects, passing the check for a current document on to the
 * store, which does the writing.
 */
import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import type { ChannelHandler } from '#host/channels/channel-registry.ts'

export const removeRecentProject =
  (recentProjects: Pick<RecentProjectsStore, 'remove'>): ChannelHandler<'removeRecentProject'> =>
  async ({ recentProjectId }, { assertCurrent }): Promise<true> => {
    assertCurrent()
    await recentProjects.remove(recentProjectId, assertCurrent)
    return true
  }
