import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** Why the parent resource that a source goes through cannot give its rows. */
export type SourceProviderIssue =
  | { readonly code: 'bindingParentResourceNotFound'; readonly parentResourceId: MasterDataResourceId }
  | {
      readonly code: 'bindingParentMissingMountPath' | 'bindingParentNonLocalMountPath'
      readonly parentResourceId: MasterDataResourceId
      readonly expectedMount?: MountPath
    }
  | {
      readonly code: 'bindingParentMountTypeMismatch'
      readonly parentResourceId: MasterDataResourceId
      readonly actualMount: MountPath
      readonly expectedMount: MountPath
    }

/** The reference at which a chain breaks. */
export type ReferenceChainIssue = {
  /** Counted from 0. */
  readonly hopIndex: number
  readonly refPropertyId: PropertyId
  readonly reason: 'propertyMissing' | 'notRef' | 'targetUnresolvable' | 'targetMismatch'
}

/** The property is there, but one before it has its name, so that nothing reads it. */
export type NameTaken = {
  readonly nameTaken?: {
    readonly propertyId: PropertyId
    readonly propertyName: PropertyName
    readonly typeName: DomainTypeName
    /** Where both stand. */
    readonly declaration: PackageTypeKey
  }
}

/** Why a binding source leads to no property. */
export type BindingSourceIssue =
  | { readonly kind: 'mountPathUnresolvable' | 'parentMissing' }
  | ({ readonly kind: 'propertyMissing' } & NameTaken)
  | { readonly kind: 'parentProviderInvalid'; readonly packageId: PackageId; readonly issue: SourceProviderIssue }
  | ({ readonly kind: 'refChainInvalid' } & ReferenceChainIssue)
