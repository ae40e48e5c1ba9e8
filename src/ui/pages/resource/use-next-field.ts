import { useContext, useEffect, useRef } from 'react'
import { FieldGuideContext } from './field-guide.ts'

/** Whoever has chosen an action goes on with the first thing that it needs. Called before the action changes. */
export function useNextField(scope: string, actionName: string): () => void {
  const guide = useContext(FieldGuideContext)
  const isChosen = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields come with the action
  useEffect(() => {
    if (!isChosen.current) return
    isChosen.current = false
    guide.showEmpty(scope)
  }, [actionName, scope, guide])
  return () => {
    isChosen.current = true
  }
}
