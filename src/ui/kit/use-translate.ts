import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'

/** The texts of the language shown now. Keys are written whole, so that a search for one finds where it is used. */
export function useTranslate(): Translate {
  const { t } = useTranslation()
  return useMemo(() => textsOf(t), [t])
}

/** The language shown now, for names and values that come in several. */
export const useLanguage = (): string => useTranslation().i18n.language
