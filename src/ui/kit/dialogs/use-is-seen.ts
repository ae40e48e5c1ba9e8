import { useEffect, useState } from 'react'

/**
 * Whether an answer that is offered has been painted. On a slow machine keys and clicks wait in a queue, and those that
 * are older than the question do not answer it.
 */
export function useIsSeen(isOffered: boolean): boolean {
  const [isSeen, setIsSeen] = useState(false)
  useEffect(() => {
    if (!isOffered) return
    let afterPaint: ReturnType<typeof setTimeout> | undefined
    const frame = requestAnimationFrame(() => {
      afterPaint = setTimeout(() => setIsSeen(true))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(afterPaint)
      setIsSeen(false)
    }
  }, [isOffered])
  return isOffered && isSeen
}
