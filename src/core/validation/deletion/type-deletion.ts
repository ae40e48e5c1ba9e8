import type { Catalog } from '#core/catalog/catalog.ts'
import type { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import { type ClearedBinding, collectClearedPackageBindings } from '#core/model/packages/cleared-bindings.ts'
import { removeDomainType } from '#core/model/packages/package-edits.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type PackageDeletionImpact, packageDeletionImpacts } from './package-impact.ts'
import { concernedPackageIds } from './revisions.ts'

export type DomainTypeDeletionImpact = {
  /** Rows of the type that the package writes. They go along. */
  readonly deletedRows: readonly AuthoredDomainInstance[]
  /** What it changes in rows of others, which stay. */
  readonly deletedChanges: readonly OverlayDomainInstance[]
  /** Actions that an extension lays over those of the extended type, by the property that holds them. */
  readonly deletedActions: readonly { readonly id: PropertyId; readonly name: string }[]
  readonly clearedBindings: readonly ClearedBinding[]
  /** The package of the type, then those that build on it. */
  readonly packages: readonly PackageDeletionImpact[]
}

export function analyzeDomainTypeDeletionImpact({
  project: before,
  catalog,
  packageId,
  typeId,
}: {
  readonly project: Project
  readonly catalog: Catalog
  readonly packageId: PackageId
  readonly typeId: DomainTypeId
}): Result<DomainTypeDeletionImpact, ProjectEditRefusal> {
  const removed = editProjectPackage(before, packageId, (pkg) =>
    removeDomainType(pkg, typeId, (declaration) => before.typeIndex.rowTypeOf(declaration)),
  )
  return Result.map(removed, (after) => {
    const earlier = requirePackage(before, packageId).pkg
    const now = requirePackage(after, packageId).pkg
    const rowType = before.typeIndex.rowTypeOf({ packageId, domainTypeId: typeId })
    const clearedBindings = collectClearedPackageBindings(earlier.structure, now.structure)
    const cleared = clearedBindings.map(({ resource }) => resource)
    return {
      deletedRows: now.authoredInstances.getByType(rowType).isEmpty
        ? earlier.authoredInstances.getByType(rowType).rows
        : [],
      deletedChanges: now.overlayInstances.getByType(rowType).isEmpty
        ? earlier.overlayInstances.getByType(rowType).rows
        : [],
      deletedActions: actionsLaidBy(typeId, requirePackage(before, packageId)),
      clearedBindings,
      packages: packageDeletionImpacts({ before, after, catalog }, concernedPackageIds(before, packageId), cleared),
    }
  })
}

function actionsLaidBy(
  typeId: DomainTypeId,
  { pkg, project }: ProjectPackage,
): DomainTypeDeletionImpact['deletedActions'] {
  const type = pkg.domainTypes.get(typeId)
  if (type?.kind !== 'overlay') return []
  const properties = project.typeIndex.resolvedTypeInPackage(pkg, typeId)?.resolved.effectiveProperties
  return type.actionPropertyTransforms
    .toArray()
    .map(({ targetPropertyId: id }) => ({ id, name: properties?.byId.get(id)?.name ?? id }))
}
