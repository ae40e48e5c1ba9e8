import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

type PackageInProject = { readonly pkg: Package; readonly project: Project }

type MountCandidates = {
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
