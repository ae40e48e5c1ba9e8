import type { z } from 'zod'
import type { HostEvents } from './host-events.ts'
import type { PackageChannelReplies } from './package-channels.ts'
import type { PAYLOAD_FORMS } from './payload-schemas.ts'
import type { ProjectChannelReplies } from './project-channels.ts'

export type ChannelName = keyof typeof PAYLOAD_FORMS

export type ChannelPayload<Channel extends ChannelName> = z.output<(typeof PAYLOAD_FORMS)[Channel]['schema']>

export type ChannelReply<Channel extends ChannelName> = ChannelReplies[Channel]

type ChannelReplies = WindowChannelReplies & ProjectChannelReplies & PackageChannelReplies

type WindowChannelReplies = {
  /** Newest first. */
  readonly listRecentProjects: readonly RecentProject[]
  readonly removeRecentProject: true
  /** False when the close request was no longer pending. */
  readonly respondToAppClose: boolean
  readonly setAppLanguage: null
  /** False when the user declined or the command could not be installed; the host has shown why. */
  readonly installPathCommand: boolean
  readonly openDownloadPage: boolean
}

export type RecentProject = {
  /** Names the project in requests; the path is only shown. */
  readonly id: string
  readonly name: string
  readonly displayPath: string
  /** ISO 8601 in UTC. */
  readonly openedAt: string
}

/** The window's one way to the host. A request that the host refuses rejects with its `IpcRejection`. */
export type HostBridge = ChannelRequests & HostEventSubscriptions

type ChannelRequests = {
  readonly [Channel in ChannelName]: undefined extends ChannelPayload<Channel>
    ? () => Promise<ChannelReply<Channel>>
    : (payload: ChannelPayload<Channel>) => Promise<ChannelReply<Channel>>
}

/** Each gives back what ends the subscription. */
type HostEventSubscriptions = {
  readonly [Event in keyof HostEvents as `on${Capitalize<Event>}`]: (
    handler: (payload: HostEvents[Event]) => void,
  ) => () => void
}
