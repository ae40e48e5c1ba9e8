import { z } from 'zod'
import type { BrandedText } from '#core/values/branded-text.ts'
import type { IdentifierType } from '#core/values/identifiers.ts'
import type { CatalogText } from './catalog-text.ts'
import { CatalogTypeParser, type ParsedCatalogType } from './catalog-type.ts'
import type { CatalogEnumValues } from './catalog-value.ts'

// Shapes that the files of the catalog share.

export const catalogTextSchema: z.ZodType<CatalogText> = z.strictObject({
  ja: z.string(),
  en: z.string(),
  ko: z.string().optional(),
})

export const catalogTypeSchema: z.ZodType<ParsedCatalogType> = z.string().transform((text, context) => {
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

export function nameSchema(type: IdentifierType<BrandedText<string>>): z.ZodType<string, string> {
  return z.string().refine((text) => type.create(text).kind === 'success', {
    error: (issue) => `"${issue.input}" is not a ${type.subject}`,
  })
}
