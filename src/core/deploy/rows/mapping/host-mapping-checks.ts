import type { OrdinaryHostEntry } from '#core/deploy/rows/deploy-row-types.ts'
import { getCanonicalStructure, identityOfDeclaration } from '#core/model/canonical-types/canonical-structure.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import { structuralCompositeKeySourceForType } from '#core/model/canonical-types/declaration-conflicts.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { projectRowIdentityDisabledFailure } from '#core/rows/checks/composition-failure.ts'
import { rowCompositionConflictsErrorDetail } from '#core/rows/composition/named-row-conflicts.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { DeclarationSite } from '#core/rows/composition/writer-views.ts'
import { resolveElectedIdentitySite } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import { composeDeployRows } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type Failure, Result, type Success } from '#core/values/result.ts'

/** What the declarations of a type contradict each other about, with the error that tells it. */
export type CompositionRefusal = { readonly source: CompositionSource; readonly error: TypedValidationError }

/** Why rows cannot be read for a deployment. */
export type HostMappingFailure = Failure<TypedValidationError> & { readonly compositionRefusal?: CompositionRefusal }

export type HostMappingOutcome<T> = Success<T> | HostMappingFailure

export const hostMappingFailure = (error: Omit<TypedValidationError, 'kind' | 'field'>): HostMappingFailure =>
  Result.failure(typedValidationError({ field: 'hostMapping', ...error }))

const refusedComposition = (
  source: CompositionSource,
  error: Omit<TypedValidationError, 'kind' | 'field'>,
): HostMappingFailure => {
  const failure = hostMappingFailure(error)
  return { ...failure, compositionRefusal: { source, error: failure.error } }
}

/** Nothing when the declarations agree on the type. Of competing keys `electedIdentitySite` tells. */
export function canonicalIdentityFailure(
  project: Project,
  site: PackageTypeKey,
  domainTypeName: DomainTypeName,
): HostMappingFailure | undefined {
  const structure = getCanonicalStructure(project.structure)
  const identity = identityOfDeclaration(structure, site)
  const plan = identity && structure.plans.get(identity)
  const source = plan?.nameSource ?? plan?.propertySource
  if (source === undefined) return undefined
  const failure = projectRowIdentityDisabledFailure(project, site, source)
  const packages = failure.causes.map((cause) => cause.package)
  return refusedComposition(source, {
    code: 'hostMapping.typeCompositionDisabled',
    context: {
      domainTypeName,
      reason: source.kind,
      packageNames: packages.map(({ packageName }) => packageName),
      readOnlyPackages: packages.filter(({ editable }) => !editable).map(({ packageName }) => packageName),
    },
  })
}

/** The declaration whose key gives the rows their ids. */
export function electedIdentitySite(
  project: Project,
  domainTypeName: DomainTypeName,
  viewSite: DeclarationSite,
): HostMappingOutcome<DeclarationSite> {
  const elected = resolveElectedIdentitySite(project, viewSite)
  if (elected.kind === 'site') return Result.success(elected.site)
  const source =
    structuralCompositeKeySourceForType(project, elected.canonicalType) ??
    invariantViolation('Invariant violation: competing composite keys have no composition source')
  const { packageNames } = elected
  return refusedComposition(source, {
    code: 'hostMapping.compositeKeyContested',
    context: { domainTypeName, packageNames },
  })
}

/** The rows of a type, when all packages agree on them. */
export function composeConflictFreeRows(
  project: Project,
  type: PackageTypeKey,
  domainTypeName: DomainTypeName,
): HostMappingOutcome<RowComposition> {
  const rows = composeDeployRows(project, type)
  if (rows.kind === 'selected') return Result.success(rows.composition)
  if (rows.kind === 'conflicted') {
    const detail = rowCompositionConflictsErrorDetail(project, type, rows.conflicts)
    return hostMappingFailure({ code: 'hostMapping.rowsConflicted', context: { domainTypeName }, detail })
  }
  if (rows.cause === 'sourceUnresolved') {
    return invariantViolation('Invariant violation: the rows of a type at its root have no source')
  }
  const { canonicalType, compositionReason: reason } = rows
  const cause = { kind: 'rowsUnresolved', canonicalType, domainTypeName, reason }
  return hostMappingFailure({ code: 'hostMapping.rowsUnresolved', cause })
}

/** The package's own type that has the name too, though it is another one. */
function checkReadOnlyNameAgainstOwner(
  project: Project,
  pkg: DeclarationSite['pkg'],
  { typeName, readOnlySite }: OrdinaryHostEntry,
): DomainTypeId | undefined {
  const readType = readOnlySite && project.typeIndex.resolve(readOnlySite)
  const namesake = Array.from(project.typeIndex.resolvedTypesInPackage(pkg).values()).find(
    ({ resolved }) => resolved.name === typeName,
  )
  const ownType = namesake?.canonicalType
  const isSame = readType?.kind === 'resolved' && ownType !== undefined && PackageTypeKey.equals(readType.root, ownType)
  return isSame ? undefined : namesake?.declaration.domainTypeId
}

/** For a type of another package, which the package must not read under the name of one of its own. */
export function readOnlyNameCheckFor(
  entry: OrdinaryHostEntry,
  project: Project,
  pkg: DeclarationSite['pkg'],
): HostMappingOutcome<undefined> {
  const otherTypeId = entry.readOnlySite && checkReadOnlyNameAgainstOwner(project, pkg, entry)
  return otherTypeId === undefined ? Result.success() : ambiguousName(entry, otherTypeId)
}

export const ambiguousName = (
  { typeName, mountedTypeId }: OrdinaryHostEntry,
  otherTypeId: DomainTypeId,
): HostMappingFailure =>
  hostMappingFailure({
    code: 'hostMapping.resolverSourceNameAmbiguous',
    context: { resolverSourceName: typeName, typeIds: [otherTypeId, mountedTypeId] },
  })
