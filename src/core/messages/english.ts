import { ENGLISH_TEXTS } from './english-texts.ts'
import { createTranslations, textsOf } from './translations.ts'
import type { Translate } from './translator.ts'

/** The command line's translator. It stands apart from the others, so that a command loads one language. */
export const translateEnglish: Translate = textsOf(createTranslations('en', ENGLISH_TEXTS).t)
