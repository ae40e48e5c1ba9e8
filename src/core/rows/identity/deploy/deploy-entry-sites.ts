/*
 * Answers which declaration stands behind the rows that a deployment reads, and describes places
 * in those rows for reports. An entry is first resolved to its canonical type and a default view
 * site; from a view site the elected identity site can then be found, whose key gives the ids.
 * Sources that do not resolve and keys that compete come back as values, while states that the
 * project model rules out end in an invariant violation. The remaining helpers follow key
 * references and turn inline element issues and property reads into plain descriptions.
 */
import { InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { InlineRowIssue } from '#core/model/instances/inline-element-rows.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { CompositeKeyClaim } from '#core/model/project/types/canonical-identity.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { ProjectTypeIndex } from '#core/model/project/types/type-index.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DeclarationSite } from '#core/rows/composition/writer-views.ts'
import type { InstanceView, PropertyReadSite } from '#core/rows/identity/instance-view.ts'
import type { OwnedInlineRows } from '#core/rows/identity/owned-inline-rows.ts'
import { keyReferencesOf } from '#core/rows/identity/references/key-targets.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { InlineElementDeployIssue } from './deploy-identity-issue.ts'
import { type DeploySourceUnresolved, deploySourceUnresolved } from './deploy-row-selection.ts'

/** A type that a package reads rows of. */
type MountedEntry = {
  readonly mountedTypeId: DomainTypeId
  /** The declaration of another package under which the rows are read. */
  readonly readOnlySite?: PackageTypeKey | undefined
}

type EntryDeclaration = {
  readonly canonicalTypeId: DomainTypeId
  readonly definerPackageId: PackageId
  /** Reads the rows when no package that writes them knows all others. */
  readonly defaultViewSite: DeclarationSite
}

/** Nothing when the package does not declare the type. */
export function resolveEntryDeclaration(
  { readOnlySite, mountedTypeId }: MountedEntry,
  pkg: Package,
  typeIndex: ProjectTypeIndex,
): Result<EntryDeclaration | undefined, DeploySourceUnresolved> {
  // With a read-only site, both the package and the type id come from that site, and
  // `mountedTypeId` is not used for the lookup.
  const sitePackage = readOnlySite === undefined ? pkg : typeIndex.packages.get(readOnlySite.packageId)
  const domainTypeId = readOnlySite?.domainTypeId ?? mountedTypeId
  if (sitePackage?.domainTypes.get(domainTypeId) === undefined) {
    // A type that the reading package lacks is an ordinary answer. A read-only site, in contrast,
    // must point at an existing declaration, so its absence breaks an invariant.
    if (readOnlySite === undefined) return Result.success(undefined)
    const packageName = sitePackage?.name ?? readOnlySite.packageId
    return invariantViolation(`read-only site '${domainTypeId}' is not declared by package '${packageName}'`)
  }
  const resolution =
    typeIndex.resolvedTypeInPackage(sitePackage, domainTypeId) ??
    invariantViolation(`declared type '${sitePackage.id}/${domainTypeId}' has no project type resolution`)
  const { canonicalType } = resolution
  // The type is declared but leads to no canonical type, as with an overlay whose source is gone.
  // Failing here lets callers tell this from an undeclared type, which is a success with
  // undefined.
  if (canonicalType === undefined) return Result.failure(deploySourceUnresolved(resolution))
  // If `game` has an overlay `Item` of `base.Item`, the definer is `base`, while the default view
  // site stays the declaration in `game`.
  return Result.success({
    canonicalTypeId: canonicalType.domainTypeId,
    definerPackageId: canonicalType.packageId,
    defaultViewSite: { pkg: sitePackage, domainTypeId },
  })
}

/** The declaration whose key gives rows their ids. */
type ElectedIdentitySite =
  | { readonly kind: 'site'; readonly site: DeclarationSite }
  | {
      readonly kind: 'contested'
      readonly canonicalType: PackageTypeKey
      readonly claims: readonly CompositeKeyClaim[]
      /** Of the packages that claim the key, in order. */
      readonly packageNames: readonly PackageName[]
    }

/** Ask this before reading deploy ids: keys that compete are a person's mistake, and then there are none. */
export function resolveElectedIdentitySite(project: Project, viewSite: DeclarationSite): ElectedIdentitySite {
  const { pkg, domainTypeId } = viewSite
  const resolution =
    project.typeIndex.resolvedTypeInPackage(pkg, domainTypeId) ??
    invariantViolation(`view site '${pkg.id}/${domainTypeId}' has no project type resolution`)
  const { canonicalType } = resolution
  // Claims are kept by canonical type. Without one there is nothing to look up, and the view's own
  // declaration stands.
  if (canonicalType === undefined) return { kind: 'site', site: viewSite }
  const { deployKey } = project.typeIndex.typeIdentity(canonicalType)
  if (deployKey.kind === 'unclaimed') return { kind: 'site', site: viewSite }
  if (deployKey.kind === 'elected') {
    const { claim } = deployKey
    // The winning claim can belong to another package than the view, so the type id must come from
    // the claim too and not from `viewSite`.
    return { kind: 'site', site: { pkg: claim.pkg, domainTypeId: claim.domainType.id } }
  }
  const { claims } = deployKey
  const packageNames = claims.map(
    ({ declaration }) =>
      project.getPackage(declaration.packageId)?.name ?? invariantViolation('election claimant is missing'),
  )
  // A package that claims more than once is named once, and sorting makes the names independent of
  // the order of claims: summer and spring give spring, summer. `claims` itself keeps its order
  // and its duplicates.
  return {
    kind: 'contested',
    canonicalType,
    claims,
    packageNames: [...new Set(packageNames)].sort(compareIdentifierOrdinal),
  }
}

/** What the references in the key of a type lead to, in the order of the id; or the first that leads to nothing. */
export const resolveCompositeKeyRefTargets = <Target, Failure>(
  type: ResolvedType,
  resolve: (reference: RefTargetRequest) => Result<Target, Failure>,
): Result<readonly Target[], Failure> => Result.traverse(keyReferencesOf(type), resolve)

/** `inputIndex` is that of the host row among the composed ones. */
export const inlineElementDeployIssues = (
  { projection, slot, composition }: Extract<OwnedInlineRows, { readonly kind: 'composed' }>,
  elementIssues: readonly { readonly inputIndex: number; readonly issue: InlineRowIssue }[],
): readonly InlineElementDeployIssue[] => {
  const { schema } = projection
  // Only the first property of the element key is reported. A schema without a key gives undefined
  // here, and the name is then left out of each issue.
  const [keyPropertyId] = schema.elementKey ?? []
  const keyPropertyName = keyPropertyId && InlineElementSchema.effectiveProperties(schema).byId.get(keyPropertyId)?.name
  return elementIssues.map(({ inputIndex, issue }) => {
    // The indexes must stem from this same composition; one from another list would name a wrong
    // host or hit the invariant.
    const host =
      composition.rows[inputIndex] ??
      invariantViolation(`Invariant violation: no host row ${inputIndex} of an inline list was composed`)
    return {
      hostType: slot.hostType,
      schema: { declaringHost: slot.declaringHost, propertyPath: slot.propertyPath },
      schemaName: schema.name,
      ...(keyPropertyName === undefined ? {} : { keyPropertyName }),
      hostAuthorPackageId: host.authorPackageId,
      issue,
    }
  })
}

/** Tells which declaration a package reads under a name. */
type ResolutionSites = {
  /**
   * May return undefined; the read site then carries neither `packageId` nor `viewTypeId`.
   */
  readonly resolutionSiteFor: (typeName: DomainTypeName) => PackageTypeKey | undefined
}

/** Where a property of a row was looked for. */
export function propertyReadSite(
  row: MountedRow,
  view: InstanceView,
  { resolutionSiteFor }: ResolutionSites,
): PropertyReadSite {
  const { id: rowId } = row
  if (row.kind === 'inlineElement') {
    const { host, schema } = row
    // An element read through a view of ordinary rows gets no schema name, since such a view has
    // none to offer.
    const named = view.kind === 'inlineElement' ? { schemaName: view.schemaName } : {}
    return { kind: 'inlineElement', rowId, hostType: host.type, schema, ...named }
  }
  const rowTypeId = row.type.domainTypeId
  // An ordinary row seen through an inline view keeps its own type id but is labelled with the
  // name of the view's schema.
  if (view.kind === 'inlineElement') {
    const label = { kind: 'resolved', name: view.schemaName } as const
    return { kind: 'ordinary', rowId, rowTypeId, selectedType: { typeId: rowTypeId, label } }
  }
  // A site that the view brings along wins; the resolver is asked by type name only when there is
  // none.
  const { criteria, typeName, viewSite = resolutionSiteFor(typeName) } = view
  // A definition named by the criteria goes before the canonical type, so the report shows the
  // type that was asked for even where the row's own type differs.
  const typeId = criteria.definitionTypeId ?? criteria.canonicalType.domainTypeId
  return {
    kind: 'ordinary',
    rowId,
    rowTypeId,
    selectedType: { typeId, label: { kind: 'resolved', name: typeName } },
    ...(viewSite && { packageId: viewSite.packageId, viewTypeId: viewSite.domainTypeId }),
  }
}
