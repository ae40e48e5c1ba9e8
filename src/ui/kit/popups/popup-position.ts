import type { CSSProperties } from 'react'

export type PopupPosition = {
  readonly left: number
  /** Distances from the window's edges; only one of them is set. */
  readonly top: number | null
  readonly bottom: number | null
  readonly minWidth: number
  readonly maxWidth: number
  readonly maxHeight: number
}

const POPUP_MAX_HEIGHT = 320
/** Holds the search field and some options: with this much room the popup stays under its trigger. */
const ENOUGH_HEIGHT = 200
const GAP = 4
const WINDOW_MARGIN = 8

type Rectangle = { readonly left: number; readonly top: number; readonly bottom: number; readonly width: number }
type WindowSize = { readonly width: number; readonly height: number }

/** Under the trigger, or above it where there is more room and too little below. */
export function popupPosition(trigger: Rectangle, { width, height }: WindowSize): PopupPosition {
  const below = height - trigger.bottom - GAP - WINDOW_MARGIN
  const above = trigger.top - GAP - WINDOW_MARGIN
  const opensUp = below < ENOUGH_HEIGHT && above > below
  const minWidth = Math.min(trigger.width, width - 2 * WINDOW_MARGIN)
  const left = Math.max(WINDOW_MARGIN, Math.min(trigger.left, width - WINDOW_MARGIN - minWidth))
  return {
    left,
    top: opensUp ? null : trigger.bottom + GAP,
    bottom: opensUp ? height - trigger.top + GAP : null,
    minWidth,
    maxWidth: width - WINDOW_MARGIN - left,
    maxHeight: Math.max(0, Math.min(POPUP_MAX_HEIGHT, opensUp ? above : below)),
  }
}

export function isSamePosition(a: PopupPosition, b: PopupPosition): boolean {
  return (
    a.left === b.left &&
    a.top === b.top &&
    a.bottom === b.bottom &&
    a.minWidth === b.minWidth &&
    a.maxWidth === b.maxWidth &&
    a.maxHeight === b.maxHeight
  )
}

/** Hidden until the position is measured. */
export function popupStyle(position: PopupPosition | null): CSSProperties {
  if (position === null) return { visibility: 'hidden' }
  const { top, bottom, ...others } = position
  return { ...others, top: top ?? undefined, bottom: bottom ?? undefined }
}
