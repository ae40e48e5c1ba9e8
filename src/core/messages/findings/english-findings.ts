import { ENGLISH_TEXTS } from '#core/messages/english-texts.ts'
import findings from '#core/messages/locales/en/findings.json' with { type: 'json' }
import { createTranslations, textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'

/** The command line's translator with the words of findings, which most commands do not load. */
export const translateFindings: Translate = textsOf(createTranslations('en', { ...ENGLISH_TEXTS, findings }).t)
