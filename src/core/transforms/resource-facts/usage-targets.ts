import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MountedRows } from '#core/rows/binding-access/mounted-row-source.ts'
import type { MountUsage } from '#core/rows/binding-access/property-touches.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { type DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

/** The property whose uses are looked for. */
export type PropertyUsageTarget = {
  readonly propertyId: PropertyId
  /** Of the declarations that may carry the property; they count where a declaration is gone. */
  readonly typeIds: ReadonlySet<DomainTypeId>
  readonly canonicalTypeId?: DomainTypeId | undefined
  readonly includesResolvedType: (declaration: PackageTypeKey) => boolean
  /** With it the rows of a mount decide, not the declaration under which they are read. */
  readonly rowSource?: RowSourceCoordinate
}

type UsageTargetFailure =
  | { readonly kind: 'domainTypeNotFound'; readonly domainTypeId: DomainTypeId }
  | { readonly kind: 'propertyNotFound'; readonly propertyId: PropertyId }

/** The property as one declaration of the package shows it. */
export function resolvePropertyUsageTarget(
  { pkg, project }: ProjectPackage,
  typeId: DomainTypeId,
  propertyId: PropertyId,
): Result<{ readonly property: DomainTypeProperty; readonly target: PropertyUsageTarget }, UsageTargetFailure> {
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, typeId)
  if (resolution === undefined) return Result.failure({ kind: 'domainTypeNotFound', domainTypeId: typeId })
  const property = resolution.resolved.effectiveProperties.byId.get(propertyId)
  if (property === undefined) return Result.failure({ kind: 'propertyNotFound', propertyId })
  const { declaration, canonicalType } = resolution
  return Result.success({
    property,
    target: {
      propertyId,
      typeIds: new Set([typeId]),
      canonicalTypeId: canonicalType?.domainTypeId,
      includesResolvedType: (other) => PackageTypeKey.equals(other, declaration),
    },
  })
}

/** The property on the rows of a type or list, whoever declares it. */
export const rowSourceUsageTarget = (
  bound: Pick<ProjectPackage, 'project'>,
  rowSource: RowSourceCoordinate,
  propertyId: PropertyId,
): PropertyUsageTarget => ({
  ...canonicalTypeUsageTarget(bound, RowSourceCoordinate.hostType(rowSource), propertyId),
  rowSource,
})

/** The property on all declarations of a type. */
export function canonicalTypeUsageTarget(
  { project: { typeIndex } }: Pick<ProjectPackage, 'project'>,
  type: PackageTypeKey,
  propertyId: PropertyId,
): PropertyUsageTarget {
  const declarations = typeIndex.declarationsOfCanonicalType(type)
  const keys = new Set(declarations.map(({ key }) => key))
  return {
    propertyId,
    typeIds: new Set([type.domainTypeId, ...declarations.map(({ domainType }) => domainType.id)]),
    canonicalTypeId: type.domainTypeId,
    includesResolvedType: (declaration) => keys.has(PackageTypeKey.toKeyString(declaration)),
  }
}

/** `bound` is the package in which the mount is meant. */
export function judgeMountUsage(
  target: PropertyUsageTarget,
  mountPath: MountPath,
  rows: MountedRows,
  bound: ProjectPackage,
): MountUsage {
  const { rowSource } = target
  if (rows.kind === 'unresolved' || (rowSource !== undefined && rows.coordinate === undefined)) {
    return mayMeanTarget(target, mountPath, bound) ? 'undetermined' : 'unmatched'
  }
  return isHeldByRows(target, rows) ? 'matched' : 'unmatched'
}

/** Whether the property is one of these rows. */
export const isHeldByRows = (
  { rowSource, includesResolvedType }: PropertyUsageTarget,
  rows: Exclude<MountedRows, { readonly kind: 'unresolved' }>,
): boolean =>
  rowSource === undefined
    ? rows.kind === 'ordinary' && includesResolvedType(rows.declaration)
    : rows.coordinate !== undefined && RowSourceCoordinate.equals(rows.coordinate, rowSource)

/** Whether a mount that leads nowhere may have been one of the target's type. */
export const mayMeanTarget = (target: PropertyUsageTarget, mountPath: MountPath, bound: ProjectPackage): boolean =>
  target.rowSource === undefined
    ? target.typeIds.has(MountPath.typeId(mountPath))
    : unresolvedRouteMayReadSource(MountPath.typeRoute(mountPath), target, target.rowSource, bound)

function unresolvedRouteMayReadSource(
  route: DomainTypeMountPath,
  { typeIds }: PropertyUsageTarget,
  rowSource: RowSourceCoordinate,
  { pkg, project }: ProjectPackage,
): boolean {
  const host = RowSourceCoordinate.hostType(rowSource)
  const isOfTypeId = typeIds.has(route.typeId) || route.typeId === host.domainTypeId
  const declaringPackage = route.kind === 'local' ? pkg : project.getPackage(route.firstHopPackageId)
  if (declaringPackage === undefined) return isOfTypeId
  const declared = project.typeIndex.resolvedTypeInPackage(declaringPackage, route.typeId)
  if (declared?.canonicalType !== undefined) return PackageTypeKey.equals(declared.canonicalType, host)
  if (declared?.domainType.kind === 'overlay' && PackageTypeKey.equals(declared.domainType.source, host)) return true
  return isOfTypeId && project.dependencyGraph.closureIncludes(declaringPackage, host.packageId)
}
