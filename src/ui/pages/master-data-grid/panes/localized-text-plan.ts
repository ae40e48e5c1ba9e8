import { textsOf } from '#core/editing/grid/clipboard/cell-text.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { canonicalizeLocale } from '#core/values/types/locale.ts'
import {
  LocalizedStringValue,
  type LocalizedText,
  type LocalizedTextIssue,
} from '#core/values/types/localized-string-value.ts'

type LocalizedTextPlan =
  | { readonly kind: 'blocked'; readonly issue: LocalizedTextIssue }
  | { readonly kind: 'unchanged' }
  | { readonly kind: 'ready'; readonly value: StaticValue }

/** What the texts of a cell become when that of one language is typed, or goes. The others stay. */
export function planTextOfLocale(
  stored: StaticValue | undefined,
  locale: string,
  text: string | undefined,
): LocalizedTextPlan {
  const { [locale]: _, ...others } = textsOf(stored)
  const texts = text === undefined ? others : { ...others, [locale]: text }
  return planLocalizedTextCommit(
    Object.entries(texts).map(([each, eachText]) => ({ locale: each, text: eachText })),
    stored,
  )
}

/** What the texts of a cell become. Nothing is written while one of them is blank or a language comes twice. */
export function planLocalizedTextCommit(
  entries: readonly LocalizedText[],
  stored: StaticValue | undefined,
): LocalizedTextPlan {
  const locales = entries.map(({ locale }) => canonicalizeLocale(locale) ?? locale)
  const repeated = locales.find((locale, index) => locales.indexOf(locale) !== index)
  if (repeated !== undefined) return { kind: 'blocked', issue: { kind: 'duplicateLocale', locale: repeated } }
  const texts = LocalizedStringValue.parse(Object.fromEntries(entries.map(({ locale, text }) => [locale, text])))
  if (texts.kind === 'failure') return { kind: 'blocked', issue: texts.error }
  const value = texts.value.length === 0 ? null : LocalizedStringValue.toStored(texts.value)
  return StaticValue.equals(value, stored ?? null) ? { kind: 'unchanged' } : { kind: 'ready', value }
}
