import { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import { restoreTargetMount } from '#core/model/bindings/target-mount.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { type FieldMapping, restoreFieldMapping } from './field-mapping.ts'

/** Decodes a list of models into a list of inline elements, one for each model. */
export type ModelArrayDecodeBinding = {
  readonly kind: 'modelArrayDecode'
  readonly parameterName: KvxPropertyName
  readonly targetMountPath: DomainTypeMountPath
  /** The list of inline elements. */
  readonly targetPropertyId: PropertyId
  /** The field that gives an element its id. */
  readonly idSourceField?: KvxPropertyName
  /** Into properties of the inline elements. */
  readonly fieldMappings: readonly FieldMapping[]
}

const FIELDS = ['kind', 'parameterName', 'targetMountPath', 'targetPropertyId', 'idSourceField', 'fieldMappings']

const restoreMapping = restoreFieldMapping('field mapping')

export const ModelArrayDecodeBinding = {
  collectStructuralErrors({
    kind: bindingKind,
    parameterName,
    fieldMappings,
  }: ModelArrayDecodeBinding): readonly BindingStructuralError[] {
    if (fieldMappings.length === 0) {
      const required = { bindingKind, collection: 'fieldMappings' } as const
      return [BindingStructuralError.requiredCollectionEmpty(parameterName, required)]
    }
    return repeatedItems(fieldMappings, ({ targetPropertyId }) => targetPropertyId).map(
      ({ item: { targetPropertyId }, index: entryIndex }) => ({
        code: 'duplicateTargetProperty',
        parameterName,
        bindingKind,
        targetPropertyId,
        entryIndex,
      }),
    )
  },

  restore(parameterName: KvxPropertyName, json: unknown): Result<ModelArrayDecodeBinding, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'ModelArrayDecodeBinding', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const restored = Result.combine({
      targetMountPath: () => restoreTargetMount(fields),
      targetPropertyId: () => RestoreError.parseAt(['targetPropertyId'], fields.targetPropertyId, PropertyId),
      idSourceField: () => RestoreError.optionalParseAt(['idSourceField'], fields.idSourceField, KvxPropertyName),
      fieldMappings: () => RestoreError.traverseArray(['fieldMappings'], fields.fieldMappings, restoreMapping),
    })
    return Result.map(restored, ({ targetMountPath, targetPropertyId, idSourceField, fieldMappings }) => ({
      kind: 'modelArrayDecode',
      parameterName,
      targetMountPath,
      targetPropertyId,
      ...(idSourceField === undefined ? {} : { idSourceField }),
      fieldMappings,
    }))
  },
}
