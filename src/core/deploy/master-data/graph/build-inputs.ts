/*
 * Gathers what the build of one namespace reads: the root, the resources from the root downwards,
 * and the scope in which types and models are looked up. Preparing the inputs checks the root
 * first, then collects its subtree and makes the scope; the scope can also be made by itself,
 * without a root.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** All that the build of a package reads. */
export type BuildScope = PackageReadScope & { readonly catalog: Catalog }

export type MasterDataRoot = {
  readonly pkg: Package
  readonly rootResourceId: MasterDataResourceId
  readonly project: Project
  readonly catalog: Catalog
}

export type MasterDataBuildInputs = {
  readonly validRoot: MasterDataResource
  /** The root, then all below it, depth first. */
  readonly filteredResources: MasterDataResourceCollection
  readonly scope: BuildScope
}

export function prepareMasterDataBuildInputs(root: MasterDataRoot): MasterDataBuildInputs {
  const { pkg, rootResourceId } = root
  const validRoot = pkg.masterDataResources.get(rootResourceId)
  // One test covers two faults, as a resource that is not there has no parent kind either; the
  // message tells them apart. Callers have to pass the id of a root, since anything else is a
  // broken invariant and not a refusal.
  if (validRoot?.parent.kind !== 'root') {
    return invariantViolation(
      `Invariant violation: the build root '${rootResourceId}' is ${validRoot ? 'below another resource' : 'not in the package'}`,
    )
  }
  const { subtree } = bindMasterDataResource(pkg.structure, validRoot)
  return {
    validRoot,
    filteredResources: Result.unwrapInvariant(
      MasterDataResourceCollection.from(subtree.map(({ resource }) => resource)),
      'the resources of a package have ids of their own',
    ),
    scope: buildScopeOf(root),
  }
}

export function buildScopeOf({ pkg, project, catalog }: Omit<MasterDataRoot, 'rootResourceId'>): BuildScope {
  // Project and package are both taken from this revision below; of the arguments, only the
  // catalog is still used.
  const revision = requirePackageRevision(project, pkg)
  const scope = DomainTypeSnapshotReader.forStructure(revision.project).scopeFor(revision.pkg)
  return { ...PackageReadScope.withCatalog(scope, catalog), catalog }
}
