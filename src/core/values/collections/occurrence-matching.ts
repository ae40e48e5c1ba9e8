/**
 * Gives each edited entry the previous entry that it stands for, or none; no previous entry is given twice. As many
 * entries as possible are matched, so that a defect counts as new only when no pairing explains it. `candidates` are for
 * each edited entry the previous ones that it may stand for, in the order in which they are tried.
 */
export function matchOccurrences(candidates: readonly (readonly number[])[]): readonly (number | undefined)[] {
  const holders = new Map<number, readonly number[]>()
  for (const entry of candidates) place(entry, holders, new Set())
  const previousOf = new Map(Array.from(holders, ([previous, entry]) => [entry, previous]))
  return candidates.map((entry) => previousOf.get(entry))
}

/** A holder gives its previous entry up when it finds another one. `visited` holds those that this search has tried. */
function place(entry: readonly number[], holders: Map<number, readonly number[]>, visited: Set<number>): boolean {
  return entry.some((previous) => {
    if (visited.has(previous)) return false
    visited.add(previous)
    const holder = holders.get(previous)
    if (holder !== undefined && !place(holder, holders, visited)) return false
    holders.set(previous, entry)
    return true
  })
}

type AddedText = { readonly text: string; readonly index: number }

/** The texts of an edited list that the previous one does not explain. Each previous text explains one equal text. */
export function addedTexts(previous: Iterable<string>, next: readonly string[]): readonly AddedText[] {
  const unused = new Map<string, number>()
  for (const text of previous) unused.set(text, (unused.get(text) ?? 0) + 1)
  return next.flatMap((text, index) => {
    const left = unused.get(text) ?? 0
    if (left === 0) return [{ text, index }]
    unused.set(text, left - 1)
    return []
  })
}

/** The items whose name stands in the list before. */
export function repeatedItems<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
): readonly { readonly item: Item; readonly index: number }[] {
  const seen = new Set<string>()
  return items.flatMap((item, index) => {
    const isRepeated = seen.has(nameOf(item))
    seen.add(nameOf(item))
    return isRepeated ? [{ item, index }] : []
  })
}
