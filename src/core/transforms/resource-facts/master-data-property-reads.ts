import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { iterateMasterDataReads, readOf } from '#core/rows/binding-access/binding-reads.ts'
import { collectMountScopeRefs } from '#core/rows/row-scopes/mount-scope-references.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/**
 * Tells whether master data of the packages reads a property of a type. A read counts too when nobody can tell whose
 * rows it means, as behind a mount that is gone.
 */
export function masterDataPropertyReads(
  project: Project,
  type: PackageTypeKey,
  packages: readonly Package[],
): (property: Pick<DomainTypeProperty, 'id'>) => boolean {
  const reads = packages.map(({ id }) => propertyReadsOf(requirePackage(project, id)))
  const typeKey = PackageTypeKey.toKeyString(type)
  const declared = project.typeIndex.declarationsOfCanonicalType(type).map(({ domainType }) => domainType.id)
  const typeIds = new Set([type.domainTypeId, ...declared])
  return ({ id }) =>
    reads.some(
      ({ byType, byLostType, anywhere }) =>
        anywhere.has(id) ||
        byType.get(typeKey)?.has(id) === true ||
        Array.from(typeIds).some((typeId) => byLostType.get(typeId)?.has(id)),
    )
}

type PropertyReads = {
  readonly byType: ReadonlyMap<string, ReadonlySet<string>>
  /** Through mounts that lead nowhere. */
  readonly byLostType: ReadonlyMap<DomainTypeId, ReadonlySet<string>>
  /** At mounts that nobody knows. */
  readonly anywhere: ReadonlySet<string>
}

const readsOfStructure = new WeakMap<ProjectStructure, Map<PackageId, PropertyReads>>()

const propertyReadsOf = (bound: ProjectPackage): PropertyReads =>
  cachedComputeTwoLevel(readsOfStructure, bound.project.structure, bound.pkg.id, () => {
    const reads = new PropertyReadCollector()
    for (const resource of bound.pkg.masterDataResources) collectReads(reads, bound, resource)
    return reads
  })

class PropertyReadCollector implements PropertyReads {
  readonly byType = new Map<string, Set<string>>()
  readonly byLostType = new Map<DomainTypeId, Set<string>>()
  readonly anywhere = new Set<string>()

  add(bound: ProjectPackage, mount: MountPath | undefined, propertyId: string): void {
    if (mount === undefined) {
      this.anywhere.add(propertyId)
      return
    }
    const route = MountPath.typeRoute(mount)
    // The elements of a list stand in a property of their host rows.
    const readId = mount.kind === 'inlineElement' ? mount.propertyPath[0] : propertyId
    const type = bound.resolveMountPathToTypeResolution(route)?.resolution.canonicalType
    const reads =
      type === undefined
        ? cachedCompute(this.byLostType, route.typeId, () => new Set<string>())
        : cachedCompute(this.byType, PackageTypeKey.toKeyString(type), () => new Set<string>())
    reads.add(readId)
  }
}

function collectReads(reads: PropertyReadCollector, bound: ProjectPackage, resource: MasterDataResource): void {
  const ownMount = bound.resolveEffectiveMountPath(resource)
  if (ownMount?.kind === 'inlineElement') reads.add(bound, ownMount, ownMount.propertyPath[0])
  for (const { sourcePackage, touches } of iterateMasterDataReads(resource, readOf(bound, resource))) {
    const source = sourcePackage && bound.withPackage(sourcePackage)
    for (const { mountPath, propertyId } of touches) {
      reads.add(source ?? bound, source && mountPath, propertyId)
    }
  }
  collectScopeReads(reads, bound, resource)
  const programs = MasterDataResource.programScopes(resource).map(({ program }) => materializedRequestBindings(program))
  for (const expression of [resource.declaredBindings, ...programs].flatMap((scope) =>
    scope.filterByKind('expression'),
  )) {
    for (const { selector, propertyArgument } of ExpressionText.calls(expression)) {
      const mount = selector?.kind === 'ordinary' ? MountPath.local(selector.typeId) : selector?.mount
      reads.add(bound, mount, propertyArgument)
    }
  }
}

/** References that decide below which parent rows a row stands. */
function collectScopeReads(reads: PropertyReadCollector, bound: ProjectPackage, resource: MasterDataResource): void {
  const fanout = MasterDataRowSelection.fanoutOf(resource.rowSelection)
  if (fanout !== undefined) reads.add(bound, MountPath.local(fanout.childDomainTypeId), fanout.fkPropertyId)
  const scope = collectMountScopeRefs(bound, undefined, resource)
  if (scope === undefined) return
  for (const { direction, ancestor, property } of [...scope.refs, ...scope.ambiguousRefs]) {
    const holder = direction === 'childRefToAncestor' ? resource : ancestor.resource
    reads.add(bound, bound.resolveEffectiveMountPath(holder), property.id)
  }
  const { unresolvedExplicitScope: lost } = scope
  if (lost !== undefined) reads.add(bound, lost.ownerMountPath, lost.propertyId)
}
