import type { KeyPress } from './cell-navigation.ts'

/** What keys ask of the selected cells or rows. Copying, cutting and pasting come as events of the clipboard. */
export type GridKeyCommand = 'undo' | 'redo' | 'delete' | 'selectAll' | 'addRow'

/** Goes by key codes for letters: with Japanese or Korean input on, the same key types another one. */
export function gridCommandOf(
  press: KeyPress & Pick<KeyboardEvent, 'keyCode'>,
  onMac: boolean,
): GridKeyCommand | undefined {
  const { key, keyCode, altKey, shiftKey, ctrlKey, metaKey } = press
  if (altKey) return undefined
  const isCommand = onMac ? metaKey && !ctrlKey : ctrlKey && !metaKey
  if (key === 'Delete' || key === 'Backspace') return isCommand || shiftKey ? undefined : 'delete'
  if (!isCommand) return undefined
  if (key === 'Enter') return shiftKey ? 'addRow' : undefined
  switch (String.fromCharCode(keyCode)) {
    case 'Z':
      return shiftKey ? 'redo' : 'undo'
    case 'Y':
      return shiftKey ? undefined : 'redo'
    case 'A':
      return shiftKey ? undefined : 'selectAll'
    default:
      return undefined
  }
}
