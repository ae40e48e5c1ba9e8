import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { Language } from '#core/messages/language.ts'

/** The catalog has names in the first lines of its texts, and explains them below. */
export const firstLine = (text: CatalogText, language: Language): string | undefined =>
  (text[language] ?? text.en).split('\n', 1)[0]
