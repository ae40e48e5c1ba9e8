/*
 * Measures the trigger when the component mounts, then again on resize and scroll, at most once
 * per frame. `popupPosition` does the arithmetic; the state changes only when its result does.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { isSamePosition, type PopupPosition, popupPosition } from './popup-position.ts'

/** Position of a popup that hangs on the trigger while page and window move; null until it is measured. */
export function useTrackedPosition(
  trigger: RefObject<HTMLElement | null>,
  popup: RefObject<HTMLElement | null>,
): PopupPosition | null {
  const [position, setPosition] = useState<PopupPosition | null>(null)
  useLayoutEffect(() => {
    let frame = 0
    const measure = () => {
      // Cleared first, also when there is no trigger, or `schedule` would never ask for a frame
      // again.
      frame = 0
      if (trigger.current === null) return
      const size = { width: window.innerWidth, height: window.innerHeight }
      const next = popupPosition(trigger.current.getBoundingClientRect(), size)
      // Handing back the same object lets React skip the render.
      setPosition((current) => (current !== null && isSamePosition(current, next) ? current : next))
    }
    const schedule = () => {
      if (frame === 0) frame = requestAnimationFrame(measure)
    }
    const onScroll = ({ target }: Event) => {
      // Scrolling inside the popup doesn't move the trigger.
      if (!(target instanceof Node && popup.current?.contains(target))) schedule()
    }
    measure()
    window.addEventListener('resize', schedule)
    // Scroll events of inner elements don't bubble; capturing catches them too.
    window.addEventListener('scroll', onScroll, true)
    return () => {
      cancelAnimationFrame(frame)
      window.removeEventListener('resize', schedule)
      window.removeEventListener('scroll', onScroll, true)
    }
  }, [trigger, popup])
  return position
}
