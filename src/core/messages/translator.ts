import { ENGLISH_TEXTS } from './english-texts.ts'
import { JAPANESE_TEXTS } from './japanese-texts.ts'
import { KOREAN_TEXTS } from './korean-texts.ts'
import { languageOf } from './language.ts'
import type { TextKey, TextParams } from './text-key.ts'
import { createTranslations, textsOf } from './translations.ts'

/**
 * The text of a message key such as "pages:welcome.version". `count` selects the plural form and `context` a variant
 * of the text; the other parameters stand in the text by name.
 */
export type Translate = (key: TextKey, params?: TextParams) => string

const TEXTS = { en: ENGLISH_TEXTS, ja: JAPANESE_TEXTS, ko: KOREAN_TEXTS }

/** The translator for a locale tag such as "ja" or "ja-JP". */
export function createTranslator(localeTag: string): Translate {
  const language = languageOf(localeTag)
  return textsOf(createTranslations(language, TEXTS[language]).t)
}
