import { formatModel } from '#core/catalog/catalog-queries.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { OfferedModel } from '#core/editing/resources/create/offered-models.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import type { Language } from '#core/messages/language.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { folded } from '#ui/kit/fields/option-filter.ts'

/** A model as lists offer it. */
export type ModelEntry = OfferedModel & {
  readonly name: string
  /** What the catalog says below the name. */
  readonly explanation: string
}

export function modelEntryOf(offered: OfferedModel, language: Language): ModelEntry {
  const { label, tip = '' } = fieldText(offered.model, language)
  // Japanese has no space between sentences.
  return { ...offered, name: label, explanation: tip.replaceAll('\n', language === 'ja' ? '' : ' ') }
}

export const keyOfEntry = ({ model }: Pick<ModelEntry, 'model'>): string => formatModel(model.serviceName, model.name)

const textsOfServices = new WeakMap<ServiceCatalog, Map<Language, readonly string[]>>()

/** All that the catalog says of a service, text by text. */
const textsOf = (service: ServiceCatalog, language: Language): readonly string[] =>
  cachedComputeTwoLevel(textsOfServices, service, language, () => {
    const described: readonly { readonly description: CatalogText }[] = [
      ...service.models.toArray().flatMap((model) => [model, ...model.properties.values()]),
      ...service.transactions.flatMap((action) => [action, ...action.parameters.values()]),
    ]
    return described.map(({ description }) => folded(description[language] ?? description.en))
  })

/**
 * The entries that hold every word of the search. Of several services that one stands first that has the words in most
 * of its texts: "item" means the inventory, though others mention items too.
 */
export function searchModels(
  entries: readonly ModelEntry[],
  search: string,
  language: Language,
): readonly ModelEntry[] {
  const words = folded(search).split(/\s+/u).filter(Boolean)
  if (words.length === 0) return entries
  const hasWords = (text: string) => words.every((word) => text.includes(word))
  const shown = entries.filter((entry) => {
    const { name, explanation, service } = modelEntryOf(entry, language)
    return hasWords(folded(`${name} ${explanation} ${service.displayName} ${service.serviceName}`))
  })
  // Who looks for "expiry" means something inside a namespace.
  const hits =
    shown.length > 0
      ? shown
      : entries.filter(
          ({ service, model }) => service.isRootModel(model.name) && textsOf(service, language).some(hasWords),
        )
  // English words are typed in every language, and find what they find in English.
  if (hits.length === 0 && language !== 'en') return searchModels(entries, search, 'en')
  const counts = new Map(
    hits.map(({ service }) => [service, textsOf(service, language).filter(hasWords).length] as const),
  )
  return hits.toSorted((a, b) => (counts.get(b.service) ?? 0) - (counts.get(a.service) ?? 0))
}
