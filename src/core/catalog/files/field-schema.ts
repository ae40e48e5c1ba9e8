import { z } from 'zod'
import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { CatalogEnumValues } from '#core/catalog/values/catalog-value.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'
import type { IdentifierType } from '#core/values/names/identifiers.ts'

// Shapes that the files of the catalog share.

/** Where a check or transformation of a schema reports what it refuses. */
export type IssueSink = Pick<z.RefinementCtx, 'addIssue'>

export const catalogTextSchema: z.ZodType<CatalogText> = z.strictObject({
  ja: z.string(),
  en: z.string(),
  ko: z.string().optional(),
})

/** What a text stands for. One step of a schema in place of two: the catalog has thousands of such texts. */
export const textSchema = <T>(read: (text: string, sink: IssueSink) => T): z.ZodType<T> =>
  z.transform((input: unknown, context) => {
    if (typeof input === 'string') return read(input, context)
    context.addIssue({ code: 'invalid_type', expected: 'string', input })
    return z.NEVER
  })

export const catalogTypeSchema: z.ZodType<ParsedCatalogType> = textSchema((text, context) => {
  const type = CatalogTypeParser.parse(text)
  if (type !== undefined) return type
  context.addIssue({ code: 'custom', input: text, message: `"${text}" is not a catalog type` })
  return z.NEVER
})

/** Some fields carry an empty enumeration, whose values the catalog does not list: they take any value of their type. */
export const enumValuesSchema: z.ZodType<CatalogEnumValues | undefined> = z
  .record(z.string(), catalogTextSchema)
  .transform((labels) => {
    const values = new Map(Object.entries(labels))
    return values.size === 0 ? undefined : values
  })

/** A text that the name type accepts. */
export function nameSchema<Name extends BrandedText<string>>(type: IdentifierType<Name>): z.ZodType<Name> {
  return textSchema((text, context) => {
    const name = type.create(text)
    if (name.kind === 'success') return name.value
    context.addIssue({ code: 'custom', input: text, message: nameRefusal(type, text) })
    return z.NEVER
  })
}

/** An object from names to entries, in its order. An entry is checked even when its name is refused. */
export function namedEntriesSchema<Name extends BrandedText<string>, Entry>(
  type: IdentifierType<Name>,
  entrySchema: z.ZodType<Entry>,
): z.ZodType<ReadonlyMap<Name, Entry>> {
  return z.transform((entries: unknown, context) => {
    if (!isPlainObject(entries)) {
      context.addIssue({ code: 'invalid_type', expected: 'record', input: entries })
      return z.NEVER
    }
    const read = new Map<Name, Entry>()
    for (const [text, input] of Object.entries(entries)) {
      const name = type.create(text)
      if (name.kind === 'failure') {
        context.addIssue({ code: 'custom', path: [text], input: text, message: nameRefusal(type, text) })
      }
      const entry = entrySchema.safeParse(input)
      if (!entry.success) {
        for (const { path, message } of entry.error.issues) {
          context.addIssue({ code: 'custom', path: [text, ...path], input, message })
        }
      } else if (name.kind === 'success') {
        read.set(name.value, entry.data)
      }
    }
    return read
  })
}

const nameRefusal = (type: IdentifierType<BrandedText<string>>, text: string): string =>
  `"${text}" is not a valid ${type.subject}`
