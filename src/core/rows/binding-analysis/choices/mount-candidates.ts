import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import {
  type ProjectPackage,
  type ResourceTarget,
  requirePackageRevision,
} from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

type PackageInProject = { readonly pkg: Package; readonly project: Project }

/** A resource of another package that a package may refer to. */
export type ReferenceableResource = ResourceTarget & {
  /** The direct dependency through which the package of the resource is reached; absent when it is one itself. */
  readonly reachedThrough?: Package
}

/** Those of direct dependencies first. The package may be a draft. */
export function referenceableDependencyResources({ pkg, project }: PackageInProject): readonly ReferenceableResource[] {
  const { dependencyGraph } = requirePackageRevision(project, pkg).project
  const direct = [...dependencyGraph.getDependencyPackages(pkg).values()].filter((dependency) => dependency !== pkg)
  const seen = new Set([pkg, ...direct])
  const transitive = direct.flatMap((reachedThrough) => {
    const found: Package[] = [reachedThrough]
    // The list grows while it is walked, which makes the walk go breadth first.
    for (const next of found) {
      for (const dependency of dependencyGraph.getDependencyPackages(next).values()) {
        if (seen.has(dependency)) continue
        seen.add(dependency)
        found.push(dependency)
      }
    }
    return found.slice(1).flatMap((found) => resourcesOf(found).map((target) => ({ ...target, reachedThrough })))
  })
  return [...direct.flatMap(resourcesOf), ...transitive]
}

const resourcesOf = (pkg: Package): readonly ResourceTarget[] => [
  ...pkg.masterDataResources.toArray().map((resource) => ({ kind: 'masterData' as const, resource, pkg })),
  ...pkg.userDataResources.toArray().map((resource) => ({ kind: 'userData' as const, resource, pkg })),
]

export type MountCandidates = {
  readonly externalResources: readonly ExternalResourceRef[]
  /** Several packages have a resource of that id, so that a mount cannot name it. */
  readonly ambiguousResourceIds: readonly MasterDataResourceId[]
}

/** Master data resources of dependencies, and those that their transforms bring along, as far as an id names them. */
export function collectMountCandidateExternalResources({ pkg, project }: PackageInProject): MountCandidates {
  const bound = requirePackageRevision(project, pkg)
  const candidates = new Map<string, { readonly pkg: Package; readonly id: MasterDataResourceId }>()
  for (const dependency of bound.project.dependencyGraph.getDependencyPackages(pkg).values()) {
    const owned = dependency.masterDataResources.toArray().map(({ id }) => ({ pkg: dependency, id }))
    for (const candidate of [...owned, ...importedMasterData(bound.withPackage(dependency))]) {
      const key = ExternalResourceRef.masterDataKey(candidate.pkg.id, candidate.id)
      if (!candidates.has(key)) candidates.set(key, candidate)
    }
  }
  const externalResources: ExternalResourceRef[] = []
  const ambiguousResourceIds = new Set<MasterDataResourceId>()
  for (const { pkg: owner, id } of candidates.values()) {
    const meant = bound.resolveMasterDataResourceId(id)
    if (meant.kind === 'ambiguous') ambiguousResourceIds.add(id)
    else if (meant.kind === 'masterData' && meant.pkg === owner) {
      externalResources.push(ExternalResourceRef.masterData(owner.id, id))
    }
  }
  return { externalResources, ambiguousResourceIds: [...ambiguousResourceIds] }
}

const importedMasterData = (bound: ProjectPackage) =>
  bound.pkg.actionTransforms
    .toArray()
    .flatMap(({ importedResourceRefs }) => importedResourceRefs)
    .flatMap((ref) => {
      const target = bound.resolveResourceRef(ref)
      return target?.kind === 'masterData' ? [{ pkg: target.pkg, id: target.resource.id }] : []
    })
