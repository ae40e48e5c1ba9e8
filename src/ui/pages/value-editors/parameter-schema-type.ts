import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'

/** The type of a transform's parameter as that of a catalog field, for the editor of a fixed value. */
export function parameterSchemaType(type: ParameterType): CatalogSchemaType {
  switch (type.kind) {
    case 'list':
      return { kind: 'array', elementType: parameterSchemaType(type.elementType) }
    case 'enum':
      return {
        kind: 'enum',
        values: type.values.map((value) => ({ value, label: { en: value, ja: value, ko: value } })),
      }
    case 'ref':
      return { kind: 'primitive', primitiveType: 'string' }
    default:
      return type
  }
}
