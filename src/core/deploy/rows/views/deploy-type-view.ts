import type { OrdinaryHostEntry } from '#core/deploy/rows/deploy-row-types.ts'
import {
  canonicalIdentityFailure,
  composeConflictFreeRows,
  type HostMappingOutcome,
  hostMappingFailure,
} from '#core/deploy/rows/mapping/host-mapping-checks.ts'
import { type CompiledSnapshot, requireCompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import {
  type DeclarationSite,
  deployReadingHost,
  type OutsideValue,
  outsideViewValuesOfRow,
} from '#core/rows/composition/writer-views.ts'
import { resolveEntryDeclaration } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import { masterDataPropertyReads } from '#core/transforms/resource-facts/property-usages.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** As what a deployment sends the rows of a type. */
export type DeployTypeView = {
  readonly canonicalType: PackageTypeKey
  readonly composition: RowComposition
  /** The declaration whose properties are sent. */
  readonly viewSite: DeclarationSite
  readonly viewSnapshot: CompiledSnapshot
  /** Values that master data of the package reads, though they are not sent. */
  readonly outsideView: readonly OutsideValue[]
  /** For the first of them. */
  readonly outsideViewRefusal?: { readonly cause: OutsideValue; readonly error: TypedValidationError }
}

/** Nothing when the package declares no such type. */
export function resolveHostMappingTypeView(
  entry: OrdinaryHostEntry,
  { project, pkg, snapshotReader }: PackageReadScope,
): HostMappingOutcome<DeployTypeView | undefined> {
  const { typeName: domainTypeName } = entry
  const declaration = resolveEntryDeclaration(entry, pkg, project.typeIndex)
  if (declaration.kind === 'failure') {
    const { sourcePackageId, sourceTypeId, cause: sourceCause } = declaration.error.source
    const context = { domainTypeName, sourcePackageId, sourceTypeId, sourceCause }
    return hostMappingFailure({ code: 'hostMapping.sourceUnresolved', context })
  }
  if (declaration.value === undefined) return Result.success(undefined)
  const { canonicalTypeId: domainTypeId, definerPackageId: packageId, defaultViewSite: defaultSite } = declaration.value
  const canonicalType = { packageId, domainTypeId }
  const disabled = canonicalIdentityFailure(project, canonicalType, domainTypeName)
  if (disabled !== undefined) return disabled
  const rows = composeConflictFreeRows(project, canonicalType, domainTypeName)
  if (rows.kind === 'failure') return rows
  const composition = rows.value
  const host = deployReadingHost({ project, composition, defaultSite })
  if (host.kind === 'apexUnreadable') {
    const context = { domainTypeName, packageName: host.apex.name, reason: host.failure }
    return hostMappingFailure({ code: 'hostMapping.viewUnreadable', context })
  }
  const isWanted = masterDataPropertyReads(project, canonicalType, [pkg])
  const viewAt = (viewSite: DeclarationSite) => {
    const viewSnapshot = requireCompiledSnapshot(snapshotReader, viewSite.pkg, viewSite.domainTypeId)
    const viewProperties = viewSnapshot.resolved.effectiveProperties.byId
    const outsideOf = outsideViewValuesOfRow({ project, composition, viewProperties, isWanted })
    return { viewSite, viewSnapshot, outsideView: composition.rows.flatMap(outsideOf) }
  }
  const preferred = viewAt(host.site)
  const isComplete = ({ outsideView }: typeof preferred): boolean => outsideView.length === 0
  // Else a package that changes any cell would keep others from being sent, because it knows less than they do.
  const other = isComplete(preferred) ? undefined : host.others.find((site) => isComplete(viewAt(site)))
  const { viewSite, viewSnapshot, outsideView } = other === undefined ? preferred : viewAt(other)
  const [cause] = outsideView
  const outsideViewRefusal = cause && { cause, error: valueOutsideViewError(domainTypeName, cause, viewSite.pkg) }
  return Result.success({ canonicalType, composition, viewSite, viewSnapshot, outsideView, outsideViewRefusal })
}

/** Told to the package that wrote the value, or whose declaration must become readable. */
function valueOutsideViewError(
  domainTypeName: DomainTypeName,
  { rowId, propertyName, author, writer, writerFailure, causedBy }: OutsideValue,
  { name: viewPackageName }: DeclarationSite['pkg'],
): TypedValidationError {
  const place = { rowId, domainTypeName, propertyName, viewPackageName }
  if (writerFailure !== undefined) {
    const context = { ...place, packageName: writer.name, reason: writerFailure }
    return typedValidationError({ field: 'hostMapping', code: 'hostMapping.writerValueUnreadable', context })
  }
  const causes = causedBy.length === 0 ? {} : { causedByPackageNames: causedBy.map(({ name }) => name) }
  const context = { ...place, packageName: author.name, writerPackageName: writer.name, ...causes }
  return typedValidationError({ field: 'hostMapping', code: 'hostMapping.rowValueOutsideView', context })
}
