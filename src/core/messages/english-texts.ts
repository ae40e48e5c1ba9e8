/*
 * Bundles the English locale files under the namespaces that message keys name before their colon,
 * as in validation:stepRefused.
 */
import common from './locales/en/common.json' with { type: 'json' }
import dialogs from './locales/en/dialogs.json' with { type: 'json' }
import pages from './locales/en/pages.json' with { type: 'json' }
import validation from './locales/en/validation.json' with { type: 'json' }

export const ENGLISH_TEXTS = { common, dialogs, pages, validation }
