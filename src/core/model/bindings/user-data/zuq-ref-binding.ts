import { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import { renameTargetMount, restoreTargetMount } from '#core/model/bindings/target-mount.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { addedTexts } from '#core/values/collections/occurrence-matching.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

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

  /** The errors that the previous binding did not have; without one, all errors. */
  collectMutationErrors(previous: ZuqRefBinding | undefined, next: ZuqRefBinding): readonly BindingStructuralError[] {
    const { parameterName, keyMappings, zuqFormat } = next
    const unfinished: BindingStructuralError[] = []
    const contradictions: BindingStructuralError[] = []
    if (keyMappings.length === 0 && previous?.keyMappings.length !== 0) {
      const required = { bindingKind: 'zuqRef', collection: 'keyMappings' } as const
      unfinished.push(BindingStructuralError.requiredCollectionEmpty(parameterName, required))
    }
    if (isBlank(zuqFormat) && zuqFormat !== previous?.zuqFormat) {
      unfinished.push(BindingStructuralError.requiredFieldBlank(parameterName, 'zuqFormat'))
    }
    for (const { text, index, isRepeated } of addedTexts(keyNames(previous), keyNames(next))) {
      if (isBlank(text)) {
        unfinished.push(BindingStructuralError.requiredFieldBlank(parameterName, 'extractedKeyName', index))
      } else if (isRepeated) {
        contradictions.push({
          code: 'duplicateExtractedZuqKey',
          parameterName,
          extractedKeyName: text,
          entryIndex: index,
        })
      }
    }
    return [...unfinished, ...contradictions]
  },

  /** Whether a mapping of the name is faulty, so that it is admitted only as the stored mapping that it was. */
  requiresRetainedKey: (binding: ZuqRefBinding, keyName: string): boolean =>
    isBlank(keyName) || keyNames(binding).filter((name) => name === keyName).length > 1,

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

const keyNames = (binding: ZuqRefBinding | undefined): readonly string[] =>
  binding?.keyMappings.map(({ extractedKeyName }) => extractedKeyName) ?? []

const isBlank = (text: string): boolean => text.trim() === ''

function restoreKeyMapping(json: unknown): Result<ZuqKeyMapping, RestoreError> {
  const names = ['extractedKeyName', 'targetMountPath', 'targetKeyPropertyId']
  const refusal = RestoreError.unlessClosedObject(json, 'key mapping', names)
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return Result.combine({
    extractedKeyName: () => RestoreError.textAt(['extractedKeyName'], fields.extractedKeyName),
    targetMountPath: () => restoreTargetMount(fields),
    targetKeyPropertyId: () => RestoreError.parseAt(['targetKeyPropertyId'], fields.targetKeyPropertyId, PropertyId),
  })
}
