import type { i18n } from 'i18next'
import { useTranslation } from 'react-i18next'
import { FINDINGS_NAMESPACE, textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'

const remembered = new WeakMap<i18n, Map<string, Translate>>()

/** The same function for all who ask, because what was worded is remembered for it. */
const translateIn = (texts: i18n): Translate =>
  cachedComputeTwoLevel(remembered, texts, texts.language, () => textsOf(texts.getFixedT(texts.language)))

/** The texts of the language shown now. Keys are written whole, so that a search for one finds where it is used. */
export const useTranslate = (): Translate => translateIn(useTranslation().i18n)

/** The same with the words of findings, which the first page that asks for them loads; nothing until they are there. */
export function useTranslateFindings(): Translate | undefined {
  const { i18n: texts, ready } = useTranslation(['common', FINDINGS_NAMESPACE], { useSuspense: false })
  return ready ? translateIn(texts) : undefined
}

/** The language shown now, for names and values that come in several. */
export const useLanguage = (): string => useTranslation().i18n.language
