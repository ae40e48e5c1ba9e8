import { type RefObject, useEffect } from 'react'

const FOCUSABLE = 'input:enabled, select:enabled, textarea:enabled, button:enabled'

/** When what has the focus goes, as a removed element does, what then stands in its place gets it. */
export function useKeptFocus(box: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = box.current
    if (element === null) return
    let focused: { readonly element: Element; readonly index: number } | undefined
    const fields = () => Array.from(element.querySelectorAll<HTMLElement>(FOCUSABLE))
    const onFocus = ({ target }: FocusEvent) => {
      focused = target instanceof HTMLElement ? { element: target, index: fields().indexOf(target) } : undefined
    }
    const observer = new MutationObserver(() => {
      if (focused === undefined || focused.element.isConnected || document.activeElement !== document.body) return
      const { index } = focused
      focused = undefined
      const left = fields()
      left[Math.min(index, left.length - 1)]?.focus()
    })
    element.addEventListener('focusin', onFocus)
    observer.observe(element, { childList: true, subtree: true })
    return () => {
      element.removeEventListener('focusin', onFocus)
      observer.disconnect()
    }
  }, [box])
}
