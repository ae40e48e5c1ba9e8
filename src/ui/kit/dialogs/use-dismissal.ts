import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

type Dismissal = {
  isOpen: boolean
  trigger: RefObject<HTMLElement | null>
  popup: RefObject<HTMLElement | null>
  sharesEscape: boolean
  close: () => void
  closeAndReturn: () => void
}

/** Closes a popup on a press outside, when the focus moves outside, and on Escape. */
export function useDismissal(dismissal: Dismissal): void {
  const latest = useRef(dismissal)
  useLayoutEffect(() => {
    latest.current = dismissal
  })
  const { isOpen, sharesEscape } = dismissal
  useEffect(() => {
    if (!isOpen) return
    const isInside = (target: EventTarget | null) =>
      target instanceof Node &&
      [latest.current.trigger, latest.current.popup].some(({ current }) => current?.contains(target))
    const onMouseDown = ({ target }: Event) => {
      if (!isInside(target)) latest.current.close()
    }
    const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      // Without a new element the window itself has lost the focus.
      if (isInside(target) && relatedTarget !== null && !isInside(relatedTarget)) latest.current.close()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.isComposing) return
      if (sharesEscape) {
        latest.current.close()
        return
      }
      event.preventDefault()
      event.stopImmediatePropagation()
      latest.current.closeAndReturn()
    }
    const listening = new AbortController()
    const { signal } = listening
    document.addEventListener('mousedown', onMouseDown, { capture: true, signal })
    document.addEventListener('focusout', onFocusOut, { signal })
    // At the window and on the way down, an enclosing dialog has not heard the key yet.
    if (sharesEscape) document.addEventListener('keydown', onKeyDown, { signal })
    else window.addEventListener('keydown', onKeyDown, { capture: true, signal })
    return () => listening.abort()
  }, [isOpen, sharesEscape])
}
