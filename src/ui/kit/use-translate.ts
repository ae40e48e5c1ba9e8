import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { FINDINGS_NAMESPACE, textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'

/** The texts of the language shown now. Keys are written whole, so that a search for one finds where it is used. */
export function useTranslate(): Translate {
  const { t } = useTranslation()
  return useMemo(() => textsOf(t), [t])
}

/** The same with the words of findings, which the first page that asks for them loads; nothing until they are there. */
export function useTranslateFindings(): Translate | undefined {
  const { t, ready } = useTranslation(['common', FINDINGS_NAMESPACE], { useSuspense: false })
  return useMemo(() => (ready ? textsOf(t) : undefined), [t, ready])
}

/** The language shown now, for names and values that come in several. */
export const useLanguage = (): string => useTranslation().i18n.language
