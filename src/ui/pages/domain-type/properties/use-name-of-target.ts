import { useCallback, useContext } from 'react'
import type { RefTargetChoice } from '#core/editing/domain-type/views/ref-target-choices.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { displayTextIn } from '#ui/pages/domain-type/display-text.ts'
import { SimplePropertiesContext } from './table-context.ts'

/** What a reference leads to: in simple mode as its table is called, else as code has it. */
export function useNameOfTarget(): (target: RefTargetChoice) => string {
  const isSimple = useContext(SimplePropertiesContext) !== undefined
  const language = useLanguage()
  return useCallback(
    ({ displayName, localizedDisplay }) =>
      (isSimple && displayTextIn(localizedDisplay, 'label', language).value) || displayName,
    [isSimple, language],
  )
}
