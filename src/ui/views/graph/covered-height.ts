import { createContext, type RefObject, useLayoutEffect, useState } from 'react'

/** How much of the lower edge of a picture lies under the details, in pixels. */
export const CoveredHeight = createContext(0)

/** Nothing as long as the details stand beside the picture. */
export function useCoveredHeight(details: RefObject<HTMLElement | null>): number {
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const element = details.current
    if (element === null) return
    const measure = () => setHeight(getComputedStyle(element).position === 'absolute' ? element.offsetHeight : 0)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [details])
  return height
}
