import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import { canonicalizeLocale } from '#core/values/types/locale.ts'
import type { LocalizedDisplayDto, LocalizedDisplayFields } from '#core/values/types/localized-display.ts'

export type DisplayField = keyof LocalizedDisplayFields

/** How many characters have room where the texts are shown. */
export const DISPLAY_TEXT_LENGTHS: Readonly<Record<DisplayField, number>> = { label: 64, description: 500, unit: 16 }

type DisplayText = {
  /** As the texts write it: "ja-JP" stays so. */
  readonly locale: string
  /** Written in the language. */
  readonly value: string
  /** What people read as long as it is empty, from another language. */
  readonly fallback: string
}

export function displayTextIn(display: LocalizedDisplayDto, field: DisplayField, language: string): DisplayText {
  const locale = localeOf(display, language)
  const value = display[locale]?.[field] ?? ''
  const fallback = value === '' ? (computeLocalizedDisplayEntry(display, language)?.[field] ?? '') : ''
  return { locale, value, fallback }
}

/** The title of a column in simple mode. */
export function titleIn({ name, localizedDisplay }: Titled, language: string): string {
  const { value, fallback } = displayTextIn(localizedDisplay, 'label', language)
  return value || fallback || name
}

type Titled = { readonly name: string; readonly localizedDisplay: LocalizedDisplayDto }

function localeOf(display: LocalizedDisplayDto, language: string): string {
  const locales = Object.keys(display)
  const ofLanguage = locales.filter((locale) => canonicalizeLocale(locale)?.split('-')[0] === language)
  return ofLanguage.find((locale) => canonicalizeLocale(locale) === language) ?? ofLanguage[0] ?? language
}
