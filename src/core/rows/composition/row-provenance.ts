import type { MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'

/** Who wrote a row, and for which type it was selected. */
export type RowOrigin = { readonly authorPackageId: PackageId; readonly root: PackageTypeKey }

export const RowOrigin = {
  equals: (a: RowOrigin, b: RowOrigin): boolean =>
    a.authorPackageId === b.authorPackageId && PackageTypeKey.equals(a.root, b.root),
}

/** A row that was reached on ways with different origins has none that could be told. */
export type RowOriginKnowledge =
  | { readonly kind: 'unknown' }
  | { readonly kind: 'known'; readonly origin: RowOrigin }
  | { readonly kind: 'conflicting' }

/** Which package wrote which cell of a composed row. */
export type KnownCellProvenance = {
  readonly kind: 'known'
  readonly source: RowSourceCoordinate
  readonly row: MountedRowIdentity
  readonly authorPackageId: PackageId
  /** Packages whose value stands in place of the author's. */
  readonly overriddenBy: ReadonlyMap<PropertyId, PackageId>
}

export type CellProvenance = KnownCellProvenance | { readonly kind: 'conflicting' }
