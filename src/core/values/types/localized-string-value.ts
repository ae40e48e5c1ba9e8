import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { isPlainObject, type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { canonicalizeLocale } from './locale.ts'

/** A text for each locale: canonical tags in ordinal order, no blank text. */
export type LocalizedStringValue = readonly LocalizedText[]

type LocalizedText = { readonly locale: string; readonly text: string }

/** `locale` is the tag as written, but for a duplicate the canonical tag that both have. */
export type LocalizedTextIssue =
  | { readonly kind: 'notLocalizedText'; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'invalidLocale'; readonly locale: string }
  | { readonly kind: 'duplicateLocale'; readonly locale: string }
  | { readonly kind: 'textNotString'; readonly locale: string; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'emptyText'; readonly locale: string; readonly alsoIn?: readonly string[] }

export const LocalizedStringValue = {
  /** Reads the stored form, an object from locale tag to text. */
  parse(value: unknown): Result<LocalizedStringValue, LocalizedTextIssue> {
    if (!isPlainObject(value)) {
      return Result.failure({ kind: 'notLocalizedText', actualType: jsonValueTypeName(value) })
    }
    const texts = new Map<string, string>()
    const empty: string[] = []
    for (const [tag, text] of Object.entries(value)) {
      const locale = canonicalizeLocale(tag)
      if (locale === undefined) return Result.failure({ kind: 'invalidLocale', locale: tag })
      if (texts.has(locale)) return Result.failure({ kind: 'duplicateLocale', locale })
      if (typeof text !== 'string') {
        return Result.failure({ kind: 'textNotString', locale: tag, actualType: jsonValueTypeName(text) })
      }
      texts.set(locale, text)
      if (text.trim() === '') empty.push(tag)
    }
    const [first, ...alsoIn] = empty
    if (first !== undefined) {
      return Result.failure({ kind: 'emptyText', locale: first, ...(alsoIn.length > 0 && { alsoIn }) })
    }
    const entries = Array.from(texts, ([locale, text]) => ({ locale, text }))
    return Result.success(entries.sort((a, b) => compareIdentifierOrdinal(a.locale, b.locale)))
  },

  toStored: (value: LocalizedStringValue): Readonly<Record<string, string>> =>
    Object.fromEntries(value.map(({ locale, text }) => [locale, text])),

  /** A stored localized text without any locale says nothing; one with a blank text is an error to report. */
  isUnset: (value: unknown): boolean =>
    value === null || value === undefined || (isPlainObject(value) && Object.keys(value).length === 0),
}
