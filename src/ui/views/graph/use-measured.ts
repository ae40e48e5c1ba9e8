import { type RefObject, useLayoutEffect, useState } from 'react'

/** Reads something off an element, and again when its size changes. `read` stays the same function. */
export function useMeasured<Value extends object | number>(
  element: RefObject<HTMLElement | null>,
  read: (element: HTMLElement) => Value,
): Value | undefined {
  const [value, setValue] = useState<Value>()
  useLayoutEffect(() => {
    const measured = element.current
    if (measured === null) return
    const measure = () => setValue(read(measured))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(measured)
    return () => observer.disconnect()
  }, [element, read])
  return value
}
