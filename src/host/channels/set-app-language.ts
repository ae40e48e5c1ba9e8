import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ChannelHandler } from './channel-registry.ts'

/** From now on the host's own dialogs for this window speak its language. */
export const setAppLanguage =
  (setWindowLanguage: (window: ShellWindow, language: string) => void): ChannelHandler<'setAppLanguage'> =>
  ({ language }, { window }) => {
    setWindowLanguage(window, language)
    return null
  }
