/** Languages of the window and of the host's dialogs. */
export const LANGUAGES = ['en', 'ja', 'ko'] as const
export type Language = (typeof LANGUAGES)[number]

/** Each language by its own name, so that readers find theirs whatever is shown now. */
export const LANGUAGE_NAMES: Readonly<Record<Language, string>> = { en: 'English', ja: '日本語', ko: '한국어' }

/** The language for a locale tag such as "ja-JP"; English where there is none. */
export function languageOf(localeTag: string): Language {
  const [primary = ''] = localeTag.toLowerCase().split(/[-_]/)
  return LANGUAGES.find((language) => language === primary) ?? 'en'
}
