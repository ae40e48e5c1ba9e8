import { useEffect } from 'react'
import { isMac } from '#ui/kit/is-mac.ts'
import { FRAME_COMMANDS, type FrameCommand, runFrameCommand } from './frame-commands.ts'

type Shortcut = {
  readonly key: string
  /** "command" is Cmd on macOS and Ctrl elsewhere. */
  readonly modifier: 'command' | 'control'
  readonly shift?: boolean
}

/** The first one is shown in menus and tooltips. */
const SHORTCUTS: Readonly<Record<FrameCommand, readonly [Shortcut, ...Shortcut[]]>> = {
  createProject: [{ modifier: 'command', key: 'N' }],
  openProject: [{ modifier: 'command', key: 'O' }],
  saveProject: [{ modifier: 'command', key: 'S' }],
  closeProject: [{ modifier: 'command', key: 'W' }],
  nextProject: [
    { modifier: 'control', key: 'Tab' },
    { modifier: 'control', key: 'PageDown' },
  ],
  previousProject: [
    { modifier: 'control', key: 'Tab', shift: true },
    { modifier: 'control', key: 'PageUp' },
  ],
}

const NAMED_KEY_CODES: Readonly<Record<string, number>> = { Tab: 9, PageUp: 33, PageDown: 34 }

/** As the keyboard is labelled, such as "Ctrl+S" or "⌘S". */
export function shortcutText(command: FrameCommand, onMac = isMac()): string {
  const [{ key, modifier, shift }] = SHORTCUTS[command]
  if (onMac) return `${modifier === 'command' ? '⌘' : '⌃'}${shift ? '⇧' : ''}${key}`
  return `Ctrl+${shift ? 'Shift+' : ''}${key}`
}

type KeyPress = Pick<KeyboardEvent, 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** Goes by key codes: with Japanese or Korean input on, the same key types another letter. */
export function commandOf(press: KeyPress, onMac = isMac()): FrameCommand | undefined {
  const matches = ({ key, modifier, shift = false }: Shortcut): boolean => {
    const withMeta = onMac && modifier === 'command'
    return (
      press.keyCode === (NAMED_KEY_CODES[key] ?? key.charCodeAt(0)) &&
      press.metaKey === withMeta &&
      press.ctrlKey === !withMeta &&
      press.shiftKey === shift &&
      !press.altKey
    )
  }
  return FRAME_COMMANDS.find((command) => SHORTCUTS[command].some(matches))
}

/** Small boxes that hang on a button call themselves dialogs, too. */
const OPEN_DIALOG = '[role=alertdialog], [role=dialog]:not([data-radix-popper-content-wrapper] *)'

/** Keys for the window rest while a question is open. */
export const isDialogOpen = (): boolean => document.querySelector(OPEN_DIALOG) !== null

/** Mounted once. Whether somebody has prevented the default says nothing: the window keeps these keys from the browser. */
export function useShortcuts(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const command = commandOf(event)
      if (command === undefined || event.repeat || isDialogOpen()) return
      event.preventDefault()
      runFrameCommand(command)
    }
    // On the way down, before an editor keeps the key to itself.
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [])
}
