import i18next, { type BackendModule, type InitOptions, type i18n, type Module, type TFunction } from 'i18next'
import { type Language, languageOf } from './language.ts'
import { formatMissingTranslationKey } from './missing-text.ts'
import type { TextParams } from './text-key.ts'

/** The texts of one language by namespace, as the message files hold them. */
type LanguageTexts = Readonly<Record<'common' | 'dialogs' | 'pages' | 'validation', object>> & {
  readonly [FINDINGS_NAMESPACE]?: object
}

/**
 * The words of findings. Only pages that show some load them, by `loadNamespaces`; a change of language then brings
 * them along.
 */
export const FINDINGS_NAMESPACE = 'findings'

/** Invisible characters with which a name would turn round the words behind it. */
const DIRECTION_CONTROLS = /[\u202a-\u202e\u2066-\u2069]/g

/** How keys and parameters are read wherever texts are translated. */
const OPTIONS: InitOptions = {
  ns: ['common', 'dialogs', 'pages', 'validation'],
  defaultNS: 'common',
  // The checks keep the languages complete; a text of another language would only hide a missing one.
  fallbackLng: false,
  // Texts are shown as text, never as markup, so that nothing else needs escaping.
  interpolation: { escapeValue: true, escape: (value: string) => value.replace(DIRECTION_CONTROLS, '') },
  parseMissingKeyHandler: formatMissingTranslationKey,
}

/** Translations over texts that are there already. */
export function createTranslations(language: Language, texts: LanguageTexts): i18n {
  const translations = i18next.createInstance()
  translations.init({ ...OPTIONS, lng: language, resources: { [language]: texts }, initAsync: false })
  return translations
}

/**
 * Translations of a window. Only the language shown is loaded, another one when the window changes to it; rejects when
 * the first one cannot be loaded.
 */
export async function loadTranslations(language: Language, ...plugins: readonly Module[]): Promise<i18n> {
  const resources = { [language]: await loadTexts(language) }
  const translations = i18next.createInstance()
  for (const plugin of [textLoader, ...plugins]) translations.use(plugin)
  await translations.init({ ...OPTIONS, lng: language, resources, partialBundledLanguages: true })
  return translations
}

/** Reads texts by their whole keys, also by keys that came as data and may have none. */
export function textsOf(t: TFunction): (key: string, params?: TextParams) => string {
  return (key, params) => t(key, { defaultValue: '', ...params })
}

const textLoader: BackendModule = {
  type: 'backend',
  callbackApi: false,
  init() {},
  async read(language, namespace) {
    const shown = languageOf(language)
    if (namespace === FINDINGS_NAMESPACE) return loadFindingTexts(shown)
    return Object.entries(await loadTexts(shown)).find(([name]) => name === namespace)?.[1]
  },
}

async function loadTexts(language: Language): Promise<LanguageTexts> {
  switch (language) {
    case 'en':
      return (await import('./english-texts.ts')).ENGLISH_TEXTS
    case 'ja':
      return (await import('./japanese-texts.ts')).JAPANESE_TEXTS
    case 'ko':
      return (await import('./korean-texts.ts')).KOREAN_TEXTS
  }
}

async function loadFindingTexts(language: Language): Promise<object> {
  switch (language) {
    case 'en':
      return (await import('./locales/en/findings.json', { with: { type: 'json' } })).default
    case 'ja':
      return (await import('./locales/ja/findings.json', { with: { type: 'json' } })).default
    case 'ko':
      return (await import('./locales/ko/findings.json', { with: { type: 'json' } })).default
  }
}
