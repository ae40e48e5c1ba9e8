/** How alike two names are: 0 for names that don't match, 1 for the same words. */
export const EMPTY_PROPERTY_NAME_MATCH_SCORE = 0

/**
 * The property that a parameter name most plausibly means: the one of that name, else the one that is alone in being
 * most alike, else the only property there is, unless `requiresNameMatch` is set.
 */
export function selectUnambiguousPropertyByName<Property extends { readonly name: string }>(
  properties: readonly Property[],
  name: string,
  { requiresNameMatch = false }: { readonly requiresNameMatch?: boolean } = {},
): Property | undefined {
  const [exact, ...others] = properties.filter((property) => property.name === name)
  if (exact !== undefined) return others.length === 0 ? exact : undefined
  const words = identifierWords(name)
  const scores = properties.map((property) => matchScore(words, identifierWords(property.name)))
  const best = Math.max(EMPTY_PROPERTY_NAME_MATCH_SCORE, ...scores)
  const leading = properties.filter((_, index) => scores[index] === best)
  const isMatch = best > EMPTY_PROPERTY_NAME_MATCH_SCORE
  return leading.length === 1 && (isMatch || !requiresNameMatch) ? leading[0] : undefined
}

/** "shopItemID2" has the words shop, item, id and 2. */
const identifierWords = (name: string): ReadonlySet<string> =>
  new Set((name.match(/[A-Z]+(?![a-z])|[A-Z]?[a-z]+|[0-9]+/g) ?? []).map((word) => word.toLowerCase()))

/** Names match when one has all words of the other; the fewer words it adds, the more they are alike. */
function matchScore(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  const [fewer, more] = a.size < b.size ? [a, b] : [b, a]
  return fewer.size > 0 && [...fewer].every((word) => more.has(word))
    ? fewer.size / more.size
    : EMPTY_PROPERTY_NAME_MATCH_SCORE
}
