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

/** Options that hold every word of the search in their label or description, whatever its case or width. */
export function filterOptions<Option extends SearchableOption>(options: readonly Option[], search: string) {
  const words = folded(search).split(/\s+/u).filter(Boolean)
  if (words.length === 0) return options
  return options.filter(({ label, description = '' }) => {
    const text = folded(`${label} ${description}`)
    return words.every((word) => text.includes(word))
  })
}

/** Nobody reads thousands of lines; more letters bring the others. */
const MOST_SHOWN = 100

export const firstHits = <Option extends SearchableOption>(options: readonly Option[], search: string) =>
  filterOptions(options, search).slice(0, MOST_SHOWN)
