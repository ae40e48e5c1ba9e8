import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { Language } from '#core/messages/language.ts'

/** The catalog has names in the first lines of its texts, and explains them below. */
export const firstLine = (text: CatalogText, language: Language): string | undefined =>
  (text[language] ?? text.en).split('\n', 1)[0]

type Described = { readonly name: string; readonly description: CatalogText }

type FieldText = { readonly label: string; readonly name: string; readonly tip: string | undefined }

/** What a field or model is called, with its explanation. */
export function fieldText({ name, description }: Described, language: Language): FieldText {
  const [label = '', ...explanation] = (description[language] ?? description.en).split('\n')
  return { label: label || name, name, tip: explanation.join('\n').trim() || undefined }
}
