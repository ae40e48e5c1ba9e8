import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** The resource that uses a property. */
type UsageOrigin = ResourceRefTarget & {
  readonly ownerPackageId: PackageId
  readonly location: KvxResourceLocation
}

/** What a binding fills or reads, as the editor calls it. */
export type UsageParameterName = BindingParameterPath | KvxPropertyName

/** What writes the property. */
type PropertyWriteSource =
  | { readonly kind: 'existence' | 'arrayMembership' | 'decodeTarget' }
  | { readonly kind: 'zuqRef'; readonly parameterName: UsageParameterName; readonly extractedKeyName: string }

/** One use of a property. An undetermined one may be none: a mount or source on the way to it leads nowhere. */
export type PropertyUsage =
  | {
      readonly kind: 'bindingRead'
      readonly determination: 'determined'
      readonly kvxPropertyName: UsageParameterName
      readonly source: /** An action program reads no value of the property, but stands in its place. */
        | { readonly kind: 'structural' | 'actionProgram' }
        /** A transform reads it that this overlay lays over an action of the resource. */
        | { readonly kind: 'overlayTransform'; readonly declaration: PackageTypeKey }
      /** The action property whose program reads, and the position of its group. */
      readonly actionProperty?: KvxPropertyName
      readonly actionPropertyIndex?: number
    }
  | {
      readonly kind: 'bindingWrite'
      readonly determination: 'determined'
      readonly kvxPropertyName?: UsageParameterName
      readonly source: PropertyWriteSource
    }
  | {
      readonly kind: 'bindingRead' | 'bindingWrite'
      readonly determination: 'undetermined'
      readonly parameterName?: UsageParameterName | undefined
      readonly unresolvedMountPath?: MountPath | undefined
    }
  | {
      readonly kind: 'mountScope'
      readonly determination: 'determined'
      /** The resource to whose rows the property ties those of the origin. */
      readonly ancestor: {
        readonly resourceId: MasterDataResourceId
        readonly location: KvxResourceLocation
        readonly typeName: DomainTypeName
      }
    }
  | { readonly kind: 'mountScope'; readonly determination: 'undetermined' }
  | { readonly kind: 'expression'; readonly determination: 'determined' | 'undetermined' }

export type PropertyUsageSite = UsageOrigin & PropertyUsage

export function usageOriginOf(ownerPackageId: PackageId, resource: MasterDataResource | UserDataResource): UsageOrigin {
  const { location } = resource
  return isUserDataResource(resource)
    ? { ownerPackageId, resourceKind: 'userData', resourceId: resource.id, location }
    : { ownerPackageId, resourceKind: 'masterData', resourceId: resource.id, location }
}
