import { useEffect } from 'react'
import { isDialogOpen } from './shortcuts.ts'

const REGION = '[data-region]'
const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex]'
/** What a region offers first, where that is not the first thing in it. */
const ENTRY = '[data-region-entry]'

const PAGE = '[data-region=page]'
/** Leads to the page that is shown, as the line of a tree does. */
const SHOWN = '[aria-current=page]'

type Focused = { readonly element: HTMLElement; readonly address: string }

/** What had the focus last in each region; one that has gone is forgotten with its element. */
const lastFocused = new WeakMap<Element, Focused>()

/**
 * F6 and Shift+F6 go through the parts of the window, the elements with `data-region`, in the order in which they stand.
 * Each gets the focus where it was, or where the shown page is named if that is another one now. A part inside another
 * one is a part of its own. Mounted once.
 */
export function useRegionKeys(): void {
  useEffect(() => {
    const onFocus = ({ target }: FocusEvent) => {
      const region = regionOf(target)
      if (region !== null && target instanceof HTMLElement) {
        lastFocused.set(region, { element: target, address: location.pathname })
      }
    }
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, keyCode, isComposing, ctrlKey, metaKey, altKey, shiftKey } = event
      // An input method turns words into other letters with the same key.
      if (key !== 'F6' || isComposing || keyCode === 229 || ctrlKey || metaKey || altKey || isDialogOpen()) return
      event.preventDefault()
      focusNextRegion(shiftKey ? -1 : 1)
    }
    document.addEventListener('focusin', onFocus)
    window.addEventListener('keydown', onKeyDown, true)
    return () => {
      document.removeEventListener('focusin', onFocus)
      window.removeEventListener('keydown', onKeyDown, true)
    }
  }, [])
}

const regionOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest(REGION) : null

export function focusNextRegion(step: 1 | -1): void {
  const present = regionOf(document.activeElement)
  const entries = Array.from(document.querySelectorAll(REGION), (region) => ({ region, entry: entryOf(region) }))
  const reachable = entries.filter(({ region, entry }) => region === present || entry !== undefined)
  // Whoever has followed a link out of a page that is gone is in the page that came.
  const index =
    present === null
      ? reachable.findLastIndex(({ region }) => region.matches(PAGE))
      : reachable.findIndex(({ region }) => region === present)
  const first = index === -1 ? (step === 1 ? 0 : -1) : index + step
  // A notice that is just going takes no focus any more.
  for (let tried = 0; tried < reachable.length; tried += 1) {
    const next = reachable.at((first + tried * step) % reachable.length)
    next?.entry?.focus()
    // A tree hands the focus on to one of its lines.
    if (next?.entry?.contains(document.activeElement)) return
  }
}

function entryOf(region: Element): HTMLElement | undefined {
  const isReachable = (element: Element): element is HTMLElement =>
    element instanceof HTMLElement && !element.matches(':disabled') && isOwn(region, element)
  const isEntry = (element: Element): element is HTMLElement => isReachable(element) && element.tabIndex >= 0
  const last = lastFocused.get(region)
  // Only the line with the focus is a Tab stop of its tree.
  const shown = last?.address === location.pathname ? undefined : region.querySelector(SHOWN)
  if (shown && isReachable(shown)) return shown
  if (last !== undefined && isEntry(last.element)) return last.element
  return [ENTRY, FOCUSABLE].flatMap((selector) => Array.from(region.querySelectorAll(selector))).find(isEntry)
}

const isOwn = (region: Element, element: Element): boolean =>
  element.isConnected && element.closest(REGION) === region && element.checkVisibility()
