import { RestoreError } from '#core/values/errors/restore-error.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Writes a field of a model into a property. */
export type FieldMapping = { readonly fieldName: KvxPropertyName; readonly targetPropertyId: PropertyId }

export function restoreFieldMapping(json: unknown, expected: string): Result<FieldMapping, RestoreError> {
  const refusal = RestoreError.unlessClosedObject(json, expected, ['fieldName', 'targetPropertyId'])
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return Result.combine({
    fieldName: () => RestoreError.parseAt(['fieldName'], fields.fieldName, KvxPropertyName),
    targetPropertyId: () => RestoreError.parseAt(['targetPropertyId'], fields.targetPropertyId, PropertyId),
  })
}
