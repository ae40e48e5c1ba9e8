import type { PackageRef } from '#core/model/packages/package.ts'
import type {
  MasterDataResourceId,
  UiComponentDefinitionId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** What of one package uses a property. */
export type PropertyDeletionUsage = PackageRef & {
  readonly bindingMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly bindingUserDataResourceIds: readonly UserDataResourceId[]
  /** They may use it: a mount or a source of theirs leads nowhere. */
  readonly undeterminedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly undeterminedUserDataResourceIds: readonly UserDataResourceId[]
  /** The property ties their rows to those of a resource above. */
  readonly mountScopeMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly unresolvedExpressionMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly actionSettingTypeNames: readonly DomainTypeName[]
  readonly keySettingTypeNames: readonly DomainTypeName[]
  readonly uiComponentIds: readonly UiComponentDefinitionId[]
  /** Rows that hold a value. Those of the property's own package lose it, others keep it. */
  readonly rowCount: number
}

export type PropertyDeletionImpact = {
  readonly inPackage?: PropertyDeletionUsage
  readonly dependents: readonly PropertyDeletionUsage[]
  /** Of the type whose rows are sorted by the property. */
  readonly sortResetTypeName?: DomainTypeName
}
