import type { MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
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

/** Why a binding source leads to no property. */
export type BindingSourceIssue =
  | { readonly kind: 'mountPathUnresolvable' | 'parentMissing' | 'propertyMissing' }
  | { readonly kind: 'parentProviderInvalid'; readonly packageId: PackageId; readonly issue: SourceProviderIssue }
  | ({ readonly kind: 'refChainInvalid' } & ReferenceChainIssue)
