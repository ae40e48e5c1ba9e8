/*
 * Answers the channel straight from the store and needs no more than its list method.
 */
import type { RecentProjectsStore } from '#host/app-data/recent-projects.ts'
import type { ChannelHandler } from '#host/channels/channel-registry.ts'

export const listRecentProjects =
  (recentProjects: Pick<RecentProjectsStore, 'list'>): ChannelHandler<'listRecentProjects'> =>
  () =>
    recentProjects.list()
