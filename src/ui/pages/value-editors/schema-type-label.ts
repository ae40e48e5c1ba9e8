/*
 * Writes a catalog type, or the allowed values of an enum, as one short line of text. Type labels
 * recurse through arrays, while enum summaries are cut both by count and by length.
 */
import type { CatalogEnumChoice, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { assertNever } from '#core/values/invariant.ts'

/** A type in short, as engineers know it from the catalog. */
export function formatSchemaTypeLabel(type: CatalogSchemaType): string {
  switch (type.kind) {
    case 'primitive':
      return type.primitiveType
    case 'array':
      // Nested arrays add one pair of brackets per level: an array of string arrays reads
      // `string[][]`.
      return `${formatSchemaTypeLabel(type.elementType)}[]`
    case 'modelArray':
      return `${type.elementModel}[]`
    case 'innerModel':
      return type.modelName
    case 'keyRef':
      return `keyRef(${type.targetModel})`
    case 'zuqRef':
      return `zuqRef(${type.service}::${type.model})`
    case 'enum':
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return type.kind
    default:
      // With each kind handled above, `type` is `never` here; a new kind fails type checking until
      // it gets a label.
      return assertNever(type)
  }
}

const MOST_VALUES = 5
const MOST_CHARACTERS = 60

/** The first allowed values, as in `enum("single", "bundle", +3)`. */
export function formatEnumSummary(choices: readonly Pick<CatalogEnumChoice, 'value'>[]): string {
  if (choices.length === 0) return 'enum'
  const written: string[] = []
  for (const { value } of choices.slice(0, MOST_VALUES)) {
    // Quotes, escapes and separators count towards the limit; the `enum(` around them and the `+n`
    // do not. A first value of 80 characters ends the loop at once, which leaves `enum(+2)` for
    // two choices.
    const longer = [...written, `"${value.replace(/["\\]/g, '\\$&')}"`]
    if (longer.join(', ').length > MOST_CHARACTERS) break
    written.push(...longer.slice(-1))
  }
  const leftOut = choices.length - written.length
  return `enum(${[...written, ...(leftOut > 0 ? [`+${leftOut}`] : [])].join(', ')})`
}
