import { useEffect, useState } from 'react'

/** Nobody has read a new question before. The second half of a double press comes earlier. */
const READING_MS = 400

/** On a slow machine keys and clicks wait in a queue, so that the time counts from the first painted frame. */
function onceRead(callback: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(callback, READING_MS)
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}

/** Whether an answer that is offered was there to be read. Keys and clicks from before do not answer it. */
export function useIsRead(isOffered: boolean): boolean {
  const [isRead, setIsRead] = useState(false)
  useEffect(() => {
    if (!isOffered) return
    const cancel = onceRead(() => setIsRead(true))
    return () => {
      cancel()
      setIsRead(false)
    }
  }, [isOffered])
  return isOffered && isRead
}

/**
 * For the `ref` of what Enter takes in a dialog that changes its content. Until the new one was there to be read, the
 * dialog itself has the focus, and a key that was meant for the last one answers nothing.
 */
export function focusOnceRead(element: HTMLElement | null): (() => void) | undefined {
  if (element === null) return
  const dialog = element.closest('[role=dialog]')
  return onceRead(() => {
    const { activeElement } = document
    // Who has gone on by Tab stays there.
    if (activeElement === dialog || activeElement === document.body) element.focus()
  })
}
