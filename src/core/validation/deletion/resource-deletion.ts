import type { BrokenLocalLinks } from '#core/model/bound-resources/deletion-plans.ts'
import type { StandingPackageRef } from '#core/model/packages/package.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { BrokenResourceReferences, TransformResourceRef } from './package-impact.ts'

export type ResourceDeletionImpact = BrokenLocalLinks & {
  /** With all below the resource that goes with it. */
  readonly deletedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly deletedUserDataResourceIds: readonly UserDataResourceId[]
  readonly references: {
    /** They lose elements that they need, or run a transform that breaks. */
    readonly masterDataResourceIds: readonly MasterDataResourceId[]
    readonly brokenTransformResourceRefs: readonly TransformResourceRef[]
    readonly delegatedActionTypeNames: readonly DomainTypeName[]
    /** Only packages in which something breaks. */
    readonly dependents: readonly (StandingPackageRef & BrokenResourceReferences)[]
  }
}
