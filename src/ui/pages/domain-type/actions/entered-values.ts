import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { parsePrimitiveText } from '#core/values/types/primitive-text.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** A value as text, with the one that was stored when it was written: what nobody has changed stays as it was. */
export type EnteredValue = { readonly text: string; readonly stored?: StaticValue }

export const EnteredValue = {
  of: (stored: StaticValue): EnteredValue => ({ text: textOf(stored), stored }),

  /** Nothing when the text is no such value. */
  read({ text, stored }: EnteredValue, type: PrimitiveType | undefined): StaticValue | undefined {
    if (stored !== undefined && textOf(stored) === text) return stored
    if (text === '') return undefined
    return type === undefined ? readJson(text) : Result.valueOrUndefined(parsePrimitiveText(text, type))
  },

  /** An action is written by its name, or as an object with its request. */
  readAction: ({ text, stored }: EnteredValue): StaticValue | undefined => {
    if (stored !== undefined && textOf(stored) === text) return stored
    const plain = text.trim()
    return /^[[{]/.test(plain) ? readJson(plain) : plain || undefined
  },
}

/** How a value of the type is typed; nothing for lists and objects, which are written as JSON. */
export const typedAs = (type: ParsedCatalogType): PrimitiveType | undefined =>
  CatalogTypeParser.scalarOrRefPrimitive(type)

const textOf = (value: StaticValue): string => (typeof value === 'string' ? value : JSON.stringify(value, null, 1))

function readJson(text: string): StaticValue | undefined {
  try {
    return Result.valueOrUndefined(StaticValue.normalize(JSON.parse(text)))
  } catch {
    return undefined
  }
}
