import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { toAsciiLowerCase } from '#core/values/json/json-kind.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** How an output fills one field of its action's request, which `parameterName` leads to. */
export type OutputParameterMapping =
  ParameterMapping | StaticMapping | PlaceholderMapping | ResourceKeyMapping | MountedResourcePropertyMapping

type Mapping<Kind extends string> = { readonly kind: Kind; readonly parameterName: BindingParameterPath }

/** Sends the argument of a parameter, which may not be chosen yet. */
export type ParameterMapping = Mapping<'parameter'> & { readonly sourceParameter?: TransformParameterName }

type StaticMapping = Mapping<'static'> & { readonly value: StaticValue }

/** Text that stands for a value which exists only while the game runs. */
export type PlaceholderMapping = Mapping<'placeholder'> & { readonly value: string }

/** Sends the key that the field is named after, of the resource that the output names. */
type ResourceKeyMapping = Mapping<'resourceKey'>

/** Sends a key of a resource that another package has mounted; without a name, its only one. */
export type MountedResourcePropertyMapping = Mapping<'mountedResourceProperty'> & {
  readonly resourceRef: ResourceRef
  readonly keyPropertyName?: KvxPropertyName
}

const FIELDS: Readonly<Record<OutputParameterMapping['kind'], readonly string[]>> = {
  parameter: ['parameterName', 'sourceParameter'],
  static: ['parameterName', 'value'],
  placeholder: ['parameterName', 'value'],
  resourceKey: ['parameterName'],
  mountedResourceProperty: ['parameterName', 'resourceRef', 'keyPropertyName'],
}

export const OutputParameterMapping = {
  parameter: (parameterName: BindingParameterPath, sourceParameter?: TransformParameterName): ParameterMapping => ({
    kind: 'parameter',
    parameterName,
    ...(sourceParameter === undefined ? {} : { sourceParameter }),
  }),

  static: (parameterName: BindingParameterPath, value: StaticValue): StaticMapping => ({
    kind: 'static',
    parameterName,
    value,
  }),

  /** The player's id is what the backend is known to fill in. */
  defaultPlaceholder: (parameterName: BindingParameterPath): PlaceholderMapping => ({
    kind: 'placeholder',
    parameterName,
    value: USER_ID_PLACEHOLDER,
  }),

  /** Two mappings with the same key write the same field: the case of letters from A to Z does not tell fields apart. */
  fieldKey: ({ parameterName }: Pick<OutputParameterMapping, 'parameterName'>): string =>
    toAsciiLowerCase(parameterName),

  renamePackageId: (mapping: OutputParameterMapping, oldId: PackageId, newId: PackageId): OutputParameterMapping =>
    mapping.kind === 'mountedResourceProperty'
      ? withResourceRef(mapping, ResourceRef.renamePackageId(mapping.resourceRef, oldId, newId))
      : mapping,

  restore(json: unknown): Result<OutputParameterMapping, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'output parameter mapping', FIELDS, 'output mapping kind')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    return Result.flatMap(
      RestoreError.parseAt(['parameterName'], fields.parameterName, BindingParameterPath),
      (parameterName) => restoreMapping(parameterName, fields),
    )
  },
}

/**
 * The mapping as another package sees it. `unmapped` decides about a reference that the other package cannot follow,
 * and about a key of the output's own resource when `outputRef` is given.
 */
export function withSlotRefMapped<E>(
  mapping: OutputParameterMapping,
  outputRef: ResourceRef | undefined,
  mapRef: (ref: ResourceRef) => ResourceRef | undefined,
  unmapped: (ref: ResourceRef) => Result<OutputParameterMapping, E>,
): Result<OutputParameterMapping, E> {
  if (mapping.kind === 'resourceKey' && outputRef !== undefined) return unmapped(outputRef)
  if (mapping.kind !== 'mountedResourceProperty') return Result.success(mapping)
  const mapped = mapRef(mapping.resourceRef)
  return mapped === undefined ? unmapped(mapping.resourceRef) : Result.success(withResourceRef(mapping, mapped))
}

const withResourceRef = (
  mapping: MountedResourcePropertyMapping,
  resourceRef: ResourceRef,
): MountedResourcePropertyMapping =>
  ResourceRef.equals(resourceRef, mapping.resourceRef) ? mapping : { ...mapping, resourceRef }

function restoreMapping(
  parameterName: BindingParameterPath,
  fields: Readonly<Record<string, unknown>>,
): Result<OutputParameterMapping, RestoreError> {
  switch (fields.kind) {
    case 'parameter':
      return Result.map(
        RestoreError.optionalParseAt(['sourceParameter'], fields.sourceParameter, TransformParameterName),
        (sourceParameter) => OutputParameterMapping.parameter(parameterName, sourceParameter),
      )
    case 'static':
      return Result.map(
        RestoreError.invalidValueAt(['value'], fields.value, StaticValue.normalize(fields.value)),
        (value) => OutputParameterMapping.static(parameterName, value),
      )
    case 'placeholder':
      return Result.map(RestoreError.textAt(['value'], fields.value), (value) => ({
        kind: 'placeholder',
        parameterName,
        value,
      }))
    case 'mountedResourceProperty':
      return Result.map(
        Result.combine({
          resourceRef: () => RestoreError.at(['resourceRef'], ResourceRef.restore(fields.resourceRef)),
          keyPropertyName: () =>
            RestoreError.optionalParseAt(['keyPropertyName'], fields.keyPropertyName, KvxPropertyName),
        }),
        ({ resourceRef, keyPropertyName }) => ({
          kind: 'mountedResourceProperty',
          parameterName,
          resourceRef,
          ...(keyPropertyName === undefined ? {} : { keyPropertyName }),
        }),
      )
    default:
      return Result.success({ kind: 'resourceKey', parameterName })
  }
}
