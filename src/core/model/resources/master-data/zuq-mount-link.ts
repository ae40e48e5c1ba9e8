import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

const { list, text } = Stored

/** Gives a key of the field's format the value of a key of the mounted resource. */
export type ZuqKeyMapping = { readonly zuqKeyName: string; readonly sourceKeyName: string }

/** Mounts a field with a ZUQ format on another master data resource of the package. Its names stand as written. */
export type ZuqMountLink = {
  readonly parameterName: string
  /** Absent until a resource is chosen. */
  readonly mountedResourceId?: MasterDataResourceId
  readonly keyMappings: readonly ZuqKeyMapping[]
}

const MOUNT_FIELDS = ['parameterName', 'mountedResourceId', 'zuqKeyName', 'sourceKeyName'] as const

type ZuqMountField = (typeof MOUNT_FIELDS)[number]

export type ZuqMountError =
  | {
      readonly code: 'zuqMountEmptyField'
      readonly parameterName: string
      /** The blank ones. */
      readonly fields: readonly ZuqMountField[]
    }
  | {
      readonly code: 'zuqMountInvalidName'
      readonly parameterName: string
      readonly field: 'parameterName' | 'sourceKeyName'
      readonly value: string
      /** The key mapping of a "sourceKeyName". */
      readonly entryIndex?: number
    }
  | { readonly code: 'duplicateZuqKeyMapping'; readonly parameterName: string; readonly zuqKeyName: string }
  | { readonly code: 'duplicateZuqMountParameterName'; readonly parameterName: string }

/** The name that stands for a field; nothing for a blank one. */
export const presentZuqMountName = (name: string): string | undefined => (name.trim() === '' ? undefined : name)

export const ZuqMountLink = {
  collectStructuralErrors({ parameterName, mountedResourceId, keyMappings }: ZuqMountLink): readonly ZuqMountError[] {
    const isBlank: Readonly<Record<ZuqMountField, boolean>> = {
      parameterName: isBlankName(parameterName),
      mountedResourceId: mountedResourceId === undefined,
      zuqKeyName: keyMappings.some(({ zuqKeyName }) => isBlankName(zuqKeyName)),
      sourceKeyName: keyMappings.some(({ sourceKeyName }) => isBlankName(sourceKeyName)),
    }
    const fields = MOUNT_FIELDS.filter((field) => isBlank[field])
    const invalid = { code: 'zuqMountInvalidName', parameterName } as const
    return [
      ...(fields.length === 0 ? [] : [{ code: 'zuqMountEmptyField' as const, parameterName, fields }]),
      ...(isInvalidName(parameterName) ? [{ ...invalid, field: 'parameterName' as const, value: parameterName }] : []),
      ...keyMappings.flatMap(({ sourceKeyName: value }, entryIndex) =>
        isInvalidName(value) ? [{ ...invalid, field: 'sourceKeyName' as const, value, entryIndex }] : [],
      ),
      ...repeatedItems(keyMappings, ({ zuqKeyName }) => zuqKeyName).flatMap(({ item: { zuqKeyName } }) =>
        isBlankName(zuqKeyName) ? [] : [{ code: 'duplicateZuqKeyMapping' as const, parameterName, zuqKeyName }],
      ),
    ]
  },

  /** Blank and faulty names are restored as they stand and reported by the checks. */
  restore(json: unknown): Result<ZuqMountLink, RestoreError> {
    return Result.map(restoreLink(json), ({ parameterName, mountedResourceId, keyMappings }) => ({
      parameterName,
      ...(mountedResourceId === undefined ? {} : { mountedResourceId }),
      keyMappings,
    }))
  },
}

const isBlankName = (name: string): boolean => presentZuqMountName(name) === undefined
const isInvalidName = (name: string): boolean => !isBlankName(name) && KvxPropertyName.create(name).kind === 'failure'

const restoreLink = storedRecord('ZUQ mount link', () => ({
  parameterName: text,
  mountedResourceId: (path, id) => RestoreError.optionalParseAt(path, id === '' ? undefined : id, MasterDataResourceId),
  keyMappings: list(storedRecord('key mapping', () => ({ zuqKeyName: text, sourceKeyName: text }))),
}))
