/** The one order of identifiers and keys: by UTF-16 code unit, without locale, case folding or normalisation. */
export function compareIdentifierOrdinal(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}

/** Sorted by such texts, "1-10" comes after "1-9", in lists that people read. */
export const naturalOrderText = (text: string): string => text.replace(/\d+/g, (digits) => digits.padStart(16, '0'))

/** Each text is made once: sorting compares it many times. */
export const inNaturalOrder = <Item>(items: readonly Item[], textOf: (item: Item) => string): readonly Item[] =>
  items
    .map((item) => ({ item, text: naturalOrderText(textOf(item)) }))
    .sort((a, b) => compareIdentifierOrdinal(a.text, b.text))
    .map(({ item }) => item)
