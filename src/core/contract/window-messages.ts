import type { IpcRejection } from '#core/values/errors/ipc-rejection.ts'
import type { HostEvents } from './host-events.ts'

/** What the page hands to `varnHost.post`, as JSON text. The page counts its requests itself. */
export type WindowMessage = {
  readonly request: number
  readonly channel: string
  readonly payload?: unknown
}

/** What the handler given to `varnHost.listen` receives, as JSON text. */
export type HostMessage =
  | { readonly kind: 'reply'; readonly request: number; readonly reply: unknown }
  | { readonly kind: 'rejection'; readonly request: number; readonly rejection: IpcRejection }
  | HostEventMessage

export type HostEventMessage<Event extends keyof HostEvents = keyof HostEvents> = {
  [E in Event]: { readonly kind: 'event'; readonly event: E; readonly payload: HostEvents[E] }
}[Event]

/** The one object that the desktop shell gives to a page, before any script of the page runs. */
export type VarnHost = {
  post(text: string): void
  /** There is one listener; what came before it is handed over first. */
  listen(handler: (text: string) => void): void
}
