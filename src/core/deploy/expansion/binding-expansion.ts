import type { ExpandedEntry, ExpandedFields } from '#core/deploy/reads/expanded-entry.ts'
import type { OwnedMountFailure, UnresolvedDeploySource } from '#core/deploy/rows/deploy-row-types.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { BindingExpansionWarning } from './expansion-warnings.ts'

/** The fields of a resource, filled once for each row of its mount. */
export type MountedBindingExpansion = {
  readonly kind: 'mounted'
  readonly resourceId: MasterDataResourceId
  /** All rows of the mount, also those without an entry. */
  readonly sourceRows: readonly { readonly rowId: MountedRowId; readonly sourceRow?: RowWithOrigin }[]
  readonly coordinate: RowSourceCoordinate
  /** Only for the elements of an inline list. */
  readonly schemaName?: DomainTypeName
  readonly entries: readonly ExpandedEntry[]
  /** A row has no entry, or only a marker. */
  readonly hasUnplacedSourceRows?: true
  readonly warnings: readonly BindingExpansionWarning[]
}

/** The fields of a resource that reads no rows. */
export type UnmountedBindingExpansion = {
  readonly kind: 'unmountedSingleEntry'
  readonly resourceId: MasterDataResourceId
  readonly singleEntry: ExpandedFields
  readonly warnings: readonly BindingExpansionWarning[]
}

export type ExpandedBindings = MountedBindingExpansion | UnmountedBindingExpansion

/** The resource whose mount leaves the package, and what its owner can do. */
export type NonLocalMountSource = {
  readonly ownerPackageId: PackageId
  readonly ownerResourceId: MasterDataResourceId
}

/** Why a resource cannot be filled at all. */
export type ExpansionFailure = { readonly resourceId: MasterDataResourceId } & (
  | { readonly kind: 'nonLocalMountPath'; readonly source: NonLocalMountSource }
  | { readonly kind: 'ownedSourceUnresolved'; readonly cause: OwnedMountFailure }
  | { readonly kind: 'rowSourceUnresolved'; readonly cause: UnresolvedDeploySource }
)
