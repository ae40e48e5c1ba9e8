export type SearchableOption = {
  readonly value: string
  readonly label: string
  readonly description?: string
  /** Heads the options that stand together with the same one. */
  readonly group?: string
  /** Its description says why it cannot be chosen. */
  readonly isDisabled?: boolean
}

/** As it is searched: whatever its case and width. */
export const folded = (text: string) => text.normalize('NFKC').toLowerCase()

/** Options that hold every word of the search in what is read with them, whatever its case or width. */
export function filterOptions<Option extends SearchableOption>(options: readonly Option[], search: string) {
  const words = folded(search).split(/\s+/u).filter(Boolean)
  if (words.length === 0) return options
  return options.filter(({ label, description = '', group = '' }) => {
    const text = folded(`${label} ${description} ${group}`)
    return words.every((word) => text.includes(word))
  })
}

/** Nobody reads thousands of lines; more letters bring the others. */
const MOST_SHOWN = 100

/** Those that stand first in all, with all of one group together. */
export const firstHits = <Option extends SearchableOption>(options: readonly Option[], search: string) =>
  [...Map.groupBy(filterOptions(options, search).slice(0, MOST_SHOWN), ({ group }) => group).values()].flat()
