/*
 * Bundles the Korean locale files into one object, under the same four namespaces as the Japanese
 * texts.
 */
import common from './locales/ko/common.json' with { type: 'json' }
import dialogs from './locales/ko/dialogs.json' with { type: 'json' }
import pages from './locales/ko/pages.json' with { type: 'json' }
import validation from './locales/ko/validation.json' with { type: 'json' }

export const KOREAN_TEXTS = { common, dialogs, pages, validation }
