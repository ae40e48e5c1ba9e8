import type { z } from 'zod'
import type { HostEvents } from './host-events.ts'
import type { PAYLOAD_FORMS } from './payload-schemas.ts'
import type { REPLY_SCHEMAS } from './reply-schemas.ts'

export type ChannelName = keyof typeof PAYLOAD_FORMS

export type ChannelPayload<Channel extends ChannelName> = z.output<(typeof PAYLOAD_FORMS)[Channel]['schema']>

export type ChannelReply<Channel extends ChannelName> = Readonly<z.output<(typeof REPLY_SCHEMAS)[Channel]>>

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
