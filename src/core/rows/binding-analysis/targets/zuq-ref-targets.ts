import type { ModelCatalog, ModelProperty } from '#core/catalog/models/model-catalog.ts'
import type { ZuqKeyMapping, ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import {
  type MountedSite,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceCoordinate,
} from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** Why a key of a resource name cannot be written into the rows of a user data resource. */
export type ZuqKeyTargetRefusal =
  | {
      readonly code:
        | 'targetUnresolvable'
        /** The id of the row itself. */
        | 'ownIdentity'
        /** Of another type only the id can be written, as a reference. */
        | 'foreignNonIdKey'
        | 'noRefToTarget'
    }
  | { readonly code: 'ownPropertyMissing'; readonly propertyId: PropertyId }
  | {
      readonly code: 'compositeKeyMember' | 'notStringAssignable' | 'masterAuthored'
      readonly propertyName: PropertyName
    }
  | { readonly code: 'ambiguousRefToTarget'; readonly propertyNames: readonly PropertyName[] }

/** The property that takes the key. */
type ZuqKeyTargetJudgement = Result<DomainTypeProperty, ZuqKeyTargetRefusal>

/** The rows into which keys are written. */
export type ZuqRefMappingHost = {
  /** Absent behind a broken source. */
  readonly type?: RowSourceCoordinate
  readonly properties: EffectiveProperties
  readonly compositeKey?: readonly PropertyId[]
  /** The types that its references name, by property. */
  readonly referenceTargets: ReadonlyMap<PropertyId, PackageTypeKey>
}

type ZuqKeyTarget = { readonly targetType?: PackageTypeKey; readonly targetKeyPropertyId: PropertyId }

/** Judges where the rows at a site take an extracted key. */
export function evaluateZuqRefKeyMappingTarget(
  { targetMountPath, targetKeyPropertyId }: Omit<ZuqKeyMapping, 'extractedKeyName'>,
  site: MountedSite,
  bound: ProjectPackage,
): ZuqKeyTargetJudgement {
  const targetType = bound.resolveMountPathToTypeResolution(targetMountPath)?.resolution.canonicalType
  const host = resolveZuqRefMappingHost(site, bound)
  return Result.flatMap(
    resolveZuqRefMappingTarget({ targetType, targetKeyPropertyId }, host),
    (property): ZuqKeyTargetJudgement =>
      BindingHint.isAuthoredOnMasterRows(property.bindingHint)
        ? Result.failure({ code: 'masterAuthored', propertyName: property.name })
        : Result.success(property),
  )
}

function resolveZuqRefMappingHost(site: MountedSite, bound: ProjectPackage): ZuqRefMappingHost {
  const properties = mountedSiteEffectiveProperties(site)
  return {
    type: mountedSiteRowSourceCoordinate(site),
    properties,
    compositeKey:
      site.kind === 'inlineElement' ? site.schema.elementKey : site.resolution.resolved.identity.compositeKey,
    referenceTargets: new Map(
      properties.ordered.flatMap(({ id }) => {
        const target = bound.refTargetTypeForProperty(site, id)
        return target === undefined ? [] : [[id, target] as const]
      }),
    ),
  }
}

export function resolveZuqRefMappingTarget(
  { targetType, targetKeyPropertyId }: ZuqKeyTarget,
  host: ZuqRefMappingHost,
): ZuqKeyTargetJudgement {
  const { type } = host
  if (type === undefined || targetType === undefined) return Result.failure({ code: 'targetUnresolvable' })
  const isOwn = type.kind === 'ordinary' && PackageTypeKey.equals(type.type, targetType)
  if (isOwn) return ownProperty(targetKeyPropertyId, host)
  if (targetKeyPropertyId !== RESERVED_ID) return Result.failure({ code: 'foreignNonIdKey' })
  return refProperty(targetType, host)
}

function ownProperty(propertyId: PropertyId, { properties, compositeKey }: ZuqRefMappingHost): ZuqKeyTargetJudgement {
  if (propertyId === RESERVED_ID) return Result.failure({ code: 'ownIdentity' })
  const property = properties.byId.get(propertyId)
  if (property === undefined) return Result.failure({ code: 'ownPropertyMissing', propertyId })
  const { name: propertyName, type } = property
  if (compositeKey?.includes(propertyId)) return Result.failure({ code: 'compositeKeyMember', propertyName })
  return PropertyType.isZuqKeyCompatible(type)
    ? Result.success(property)
    : Result.failure({ code: 'notStringAssignable', propertyName })
}

function refProperty(targetType: PackageTypeKey, host: ZuqRefMappingHost): ZuqKeyTargetJudgement {
  const found = PropertyType.findScalarRefProperty(host.properties.ordered, ({ id }) => {
    const target = host.referenceTargets.get(id)
    return target !== undefined && PackageTypeKey.equals(target, targetType)
  })
  switch (found.kind) {
    case 'one':
      return Result.success(found.property)
    case 'none':
      return Result.failure({ code: 'noRefToTarget' })
    case 'multiple':
      return Result.failure({ code: 'ambiguousRefToTarget', propertyNames: found.properties.map(({ name }) => name) })
    default:
      return assertNever(found)
  }
}

export type ZuqRefCatalogFieldFailure =
  | { readonly kind: 'noField'; readonly modelName: KvxModelName }
  | { readonly kind: 'notZuq'; readonly fieldType: string }
  | {
      readonly kind: 'formatMismatch'
      readonly authoredFormat: string
      /** Absent when the field has none. */
      readonly catalogFormat?: string
    }

/** The field of the resource's model that the binding takes apart. */
export const resolveZuqRefCatalogField = (
  { parameterName, zuqFormat }: ZuqRefBinding,
  model: ModelCatalog,
): Result<ModelProperty, ZuqRefCatalogFieldFailure> =>
  Result.mapError(model.resolveZuqRefField(parameterName, zuqFormat), (refusal): ZuqRefCatalogFieldFailure => {
    switch (refusal.reason) {
      case 'notTopLevelField':
        return { kind: 'noField', modelName: model.name }
      case 'notZuqField':
        return { kind: 'notZuq', fieldType: refusal.catalogType }
      case 'zuqFormatMismatch':
        return { kind: 'formatMismatch', authoredFormat: zuqFormat, catalogFormat: refusal.catalogZuqFormat }
      default:
        return assertNever(refusal)
    }
  })
