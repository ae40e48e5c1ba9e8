/** The one order of identifiers and keys: by UTF-16 code unit, without locale, case folding or normalisation. */
export function compareIdentifierOrdinal(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}
