export type OccurrenceCandidates = {
  /** For each edited entry the previous entries that it may stand for, in the order in which they are tried. */
  readonly candidates: readonly (readonly number[])[]
  /** Entries that need no previous one. */
  readonly satisfied?: readonly boolean[]
  /** For each edited entry the previous one that it should keep. */
  readonly preferred?: readonly (number | undefined)[]
}

/**
 * Gives each edited entry the previous entry that it stands for, or none; no previous entry is given twice. As many
 * entries as possible are matched, so that a defect counts as new only when no pairing explains it.
 */
export function matchOccurrences({
  candidates,
  satisfied = [],
  preferred = [],
}: OccurrenceCandidates): readonly (number | undefined)[] {
  const entries = candidates.map((list, index): EditedEntry => {
    const first = preferred[index]
    if (first === undefined || !list.includes(first)) return { candidates: list, keepsPreferred: false }
    return { candidates: [first, ...list.filter((other) => other !== first)], keepsPreferred: true }
  })
  const open = entries.filter((_, index) => satisfied[index] !== true)
  const holders = new Map<number, EditedEntry>()
  for (const keepsPreferred of [true, false]) {
    for (const entry of open) if (entry.keepsPreferred === keepsPreferred) place(entry, holders, new Set())
  }
  const previousOf = new Map(Array.from(holders, ([previous, entry]) => [entry, previous]))
  return entries.map((entry) => previousOf.get(entry))
}

type EditedEntry = { readonly candidates: readonly number[]; readonly keepsPreferred: boolean }

/** A holder gives its previous entry up when it finds another one. `visited` holds those that this search has tried. */
function place(entry: EditedEntry, holders: Map<number, EditedEntry>, visited: Set<number>): boolean {
  return entry.candidates.some((previous) => {
    if (visited.has(previous)) return false
    visited.add(previous)
    const holder = holders.get(previous)
    if (holder !== undefined && !place(holder, holders, visited)) return false
    holders.set(previous, entry)
    return true
  })
}

export type AddedText = {
  readonly text: string
  readonly index: number
  /** It stands in the edited list before. */
  readonly isRepeated: boolean
}

/** The texts of an edited list that the previous one does not explain. Each previous text explains one equal text. */
export function addedTexts(previous: Iterable<string>, next: readonly string[]): readonly AddedText[] {
  const unused = new Map<string, number>()
  for (const text of previous) unused.set(text, (unused.get(text) ?? 0) + 1)
  const seen = new Set<string>()
  return next.flatMap((text, index) => {
    const isRepeated = seen.has(text)
    seen.add(text)
    const left = unused.get(text) ?? 0
    if (left === 0) return [{ text, index, isRepeated }]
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
