import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingSourceIssue } from './source-issues.ts'

/** The domain property that a binding source reads. */
export type SourceProperty = {
  readonly property: DomainTypeProperty
  /** The rows that hold it. */
  readonly coordinate: RowSourceCoordinate
  /** The rows from which a chain of references leaves. */
  readonly departureCoordinate?: RowSourceCoordinate
  /** The same for all mounts of one row source. */
  readonly propertyKey: string
  readonly sourcePackageId: PackageId
}

/** The mount resolves, and its type lacks the property. */
export type MissingTerminal = {
  readonly packageId: PackageId
  readonly mountPath: MountPath
  readonly propertyId: PropertyId
  readonly canonicalType?: PackageTypeKey
}

export type SourcePropertyFailure = {
  readonly issue: BindingSourceIssue
  /** Where the scopes of the source lead, or the package that they don't reach. */
  readonly terminalScope:
    | { readonly kind: 'resolved'; readonly pkg: Package }
    | { readonly kind: 'unresolved'; readonly packageId: PackageId }
  readonly missingTerminal?: MissingTerminal
}
