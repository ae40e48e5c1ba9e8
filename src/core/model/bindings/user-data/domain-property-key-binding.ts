/*
 * Restores a binding that fills a model key from a property and a suffix, and tells which key
 * types and properties suit it. The `accepts` checks stand apart from `restore`, which calls none
 * of them: it settles the shape, and whether the types fit is a separate question for the caller.
 */
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/** Fills a key of the model from a text property, followed by a fixed text. */
export type DomainPropertyKeyBinding = {
  readonly kind: 'domainPropertyKey'
  readonly parameterName: KvxPropertyName
  readonly source: BindingSource
  readonly suffix: string
}

const FIELDS = ['kind', 'parameterName', 'source', 'suffix']

export const DomainPropertyKeyBinding = {
  /** Given the type of the key that the parameter names. Keys that name another model are texts too. */
  acceptsKeyType: (catalogType: string): boolean => {
    // A type that can't be parsed gives `undefined` and is not accepted.
    const type = CatalogTypeParser.parse(catalogType)
    return type !== undefined && CatalogTypeParser.scalarOrRefPrimitive(type) === 'string'
  },

  acceptsSourcePropertyId: (propertyId: PropertyId): boolean => propertyId !== RESERVED_ID,

  acceptsSourcePropertyType: (type: PropertyType): boolean =>
    type.kind === 'primitive' && type.primitiveType === 'string',

  // The parameter name in the result is the one that the caller passes; `json` supplies the source
  // and the suffix. Both are restored under their own field names, so a refusal tells which one
  // failed.
  restore(parameterName: KvxPropertyName, json: unknown): Result<DomainPropertyKeyBinding, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'DomainPropertyKeyBinding', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    return Result.map(
      Result.combine({
        source: () => RestoreError.at(['source'], BindingSource.restore(fields.source)),
        suffix: () => RestoreError.textAt(['suffix'], fields.suffix),
      }),
      (restored) => ({ kind: 'domainPropertyKey', parameterName, ...restored }),
    )
  },
}
