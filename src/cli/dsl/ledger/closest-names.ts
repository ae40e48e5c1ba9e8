import { outerTokenOf, parseLedgerToken } from './ledger-tokens.ts'

type Pair = { readonly from: string; readonly to: string; readonly common: number }

/**
 * What types and lists may be called now, judged by the names of all that stands in them: so several are known that were
 * renamed at once, or have changed places. Only a guess, for advice.
 */
export function closestNames(before: Iterable<string>, now: Iterable<string>): ReadonlyMap<string, string> {
  const [former, present] = [contentsOf(before), contentsOf(now)]
  const pairs = Array.from(former).flatMap(([from, names]) =>
    Array.from(present).flatMap(([to, others]): readonly Pair[] => {
      const common = placeOf(from) === placeOf(to) ? [...names].filter((name) => others.has(name)).length : 0
      // In doubt everything has kept its name.
      return common === 0 ? [] : [{ from, to, common: from === to ? common + 0.5 : common }]
    }),
  )
  const closest = new Map<string, string>()
  const taken = new Set<string>()
  const byLikeness = Map.groupBy(pairs, ({ common }) => common)
  for (const likeness of Array.from(byLikeness.keys()).toSorted((a, b) => b - a)) {
    const free = (byLikeness.get(likeness) ?? []).filter(({ from, to }) => !closest.has(from) && !taken.has(to))
    for (const { from, to } of free) {
      if (free.some((other) => (other.from === from) !== (other.to === to))) continue
      closest.set(from, to)
      taken.add(to)
    }
  }
  const isRenamed = ([from, to]: readonly [string, string]): boolean =>
    from !== to && (taken.has(from) || !present.has(from)) && (closest.has(to) || !former.has(to))
  return new Map(Array.from(closest).filter(isRenamed))
}

/** The names in each type and list. */
function contentsOf(tokens: Iterable<string>): ReadonlyMap<string, ReadonlySet<string>> {
  const contents = new Map<string, Set<string>>()
  for (const token of tokens) {
    const parsed = parseLedgerToken(token)
    const outer = parsed && outerTokenOf(parsed)
    if (outer === undefined) continue
    const names = contents.get(outer) ?? new Set()
    contents.set(outer, names.add(`${parsed?.kind} ${parsed?.name}`))
  }
  return contents
}

/** Lists are compared with those of the same type. */
const placeOf = (token: string): string => {
  const { kind, scope } = parseLedgerToken(token) ?? {}
  return `${kind} ${scope}`
}
