import { CoreError, type IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { canonicalizeLocale } from './locale.ts'

const FIELDS = ['label', 'description', 'unit'] as const

/** What people read in place of a name, in one language. */
export type LocalizedDisplayFields = { readonly [Field in (typeof FIELDS)[number]]?: string }

/** Stored form: display texts by locale tag as written. */
export type LocalizedDisplayDto = Readonly<Record<string, LocalizedDisplayFields>>

/** Display texts of a package, type or property, by locale. */
export class LocalizedDisplay {
  static readonly empty = new LocalizedDisplay({})

  readonly texts: LocalizedDisplayDto

  private constructor(texts: LocalizedDisplayDto) {
    this.texts = texts
  }

  /** An absent value gives the empty display. Blank texts are left out, so that they hide no other language's text. */
  static create(value: unknown): Result<LocalizedDisplay, IdentifierFormatError> {
    if (value === undefined) return Result.success(LocalizedDisplay.empty)
    if (!isPlainObject(value)) return invalidDisplay
    const texts: [string, LocalizedDisplayFields][] = []
    for (const [locale, fields] of Object.entries(value)) {
      if (canonicalizeLocale(locale) === undefined || !isDisplayFields(fields)) return invalidDisplay
      const written = FIELDS.flatMap((name) => (fields[name]?.trim() ? [[name, fields[name]]] : []))
      if (written.length > 0) texts.push([locale, Object.fromEntries(written)])
    }
    return Result.success(texts.length === 0 ? LocalizedDisplay.empty : new LocalizedDisplay(Object.fromEntries(texts)))
  }

  get isEmpty(): boolean {
    return this === LocalizedDisplay.empty
  }

  toSnapshotDto(): LocalizedDisplayDto {
    return this.texts
  }
}

const invalidDisplay = Result.failure(CoreError.identifierFormat('LocalizedDisplay', 'invalidFormat'))

const isDisplayFields = (value: unknown): value is LocalizedDisplayFields =>
  isPlainObject(value) &&
  Object.entries(value).every(
    ([name, text]) => FIELDS.some((field) => field === name) && (text === undefined || typeof text === 'string'),
  )
