/*
 * Works out which kinds of mapping can fill one field of a request, and which parameters of the
 * transform fit it. The parameters are filtered first; the list of kinds then follows from that
 * result, from the resources that can be mounted and from the kind in use now. Nothing is stored
 * or changed, so the answer has to be asked for again whenever the field changes.
 */
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { gradeTransformCatalogAssignment } from '#core/transforms/transform-checks/outputs/mapping-assignment.ts'

type MappingKind = OutputParameterMapping['kind']

type MappingKindOffer =
  | { readonly kind: 'parameter'; readonly compatibleParameters: readonly ActionTransformParameter[] }
  | { readonly kind: 'static' | 'placeholder' | 'resourceKey' }
  /** With the key of the resource that is taken first. */
  | { readonly kind: 'mountedResourceProperty'; readonly resourceRefKey: string }

/**
 * Only the parameter kind gives a reason; a mounted resource property that is unavailable carries
 * none.
 */
type AvailableMappingKind =
  | { readonly status: 'offered'; readonly offer: MappingKindOffer }
  | { readonly status: 'unavailable'; readonly kind: MappingKind; readonly reason?: 'noCompatibleParameters' }

type MappingKindOffers = {
  readonly compatibleParams: readonly ActionTransformParameter[]
  /**
   * The order is fixed: parameter, static and placeholder, then the kinds that depend on a
   * resource.
   */
  readonly availableKinds: readonly AvailableMappingKind[]
}

type MappedField = {
  readonly transformParameters: readonly ActionTransformParameter[]
  /** Absent when the request has no such field. */
  readonly schemaType?: CatalogSchemaType | undefined
  readonly mappingTarget?: CatalogTypedField | undefined
  /** Of resources with a key that fits. */
  readonly mountableResourceRefKeys: readonly string[]
  /**
   * Makes a difference for two kinds alone: a mounted resource property stays listed when no
   * resource fits any more, and a resource key can stay on offer.
   */
  readonly currentMappingKind?: MappingKind | undefined
  readonly preserveResourceKeyWhenCurrent: boolean
}

/** The parameters whose arguments can be sent in the field. */
export const compatibleParameters = (
  parameters: readonly ActionTransformParameter[],
  target: CatalogTypedField,
): readonly ActionTransformParameter[] =>
  parameters.filter(({ type }) => gradeTransformCatalogAssignment(type, target).assignability !== 'incompatible')

/** What can fill a field of a request, and what fills it now. */
export function mappingKindOffers(field: MappedField): MappingKindOffers {
  const { transformParameters, schemaType, mappingTarget, mountableResourceRefKeys, currentMappingKind } = field
  // Of schemaType only the presence counts. An unknown field takes all parameters, since there is
  // no type to grade against; a known field without a target takes none; otherwise each parameter
  // is graded. Of an int32 and an enum parameter, an int64 target keeps the int32 one.
  const compatibleParams =
    schemaType === undefined
      ? transformParameters
      : mappingTarget === undefined
        ? []
        : compatibleParameters(transformParameters, mappingTarget)
  // An unknown field gets no resource, whatever keys are handed in. Of several keys the first one
  // is taken.
  const [resourceRefKey] = schemaType === undefined ? [] : mountableResourceRefKeys
  const offered = (offer: MappingKindOffer): AvailableMappingKind => ({ status: 'offered', offer })
  return {
    compatibleParams,
    availableKinds: [
      compatibleParams.length > 0
        ? offered({ kind: 'parameter', compatibleParameters: compatibleParams })
        : { status: 'unavailable', kind: 'parameter', reason: 'noCompatibleParameters' },
      offered({ kind: 'static' }),
      offered({ kind: 'placeholder' }),
      ...(resourceRefKey !== undefined
        ? [offered({ kind: 'mountedResourceProperty', resourceRefKey })]
        : currentMappingKind === 'mountedResourceProperty'
          ? [{ status: 'unavailable' as const, kind: currentMappingKind }]
          : []),
      ...(field.preserveResourceKeyWhenCurrent && currentMappingKind === 'resourceKey'
        ? [offered({ kind: 'resourceKey' })]
        : []),
    ],
  }
}
