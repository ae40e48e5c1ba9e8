import type { Catalog } from '#core/catalog/catalog.ts'
import { storesRowsOf } from '#core/editing/hosting/editing-targets.ts'
import { CanonicalTypeRegistry } from '#core/model/canonical-types/canonical-type-registry.ts'
import { canonicalTypesOf } from '#core/model/canonical-types/canonical-types.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { propertyReadersOf } from '#core/transforms/resource-facts/property-readers.ts'
import { projectTargets } from '#core/transforms/transform-checks/overlays/transform-row-targets.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'

type AskedProject = { readonly project: Project; readonly catalog: Catalog }

/**
 * Whether a type has a table. One whose rows hold nothing that they could be filled with has none, unless a resource
 * needs its rows or there are some.
 */
export function isMasterDataEditorEligible(
  { project, catalog }: AskedProject,
  { canonicalType, resolved }: Pick<CompiledSnapshot, 'canonicalType' | 'resolved'>,
): boolean {
  if (canonicalType === undefined) return false
  const properties = resolved.effectiveProperties.ordered.filter(({ id }) => id !== RESERVED_ID)
  const replaced = projectTargets(project).get(PackageTypeKey.toKeyString(canonicalType))?.replaced
  const isWritten = properties.some(({ id, bindingHint }) => bindingHint !== 'userData' && !replaced?.has(id))
  if (isWritten || properties.length === 0) return true
  const rowSource = RowSourceCoordinate.key({ kind: 'ordinary', type: canonicalType })
  return (
    propertyReadersOf(project, catalog).readsRowsOf(rowSource) ||
    mountedTypesOf(project).has(PackageTypeKey.toKeyString(canonicalType)) ||
    Array.from(project).some((pkg) => storesRowsOf(pkg, canonicalType))
  )
}

const mountedTypes = new WeakMap<ProjectStructure, ReadonlySet<string>>()

/** The types for each row of which a resource is written. */
const mountedTypesOf = (project: Project): ReadonlySet<string> =>
  cachedCompute(mountedTypes, project.structure, () => {
    const types = Array.from(project).flatMap(({ id }) => {
      const bound = requirePackage(project, id)
      return Array.from(bound.pkg.masterDataResources).flatMap((resource) => {
        const mountPath = bound.resolveEffectiveMountPath(resource)
        return (mountPath && bound.resolveMountPathToTypeResolution(mountPath)?.resolution.canonicalType) ?? []
      })
    })
    return new Set(types.map(PackageTypeKey.toKeyString))
  })

/** The declarations of a package whose tables are listed, in their order. */
export function listedDeclarations({ project, catalog }: AskedProject, pkg: Package): readonly CompiledSnapshot[] {
  const second = new Set(
    project.typeIndex.duplicateCanonicalOverlaysOf(pkg).map(({ duplicateOverlayId }) => duplicateOverlayId),
  )
  const registry = new CanonicalTypeRegistry(project, canonicalTypesOf(project.structure, catalog))
  return Array.from(projectSnapshotReaderFor(project).getCompiledSnapshots(pkg).values()).filter((snapshot) => {
    const { id, canonicalType, resolved } = snapshot
    if (second.has(id) || canonicalType === undefined) return false
    if (!isMasterDataEditorEligible({ project, catalog }, snapshot)) return false
    const emitter = registry.lookupCanonicalEmitter(pkg.id, resolved.name)
    // Of declarations without rows, the one that gives the type its class stands for all.
    return storesRowsOf(pkg, canonicalType) || emitter === undefined || emitter.emitterPackageId === pkg.id
  })
}

/** Types that a package writes rows of without declaring them, in the order in which it stores them. */
export function undeclaredRowTypes(project: Project, pkg: Package): readonly PackageTypeKey[] {
  const types = PackageTypeKey.distinct([...pkg.authoredInstances.types, ...pkg.overlayInstances.types])
  return types.filter((type) => project.typeIndex.declarationsOfRoot(pkg, type).length === 0)
}
