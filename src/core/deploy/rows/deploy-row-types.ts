import type { CanonicalPlan } from '#core/model/canonical-types/canonical-structure.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow, MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import type { DomainTypeSite } from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InlineElementRowSource, OrdinaryRowSource } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { DeclarationSite } from '#core/rows/composition/writer-views.ts'
import type { DeployIdentityIssue, InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import type { RowCriteria, TypeReference } from '#core/rows/identity/instance-view.ts'
import type { OwnedInlineRows } from '#core/rows/identity/owned-inline-rows.ts'
import type { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { MountedRowId, RowSelection } from '#core/rows/identity/row-selection.ts'
import type { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { InlineElementMountPath } from '#core/values/paths/mount-path.ts'
import type { Result } from '#core/values/result.ts'

/** Whose rows a host mapping is made for. */
export type HostMappingRequest =
  | { readonly kind: 'package' }
  | { readonly kind: 'resource'; readonly resourceId: MasterDataResourceId }
  | { readonly kind: 'ownedMount'; readonly mount: InlineElementMountPath }

/** A type that the package reads under a name. */
export type OrdinaryHostEntry = {
  readonly kind: 'ordinary'
  readonly typeName: DomainTypeName
  readonly mountedTypeId: DomainTypeId
  /** The declaration of another package under which the rows are read. */
  readonly readOnlySite?: PackageTypeKey
  /** Only keys of other rows refer to these, so that no binding reads them under the name. */
  readonly isKeyTarget?: true
}

export type HostMappingEntry =
  OrdinaryHostEntry | { readonly kind: 'inlineElement'; readonly mount: InlineElementMountPath }

export type ComposedRowSource = {
  readonly kind: 'composed'
  /** The declaration whose key gives the rows their ids. */
  readonly identitySite: DeclarationSite
  /** The declaration whose properties are sent. */
  readonly viewSite: DeclarationSite
  readonly composition: RowComposition
}

/** The elements of an inline list in the rows of the whole project. */
export type OwnedInlineMapping = {
  readonly kind: 'inlineElement'
  readonly coordinate: InlineElementRowSource
  readonly mount: InlineElementMountPath
  readonly result: Extract<OwnedInlineRows, { readonly kind: 'composed' }>
}

export type RowSourceMapping = ComposedRowSource | OwnedInlineMapping

/** Where the rows come from that the master data of a package reads. */
export type HostMapping = {
  readonly byName: ReadonlyMap<DomainTypeName, ComposedRowSource>
  /** By the key of the row source's coordinate. */
  readonly byCoordinate: ReadonlyMap<string, RowSourceMapping>
  /** From the key of an inline list's mount to that of its coordinate. */
  readonly byMount: ReadonlyMap<string, string>
}

export type HostMappingResult = {
  readonly mapping: HostMapping
  /** Keys of the types whose rows expressions of the package calculate with; only for a whole package. */
  readonly readOwnerTypeKeys?: ReadonlySet<string>
}

/** A row as it is sent. */
export type DeployRow = {
  readonly instance: MountedRow
  /** Absent when the key of the row, or of its host row, does not compose. */
  readonly deployId?: MountedRowId
  /** Other ids that name it. */
  readonly aliasIds: readonly MountedRowId[]
  /** The owner is the package that wrote the row. */
  readonly identity: MountedRowIdentity & { readonly owner: PackageId }
}

export type UnresolvedRowSourceReason = 'missingSource' | 'missingRoot' | 'siteRootMismatch' | 'rowSourceUnavailable'

export type OrdinaryDeploySource = {
  readonly kind: 'resolved'
  readonly root: PackageTypeKey
  readonly coordinate: OrdinaryRowSource
  readonly mount?: undefined
}

export type OwnedDeploySource = {
  readonly kind: 'resolved'
  /** The type of the host rows. */
  readonly root: PackageTypeKey
  readonly coordinate: InlineElementRowSource
  readonly mount: InlineElementMountPath
  readonly schema: InlineElementSchema
  readonly schemaName: DomainTypeName
  /** The declaration under which the host rows are read. */
  readonly view: DomainTypeSite
}

export type UnresolvedDeploySource = { readonly kind: 'unresolved'; readonly reason: UnresolvedRowSourceReason }

export type DeploySource = OrdinaryDeploySource | OwnedDeploySource | UnresolvedDeploySource

/** The rows of one source as they are sent; an unresolved one has none. */
export type ScopedDeployRowSource<Source extends DeploySource = DeploySource> = {
  readonly source: Source
  /** Finds the rows by id, identity and origin. */
  readonly selection: RowSelection
  /** Made on the first read, like the issues of their ids. */
  readonly rows: readonly DeployRow[]
  readonly identityIssues: readonly OwnedIdentityIssue[]
  readonly inlineIssues: readonly InlineElementDeployIssue[]
}

export type OwnedIdentityIssue = {
  /** The package that wrote the row. */
  readonly owner: PackageId
  readonly issue: DeployIdentityIssue
}

export type OwnedMountFailure = { readonly kind: 'mountNotMapped'; readonly mount: InlineElementMountPath }

type ShadowedId = Extract<DeployIdentityIssue, { readonly kind: 'storedIdShadowed' }>

/** Issues of a composed type, each with the package that wrote the row. */
export type ComposedDeployIdentityIssue = { readonly authorPackageId: PackageId } & (
  | Exclude<DeployIdentityIssue, ShadowedId>
  /** The key names the row as its author stores it. */
  | (ShadowedId & { readonly storedIdKey: string })
)

/** All rows that the master data of one package revision reads. */
export type DeployInstanceResolver = Iterable<MountedRow> & {
  readonly filter: (criteria: RowCriteria) => RowSelection
  readonly scopedRowSource: (criteria: RowCriteria) => ScopedDeployRowSource
  readonly scopedRowSourceAt: (site: PackageTypeKey) => ScopedDeployRowSource
  readonly resolveOwnedSource: (
    mount: InlineElementMountPath,
  ) => Result<ScopedDeployRowSource<OwnedDeploySource>, OwnedMountFailure>
  readonly typeRefFor: (criteria: RowCriteria) => TypeReference
  readonly resolutionSiteFor: (typeName: DomainTypeName) => PackageTypeKey | undefined
  /** The declaration whose properties the rows of that name are sent with. */
  readonly compiledSnapshotFor: (typeName: DomainTypeName) => CompiledSnapshot | undefined
  /** The class that the game has for a type of the package. */
  readonly canonicalPlanById: (typeId: DomainTypeId) => CanonicalPlan | undefined
  /** Nothing when the package knows the type under no name, or under several. */
  readonly resolverSourceTypeNameFor: (canonicalType: PackageTypeKey) => DomainTypeName | undefined
  /** The names under which the package reads the type, else those of its own declarations. */
  readonly resolverSourceTypeNameCandidatesFor: (canonicalType: PackageTypeKey) => readonly DomainTypeName[]
  readonly identityContext: CompositeIdentityContext
}

type OfResource = { readonly project: Project; readonly resource: MasterDataResource }

export type ResourceDeployRows =
  | (OfResource & {
      readonly kind: 'available'
      readonly root: PackageTypeKey
      readonly source: ScopedDeployRowSource<OrdinaryDeploySource | OwnedDeploySource>
    })
  | (OfResource & { readonly kind: 'unavailable' })
