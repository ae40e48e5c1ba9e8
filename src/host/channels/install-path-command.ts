import type { MessageBox, NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ChannelHandler } from './channel-registry.ts'

export type PathCommandInstall = {
  /** Asks with the given message box, and installs the command. */
  install(window: ShellWindow, messageBox: (box: Omit<MessageBox, 'window'>) => Promise<number>): Promise<boolean>
  readonly dialogs: Pick<NativeDialogs, 'messageBox'>
}

/** A page that left while a question was open neither gets the command installed nor sees another box. */
export const installPathCommand =
  ({ install, dialogs }: PathCommandInstall): ChannelHandler<'installPathCommand'> =>
  (_, { window, assertCurrent }) =>
    install(window, async (box) => {
      assertCurrent()
      const button = await dialogs.messageBox({ ...box, window })
      assertCurrent()
      return button
    })
