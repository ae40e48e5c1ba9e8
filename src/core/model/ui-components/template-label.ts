/** A text with placeholders such as "{hp}", or one for each locale. */
export type UiLabelTemplate = string | { readonly [locale: string]: string }

export type UiTemplateLabelKeyMismatch = {
  readonly reason: 'missingSource' | 'unusedSource' | 'duplicateSource'
  readonly key: string
}

const PLACEHOLDER = /\{([^{}]+)\}/g

/** In the order in which they first appear. */
export const templateLabelPlaceholders = (text: string): ReadonlySet<string> =>
  new Set(Array.from(text.matchAll(PLACEHOLDER), ([, name = '']) => name))

/** The text with others in the place of its placeholders, and of all that stands between them. */
export const mapTemplateLabel = (
  text: string,
  { placeholder, plain }: { readonly [Part in 'placeholder' | 'plain']: (part: string) => string },
): string =>
  text
    .split(PLACEHOLDER)
    .map((part, index) => (index % 2 === 0 ? plain(part) : placeholder(part)))
    .join('')

/** Where the placeholders of a template and the keys of its sources disagree. */
export function uiTemplateLabelKeyMismatches(
  template: UiLabelTemplate,
  keys: readonly string[],
): readonly UiTemplateLabelKeyMismatch[] {
  const texts = typeof template === 'string' ? [template] : Object.values(template)
  const placeholders = new Set(texts.flatMap((text) => [...templateLabelPlaceholders(text)]))
  const distinct = new Set(keys)
  const repeated = new Set(keys.filter((key, index) => keys.indexOf(key) !== index))
  return [
    ...[...placeholders].filter((key) => !distinct.has(key)).map(because('missingSource')),
    ...[...distinct].filter((key) => !placeholders.has(key)).map(because('unusedSource')),
    ...[...repeated].map(because('duplicateSource')),
  ]
}

const because =
  (reason: UiTemplateLabelKeyMismatch['reason']) =>
  (key: string): UiTemplateLabelKeyMismatch => ({ reason, key })
