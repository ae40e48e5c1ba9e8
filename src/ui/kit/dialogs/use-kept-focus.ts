import { useLayoutEffect, useRef } from 'react'

/** A control that is disabled while an action runs loses the focus; this gives it back when the action has ended. */
export function useKeptFocus(running: boolean): void {
  const focused = useRef<Element | null>(null)
  useLayoutEffect(() => {
    if (running) focused.current = document.activeElement
    else if (document.activeElement === document.body && focused.current instanceof HTMLElement) focused.current.focus()
  }, [running])
}
