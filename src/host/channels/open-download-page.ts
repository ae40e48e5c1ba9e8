/*
 * Passes the requested language on and replies with the opener's boolean.
 */
import type { ChannelHandler } from './channel-registry.ts'

export const openDownloadPage =
  (openLocalizedPage: (language: string) => Promise<boolean>): ChannelHandler<'openDownloadPage'> =>
  ({ language }) =>
    openLocalizedPage(language)
