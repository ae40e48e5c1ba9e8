import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { Language } from '#core/messages/language.ts'

type FieldText = { readonly label: string; readonly name: string; readonly tip: string | undefined }

/** The first line of the catalog's text names the field, and the rest explains it. */
export function fieldText(
  { name, description }: { readonly name: string; readonly description: CatalogText },
  language: Language,
): FieldText {
  const [label = '', ...explanation] = (description[language] ?? description.en).split('\n')
  return { label: label || name, name, tip: explanation.join('\n') || undefined }
}
