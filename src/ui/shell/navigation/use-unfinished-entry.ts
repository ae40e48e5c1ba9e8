import { useEffect, useId, useLayoutEffect, useRef } from 'react'
import { registerUnsavedSource } from './unsaved-changes-store.ts'

type UnfinishedEntry = {
  /** Names the entry in the question before it is lost. */
  readonly label: string
  /** Whether something was typed that could not be stored. */
  readonly isUnfinished: boolean
  readonly discard: () => void
}

/** A refused text in a field is work, too: whoever would lose it is asked first. */
export function useUnfinishedEntry({ label, isUnfinished, discard }: UnfinishedEntry): void {
  const sourceId = useId()
  const latest = useRef(discard)
  useLayoutEffect(() => {
    latest.current = discard
  })
  useEffect(
    () => (isUnfinished ? registerUnsavedSource({ sourceId, label, discard: () => latest.current() }) : undefined),
    [sourceId, label, isUnfinished],
  )
}
