import { useEffect, useState } from 'react'

const NOTICEABLE_MS = 200

/** True once work has lasted so long that a person waits for it: a spinner that came sooner would only flicker. */
export function useStillBusy(busy: boolean): boolean {
  const [noticed, setNoticed] = useState(false)
  useEffect(() => {
    if (!busy) return
    const timer = setTimeout(() => setNoticed(true), NOTICEABLE_MS)
    return () => {
      clearTimeout(timer)
      setNoticed(false)
    }
  }, [busy])
  return busy && noticed
}
