import { useContext, useEffect, useRef } from 'react'
import { FieldGuideContext } from './field-guide.ts'

/** Whoever has chosen an action goes on with the first thing that it needs. Called before the action changes. */
export function useNextField(scope: string, actionName: string): (chosen: string) => void {
  const guide = useContext(FieldGuideContext)
  const chosenAction = useRef<string>(undefined)
  useEffect(() => {
    // An action that others have changed moves nobody.
    const isChosen = chosenAction.current === actionName
    chosenAction.current = undefined
    if (isChosen) guide.showEmpty(scope)
  }, [actionName, scope, guide])
  return (chosen) => {
    chosenAction.current = chosen
  }
}
