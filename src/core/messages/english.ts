import { ENGLISH_TEXTS } from './english-texts.ts'
import { createTranslations } from './translations.ts'
import type { Translate } from './translator.ts'

const translations = createTranslations('en', ENGLISH_TEXTS)

/** The command line's translator. It stands apart from the others, so that a command loads one language. */
export const translateEnglish: Translate = (key, params) => translations.t(key, params)
