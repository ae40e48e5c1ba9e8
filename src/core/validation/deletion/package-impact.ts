import type { OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { ActionTransformReferences } from '#core/model/packages/transform-references.ts'
import type { ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import type {
  ActionTransformId,
  MasterDataResourceId,
  PackageId,
  UiComponentDefinitionId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { ActionTransformName, DomainTypeName } from '#core/values/names/names.ts'

/** A transform names a resource that it no longer finds. */
export type TransformResourceRef = {
  readonly transformId: ActionTransformId
  readonly resourcePackageId: PackageId
  readonly resourceKind: ResourceRefTarget['resourceKind']
  readonly referencedId: MasterDataResourceId | UserDataResourceId
}

/** What of a package referred to resources that it no longer finds. */
export type BrokenResourceReferences = {
  readonly masterDataResourceIds: readonly MasterDataResourceId[]
  readonly transformResourceRefs: readonly TransformResourceRef[]
  readonly delegatedActionTypeNames: readonly DomainTypeName[]
}

/** What of one package held before a deletion and does not hold after it. */
export type PackageDeletionImpact = PackageRef & {
  readonly brokenOverlays: readonly { readonly overlay: OverlayDomainType; readonly typeName: DomainTypeName }[]
  /** Resources whose rows are gone. */
  readonly mountedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly mountedUserDataResourceIds: readonly UserDataResourceId[]
  readonly brokenBindingCount: number
  /** Rows whose type no longer resolves. */
  readonly instanceCount: number
  readonly brokenTransformNames: readonly ActionTransformName[]
  readonly refPropertyTypeNames: readonly DomainTypeName[]
  readonly uiComponentIds: readonly UiComponentDefinitionId[]
  readonly unresolvedExpressionMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly resourceReferences: BrokenResourceReferences
  readonly transformReferences: ActionTransformReferences
}
