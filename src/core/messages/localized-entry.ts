import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { canonicalizeLocale } from '#core/values/types/locale.ts'
import type { LocalizedDisplayDto, LocalizedDisplayFields } from '#core/values/types/localized-display.ts'

/** Languages in which people of any other language are most likely to find a text. */
const COMMON_LANGUAGES = ['ja', 'en']

/** The texts for a display language. Each may come from another language, rather than be missing. */
export function computeLocalizedDisplayEntry(
  fields: LocalizedDisplayDto,
  displayLanguage: string,
): LocalizedDisplayFields | undefined {
  const byLocale = new Map<string, LocalizedDisplayFields>()
  for (const [tag, texts] of Object.entries(fields)) {
    const locale = canonicalizeLocale(tag)
    if (locale !== undefined && !byLocale.has(locale)) byLocale.set(locale, texts)
  }
  const others = [...byLocale.keys()].sort(compareIdentifierOrdinal)
  const order = new Set([...lookupChain(displayLanguage), ...COMMON_LANGUAGES, ...others])
  const candidates = Array.from(order, (locale) => byLocale.get(locale))
  const textOf = <Name extends keyof LocalizedDisplayFields>(name: Name) => {
    const text = candidates.find((texts) => texts?.[name] !== undefined)?.[name]
    return text === undefined ? {} : { [name]: text }
  }
  const entry: LocalizedDisplayFields = { ...textOf('label'), ...textOf('description'), ...textOf('unit') }
  return Object.keys(entry).length === 0 ? undefined : entry
}

/** Only what is written in the language, whatever the region. */
export const textsInLanguage = (fields: LocalizedDisplayDto, language: string): LocalizedDisplayDto =>
  Object.fromEntries(Object.entries(fields).filter(([tag]) => canonicalizeLocale(tag)?.split('-')[0] === language))

/** What people read beside a name, written in their language; nothing when it says the same once more. */
export function labelBeside(name: string, fields: LocalizedDisplayDto, language: string): string | undefined {
  const label = computeLocalizedDisplayEntry(textsInLanguage(fields, language), language)?.label
  return label === undefined || lettersOf(label) === lettersOf(name) ? undefined : label
}

/** "Guild kind" says no more than "GuildKind". */
export const lettersOf = (name: string): string => name.replaceAll(/\s/g, '').toLowerCase()

/** The language with its script and region, then with less and less of them. */
function lookupChain(language: string): readonly string[] {
  const subtags = (canonicalizeLocale(language) ?? '').split('-')
  return subtags.map((_, index) => subtags.slice(0, subtags.length - index).join('-'))
}
