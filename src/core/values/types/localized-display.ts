import { CoreError, type IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { canonicalizeLocale } from './locale.ts'

const FIELDS = ['label', 'description', 'unit'] as const

/** What people read in place of a name, in one language. */
export type LocalizedDisplayFields = { readonly [Field in (typeof FIELDS)[number]]?: string }

/** Stored form: display texts by locale tag as written. */
export type LocalizedDisplayDto = Readonly<Record<string, LocalizedDisplayFields>>

/** Display texts of a package, type or property, by locale. They are stored again as they were read. */
export class LocalizedDisplay {
  static readonly empty = new LocalizedDisplay({})

  private readonly stored: LocalizedDisplayDto

  private constructor(stored: LocalizedDisplayDto) {
    this.stored = stored
  }

  /** An absent value gives the empty display. */
  static create(value: unknown): Result<LocalizedDisplay, IdentifierFormatError> {
    if (value === undefined) return Result.success(LocalizedDisplay.empty)
    return isStoredDisplay(value) ? Result.success(new LocalizedDisplay(value)) : invalidDisplay
  }

  /** The same display with these texts in place of its own. A blank one takes the text away. */
  withTexts(changes: LocalizedDisplayDto): Result<LocalizedDisplay, IdentifierFormatError> {
    if (!isStoredDisplay(changes)) return invalidDisplay
    const stored = new Map(Object.entries(this.stored))
    for (const [locale, fields] of Object.entries(changes)) {
      const tag = canonicalizeLocale(locale)
      const storedLocale = [...stored.keys()].find((known) => canonicalizeLocale(known) === tag) ?? locale
      const texts = Object.entries({ ...stored.get(storedLocale), ...fields }).filter(([, text]) => text?.trim())
      if (texts.length === 0) stored.delete(storedLocale)
      else stored.set(storedLocale, Object.fromEntries(texts))
    }
    const changed = Object.fromEntries(stored)
    if (DomainFingerprint.canonicalize(changed) === DomainFingerprint.canonicalize(this.stored)) {
      return Result.success(this)
    }
    return Result.success(stored.size === 0 ? LocalizedDisplay.empty : new LocalizedDisplay(changed))
  }

  /** With those of another display wherever this one has no text. */
  textsOver(below: LocalizedDisplayDto): LocalizedDisplayDto {
    if (this.isEmpty) return below
    const texts = Object.entries(this.texts).map(([locale, fields]) => [locale, { ...below[locale], ...fields }])
    return { ...below, ...Object.fromEntries(texts) }
  }

  /** Whether nothing was stored. */
  get isEmpty(): boolean {
    return this === LocalizedDisplay.empty
  }

  /** To be shown: without blank texts, which would hide those of another language. */
  get texts(): LocalizedDisplayDto {
    const written = Object.entries(this.stored).map(([locale, fields]) => [
      locale,
      Object.fromEntries(Object.entries(fields).filter(([, text]) => text?.trim())),
    ])
    return Object.fromEntries(written)
  }

  toSnapshotDto(): LocalizedDisplayDto {
    return this.stored
  }
}

const invalidDisplay = Result.failure(CoreError.identifierFormat('LocalizedDisplay', 'invalidFormat'))

const isStoredDisplay = (value: unknown): value is LocalizedDisplayDto =>
  isPlainObject(value) &&
  Object.entries(value).every(([locale, fields]) => canonicalizeLocale(locale) !== undefined && isDisplayFields(fields))

const isDisplayFields = (value: unknown): value is LocalizedDisplayFields =>
  isPlainObject(value) &&
  Object.entries(value).every(
    ([name, text]) => FIELDS.some((field) => field === name) && (text === undefined || typeof text === 'string'),
  )
