import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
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
  /** Of the rows that hold the property, or of those from which a chain of references leaves. */
  readonly sourceRootMountPath: MountPath
  /** The references that are followed. */
  readonly refDisplayPath: readonly PropertyName[]
  /** The type or the elements of a list, as the source's package calls them. */
  readonly sourceTypeName: DomainTypeName
  /** Under which the source's package reads the rows; for the elements of a list that of their host. */
  readonly selectedDeclaration: PackageTypeKey
  readonly declaringPackageId: PackageId
}

/** The mount resolves, and its type lacks the property. */
export type MissingTerminal = {
  readonly packageId: PackageId
  readonly mountPath: MountPath
  readonly propertyId: PropertyId
  /** Absent for the elements of a list. */
  readonly canonicalType?: PackageTypeKey
}

export type SourcePropertyFailure = {
  readonly issue: BindingSourceIssue
  /** The package to which the scopes of the source lead, or the one that they don't reach. */
  readonly terminalScope: { readonly kind: 'resolved' | 'unresolved'; readonly packageId: PackageId }
  readonly missingTerminal?: MissingTerminal
}
