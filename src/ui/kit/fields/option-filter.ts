export type SearchableOption = {
  readonly value: string
  readonly label: string
  readonly description?: string
  /** Words that nobody reads here, but by which people call it. */
  readonly synonyms?: string
  /** Words that nobody reads here, but who finds nothing else may mean. */
  readonly keywords?: string
  /** Heads the options that stand together with the same one. */
  readonly group?: string
  /** Its description says why it cannot be chosen. */
  readonly isDisabled?: boolean
}

/** As it is searched: whatever its case and width. */
export const folded = (text: string) => text.normalize('NFKC').toLowerCase()

/** Options that hold every word of the search in what they are called, else in their keywords. */
export function filterOptions<Option extends SearchableOption>(options: readonly Option[], search: string) {
  const words = folded(search).split(/\s+/u).filter(Boolean)
  if (words.length === 0) return options
  const holding = (textOf: (option: Option) => string) =>
    options.filter((option) => {
      const text = folded(textOf(option))
      return words.every((word) => text.includes(word))
    })
  const hits = holding(({ label, description = '', group = '', synonyms = '' }) =>
    [label, description, group, synonyms].join(' '),
  )
  return hits.length > 0 ? hits : holding(({ keywords = '' }) => keywords)
}

/** Nobody reads thousands of lines; more letters bring the others. */
const MOST_SHOWN = 100

/** Those that stand first in all, with all of one group together. What is called as was typed is meant: Enter takes it. */
export function firstHits<Option extends SearchableOption>(options: readonly Option[], search: string) {
  const typed = folded(search.trim())
  const { meant = [], other = [] } = Object.groupBy(filterOptions(options, search), ({ label }) =>
    typed !== '' && `.${folded(label)}`.endsWith(`.${typed}`) ? 'meant' : 'other',
  )
  return [...Map.groupBy([...meant, ...other].slice(0, MOST_SHOWN), ({ group }) => group).values()].flat()
}
