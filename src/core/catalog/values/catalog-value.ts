import type { CatalogTypeTerminal, ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { CatalogText } from './catalog-text.ts'

/** Allowed values of an enumeration with their labels, in the order in which they are offered. */
export type CatalogEnumValues = ReadonlyMap<string, CatalogText>

/** What every field of the catalog has: a property, a key, an action parameter. */
export type CatalogTypedField = {
  readonly parsedType: ParsedCatalogType
  /** Only on an enumeration; never empty. */
  readonly values?: CatalogEnumValues
}

/** What one element of a field's value is. */
export type CatalogElementType = CatalogTypeTerminal | { readonly kind: 'enum'; readonly values: CatalogEnumValues }

export const CatalogTypedField = {
  declaresEnumValues: <Field extends CatalogTypedField>(
    field: Field,
  ): field is Field & { readonly values: CatalogEnumValues } => field.values !== undefined,
}

/** Keys and resource names are written as texts. */
const REFERENCE_PRIMITIVE: PrimitiveType = 'string'

export const CatalogValue = {
  referencePrimitive: REFERENCE_PRIMITIVE,

  elementTypeOf: (field: CatalogTypedField): CatalogElementType =>
    CatalogTypedField.declaresEnumValues(field) ? { kind: 'enum', values: field.values } : field.parsedType.terminal,
}
