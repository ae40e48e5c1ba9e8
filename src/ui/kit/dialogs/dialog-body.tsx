import { type ReactNode, useCallback, useState } from 'react'
import { DIALOG_BODY_CLASSES } from './dialog-frame.ts'

const TAKES_FOCUS = 'a[href], button, input, textarea, select, [tabindex]'

/** Where it scrolls and nothing in it takes the focus, it does so itself: no key could scroll it otherwise. */
export function DialogBody({ children }: { children: ReactNode }) {
  const [isStop, setIsStop] = useState(false)
  const watch = useCallback((body: HTMLElement | null) => {
    if (body === null) return
    const observer = new ResizeObserver(() =>
      setIsStop(body.scrollHeight > body.clientHeight && body.querySelector(TAKES_FOCUS) === null),
    )
    observer.observe(body)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={watch} tabIndex={isStop ? 0 : undefined} className={`${DIALOG_BODY_CLASSES} -outline-offset-2`}>
      {children}
    </div>
  )
}
