/** By the tag as written: every text of a project has some, and few are ever in use. */
const canonicalTags = new Map<string, string>()

/** The one form in which a locale is compared, or nothing when the tag names no locale. */
export function canonicalizeLocale(tag: string): string | undefined {
  const known = canonicalTags.get(tag)
  if (known !== undefined) return known
  try {
    const [canonical] = Intl.getCanonicalLocales(tag)
    if (canonical !== undefined) canonicalTags.set(tag, canonical)
    return canonical
  } catch {
    return undefined
  }
}
