import { useState } from 'react'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

/** Whether a section is open. One that has opened because of findings stays so while somebody mends the last of them. */
export function useOpenSection(key: string, hasFindings: boolean): readonly [boolean, (isOpen: boolean) => void] {
  const [isOpen, setIsOpen] = usePageState(key, false)
  const [hadFindings, setHadFindings] = useState(hasFindings)
  if (hasFindings && !hadFindings) setHadFindings(true)
  function toggle(next: boolean) {
    setIsOpen(next)
    setHadFindings(false)
  }
  return [isOpen || hadFindings, toggle]
}
