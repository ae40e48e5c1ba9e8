/*
 * Gives a function that words a key fault: one fixed sentence for a missing value, otherwise the
 * lines of its findings joined together.
 */
import { joinSentences } from '#core/messages/name-list.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { KeyFault } from './key-choices.ts'

export function useKeyFaultText(): (fault: KeyFault) => string {
  const t = useTranslate()
  const { findingLine } = useFindingWording()
  return (fault) =>
    fault.kind === 'missingKey'
      ? t('dialogs:createResource.missingKey')
      : joinSentences(t, fault.findings.map(findingLine))
}
