import type { i18n } from 'i18next'
import { useEffect, useSyncExternalStore } from 'react'
import { getI18n } from 'react-i18next'
import type { TextKey } from '#core/messages/text-key.ts'
import { FINDINGS_NAMESPACE, textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'

const remembered = new WeakMap<i18n, Map<string, Translate>>()

/** The same function for all who ask, because what was worded is remembered for it. */
const translateIn = (language: string): Translate =>
  cachedComputeTwoLevel(remembered, getI18n(), language, (texts) =>
    withRememberedTexts(textsOf(texts.getFixedT(language))),
  )

/** Each row of a table asks for the same few texts. The words of findings may still be on their way. */
function withRememberedTexts(t: Translate): Translate {
  const whole = new Map<TextKey, string>()
  return (key, params) =>
    params === undefined && !key.startsWith(FINDINGS_NAMESPACE)
      ? cachedCompute(whole, key, () => t(key))
      : t(key, params)
}

function onLanguageChange(listener: () => void): () => void {
  const texts = getI18n()
  texts.on('languageChanged', listener)
  return () => texts.off('languageChanged', listener)
}

const shownLanguage = () => getI18n().language

/** The language shown now, for names and values that come in several. Its texts are there. */
export const useLanguage = (): string => useSyncExternalStore(onLanguageChange, shownLanguage)

/**
 * The texts of the language shown now. Keys are written whole, so that a search for one finds where it is used. Every
 * cell of a table asks for them, which the hook of the library is too slow for.
 */
export const useTranslate = (): Translate => translateIn(useLanguage())

function onFindingsLoaded(listener: () => void): () => void {
  const texts = getI18n()
  texts.on('loaded', listener)
  return () => texts.off('loaded', listener)
}

const areFindingsLoaded = () => getI18n().hasLoadedNamespace(FINDINGS_NAMESPACE)

/** The same with the words of findings, which the first page that asks for them loads; nothing until they are there. */
export function useTranslateFindings(): Translate | undefined {
  const translate = useTranslate()
  const areLoaded = useSyncExternalStore(onFindingsLoaded, areFindingsLoaded)
  useEffect(() => {
    if (!areLoaded) void getI18n().loadNamespaces(FINDINGS_NAMESPACE)
  }, [areLoaded])
  return areLoaded ? translate : undefined
}
