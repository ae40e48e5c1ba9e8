/*
 * Bundles the Japanese locale files into one object, keyed by the namespace that begins a text
 * key.
 */
import common from './locales/ja/common.json' with { type: 'json' }
import dialogs from './locales/ja/dialogs.json' with { type: 'json' }
import pages from './locales/ja/pages.json' with { type: 'json' }
import validation from './locales/ja/validation.json' with { type: 'json' }

export const JAPANESE_TEXTS = { common, dialogs, pages, validation }
