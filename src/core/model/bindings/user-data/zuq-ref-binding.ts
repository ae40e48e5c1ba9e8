import { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import { renameTargetMount } from '#core/model/bindings/target-mount.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

const { inner, parsed, text } = Stored

/** Writes one key of a resource name into a property of the row that it names; the reserved id is the row itself. */
export type ZuqKeyMapping = {
  readonly extractedKeyName: string
  readonly targetMountPath: DomainTypeMountPath
  readonly targetKeyPropertyId: PropertyId
}

/** Takes a resource name apart. */
export type ZuqRefBinding = {
  readonly kind: 'zuqRef'
  readonly parameterName: KvxPropertyName
  /** As it was written, which may be blank or no format at all. */
  readonly zuqFormat: string
  readonly keyMappings: readonly ZuqKeyMapping[]
}

const FIELDS = ['kind', 'parameterName', 'zuqFormat', 'keyMappings']

export const ZuqRefBinding = {
  renamePackageId(binding: ZuqRefBinding, oldId: PackageId, newId: PackageId): ZuqRefBinding {
    const keyMappings = mapIfChanged(binding.keyMappings, (mapping) => renameTargetMount(mapping, oldId, newId))
    return keyMappings === binding.keyMappings ? binding : { ...binding, keyMappings }
  },

  collectStructuralErrors({ parameterName, keyMappings, zuqFormat }: ZuqRefBinding): readonly BindingStructuralError[] {
    const { requiredCollectionEmpty, requiredFieldBlank } = BindingStructuralError
    const required = { bindingKind: 'zuqRef', collection: 'keyMappings' } as const
    const repeated = repeatedItems(keyMappings, ({ extractedKeyName }) => extractedKeyName)
    return [
      ...(keyMappings.length === 0 ? [requiredCollectionEmpty(parameterName, required)] : []),
      ...(isBlank(zuqFormat) ? [requiredFieldBlank(parameterName, 'zuqFormat')] : []),
      ...keyMappings.flatMap(({ extractedKeyName }, index) =>
        isBlank(extractedKeyName) ? [requiredFieldBlank(parameterName, 'extractedKeyName', index)] : [],
      ),
      ...repeated.flatMap(({ item: { extractedKeyName }, index: entryIndex }): readonly BindingStructuralError[] =>
        isBlank(extractedKeyName)
          ? []
          : [{ code: 'duplicateExtractedZuqKey', parameterName, extractedKeyName, entryIndex }],
      ),
    ]
  },

  restore(parameterName: KvxPropertyName, json: unknown): Result<ZuqRefBinding, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'ZuqRefBinding', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    return Result.map(
      Result.combine({
        zuqFormat: () => RestoreError.textAt(['zuqFormat'], fields.zuqFormat),
        keyMappings: () => RestoreError.traverseArray(['keyMappings'], fields.keyMappings, restoreKeyMapping),
      }),
      (restored) => ({ kind: 'zuqRef', parameterName, ...restored }),
    )
  },
}

const isBlank = (text: string): boolean => text.trim() === ''

const restoreKeyMapping = storedRecord('key mapping', () => ({
  extractedKeyName: text,
  targetMountPath: inner(MountPath.restoreDomainType),
  targetKeyPropertyId: parsed(PropertyId),
}))
