import { type RefCallback, useCallback, useLayoutEffect, useRef, useState } from 'react'

/** Gets the focus in place of what had it before the open dialog. */
let successor: HTMLElement | null = null

/** Marks what gets the focus when its place has gone, so that keys go on from there. */
export const FOCUS_FALLBACK = 'data-focus-fallback'

export const focusFallback = (): HTMLElement | null => document.querySelector<HTMLElement>(`[${FOCUS_FALLBACK}]`)

/** At once, or when the dialog closes that keeps the focus to itself until then. */
export function moveFocus(element: HTMLElement, options?: FocusOptions): void {
  element.focus(options)
  successor = document.activeElement === element ? null : element
}

/** Unless the user has gone on to another place. */
export function takeFreeFocus(element: HTMLElement | null): void {
  if (document.activeElement === document.body) element?.focus({ preventScroll: true })
}

/**
 * Runs as soon as the element is gone that has this as its `ref`. The library would give the focus back in a later task:
 * on a busy machine the next keys come before that, and go nowhere.
 */
export function useOnceGone(then: () => void): RefCallback<HTMLElement> {
  const latest = useRef(then)
  useLayoutEffect(() => {
    latest.current = then
  })
  return useCallback((element) => () => queueMicrotask(() => element?.isConnected || latest.current()), [])
}

/**
 * Gives the focus back to what had it, or to the given opener. A dialog without a button of its own would leave it
 * nowhere.
 */
export function useFocusReturn(givenOpener?: Element | null) {
  // A field that takes the focus as the dialog opens leaves `onOpenAutoFocus` uncalled.
  const [focusedBefore] = useState(() => givenOpener ?? document.activeElement)
  const opener = useRef(focusedBefore)
  /** Knows which line is next when that of the opener was deleted. */
  const tree = useRef(focusedBefore?.closest('[role=tree]') ?? null)
  const returnTarget = () => (opener.current?.isConnected ? opener.current : (tree.current ?? focusFallback()))
  function giveBack() {
    // Whoever closed the dialog may have led the focus on already.
    const next = successor ?? (document.activeElement === document.body ? returnTarget() : null)
    successor = null
    if (next instanceof HTMLElement) next.focus()
  }
  return {
    ref: useOnceGone(giveBack),
    onOpenAutoFocus() {
      // What the dialog had focused first may be gone again, and says nothing of its opener.
      if (document.activeElement === document.body) return
      opener.current = document.activeElement
      tree.current = document.activeElement?.closest('[role=tree]') ?? null
    },
    /** What has the focus since may have gone with the next drawing. */
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      giveBack()
    },
  }
}
