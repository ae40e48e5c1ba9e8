import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'

/** The texts of the language shown now by their whole keys, as tables and the formatters of core/messages use them. */
export function useTranslate(): Translate {
  const { t } = useTranslation()
  return useMemo(() => textsOf(t), [t])
}
