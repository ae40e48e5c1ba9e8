import type { Catalog } from '#core/catalog/catalog.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { boundFieldOf } from './binding-fields.ts'

/** The field that a binding fills with the id of a row, if it is one of whole numbers. */
export function idNumberFieldOf(
  binding: ValueBinding,
  holder: IdNumberField['holder'],
  catalog: Catalog,
): IdNumberField | undefined {
  if (binding.kind !== 'domainProperty' || BindingSource.getPropertyId(binding.source) !== RESERVED_ID) return undefined
  const { parameterName: fieldPath } = binding
  const type = boundFieldOf(fieldPath, holder, catalog)?.type
  if (type?.kind !== 'primitive' || !PrimitiveType.isInteger(type.primitiveType)) return undefined
  return { type: type.primitiveType, fieldPath, holder }
}
