import { useEffect } from 'react'
import { isMac } from '#ui/kit/is-mac.ts'

const TEXT_FIELD = ':read-write, [readonly]'

/**
 * Keeps the browser from treating the window as a web page: its menu ("Save as…", "Translate") only comes where there is
 * text to edit or to copy, and the key for "Select all" marks nothing outside of a text field. Mounted once.
 */
export function useBrowserDefaults(): void {
  useEffect(() => {
    const onContextMenu = (event: MouseEvent) => {
      if (!isTextField(event.target) && !isSelectedText(event.target)) event.preventDefault()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      if (isSelectAll(event) && !isTextField(event.target)) event.preventDefault()
    }
    window.addEventListener('contextmenu', onContextMenu)
    window.addEventListener('keydown', onKeyDown)
    return () => {
      window.removeEventListener('contextmenu', onContextMenu)
      window.removeEventListener('keydown', onKeyDown)
    }
  }, [])
}

/** Whether somebody types there, or could copy what stands there. */
export const isTextField = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TEXT_FIELD) !== null

function isSelectedText(target: EventTarget | null): boolean {
  const selection = getSelection()
  return selection?.isCollapsed === false && target instanceof Node && selection.containsNode(target, true)
}

/** By the code of the key, which is the same with Japanese or Korean input on. */
const isSelectAll = ({ keyCode, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  keyCode === 'A'.charCodeAt(0) && (isMac() ? metaKey : ctrlKey)
