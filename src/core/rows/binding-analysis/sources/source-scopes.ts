import { type BindingSource, isDependencyResource } from '#core/model/bindings/binding-source.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { SourceProviderIssue } from './source-issues.ts'

/** A package that the scopes of a source visit, with the first scope that is meant there. */
type VisitedScope = { readonly pkg: Package; readonly scopeStart: number }

export type BindingSourceScopes = {
  /** Provides the property. */
  readonly pkg: Package
  /** The package that holds the binding first. */
  readonly scopes: readonly [VisitedScope, ...VisitedScope[]]
}

/** A scope names a package that is no direct dependency of the one before it. */
export type UnreachedScope = { readonly scopes: BindingSourceScopes['scopes']; readonly packageId: PackageId }

/** Follows the scopes of a source from package to package; parents stay inside theirs. */
export function resolveBindingSourceScopes(
  source: BindingSource,
  { pkg, project }: Pick<ProjectPackage, 'pkg' | 'project'>,
  scopeStart = 0,
): Result<BindingSourceScopes, UnreachedScope> {
  let walk: BindingSourceScopes = { pkg, scopes: [{ pkg, scopeStart }] }
  for (const [index, scope] of source.scopes.entries()) {
    if (index < scopeStart || !isDependencyResource(scope)) continue
    const dependency = project.dependencyGraph.getDependencyPackages(walk.pkg).get(scope.sourcePackageId)
    if (dependency === undefined) return Result.failure({ scopes: walk.scopes, packageId: scope.sourcePackageId })
    walk = { pkg: dependency, scopes: [...walk.scopes, { pkg: dependency, scopeStart: index + 1 }] }
  }
  return Result.success(walk)
}

type MasterDataLookup = { readonly get: (id: MasterDataResourceId) => MasterDataResource | undefined }

const readsLocalType = (mount: MountPath): boolean => MountPath.typeRoute(mount).kind === 'local'

/** Whether the last parent that a source names can give the rows that the source reads. */
export function checkBindingSourceProvider(
  { scopes, terminal }: BindingSource,
  parents: MasterDataLookup,
  scopeStart = 0,
): SourceProviderIssue | undefined {
  let parent: MasterDataResource | undefined
  for (const scope of scopes.slice(scopeStart)) {
    // Another package answers for its own resources.
    if (scope.kind === 'dependencyResource') return undefined
    const { parentResourceId } = scope
    parent = parents.get(parentResourceId)
    if (parent === undefined) return { code: 'bindingParentResourceNotFound', parentResourceId }
  }
  if (parent === undefined) return undefined
  const { id: parentResourceId, ownMountPath: actualMount } = parent
  const expectedMount =
    terminal.kind === 'direct' && readsLocalType(terminal.mountPath) ? terminal.mountPath : undefined
  if (actualMount === undefined) return { code: 'bindingParentMissingMountPath', parentResourceId, expectedMount }
  if (!readsLocalType(actualMount)) {
    return { code: 'bindingParentNonLocalMountPath', parentResourceId, expectedMount }
  }
  if (expectedMount === undefined || MountPath.equals(actualMount, expectedMount)) return undefined
  if (MountPath.isInlineElement(actualMount) || MountPath.isInlineElement(expectedMount)) return undefined
  return { code: 'bindingParentMountTypeMismatch', parentResourceId, actualMount, expectedMount }
}

/** A resource among those of its package; an editor may pass others than the stored ones. */
export type ReachedResource = {
  readonly resource: MasterDataResource | UserDataResource
  readonly bound: ProjectPackage
  readonly masterDataResources: MasterDataResourceCollection
}

/** The resource to which the scopes lead from `start`; nothing when one on the way is gone. */
export function resolveBindingSourceResource(
  source: BindingSource,
  start: ReachedResource,
  { scopes: [{ scopeStart }, ...dependencies] }: BindingSourceScopes,
): ReachedResource | undefined {
  const nextPackages = dependencies.values()
  let reached = start
  for (const scope of source.scopes.slice(scopeStart)) {
    let { bound, masterDataResources } = reached
    if (scope.kind === 'dependencyResource') {
      const next = nextPackages.next().value
      if (next === undefined) return undefined
      bound = bound.withPackage(next.pkg)
      masterDataResources = next.pkg.masterDataResources
    }
    const resource =
      scope.kind === 'parent'
        ? masterDataResources.get(scope.parentResourceId)
        : scope.resourceKind === 'masterData'
          ? masterDataResources.get(scope.resourceId)
          : bound.pkg.userDataResources.get(scope.resourceId)
    if (resource === undefined) return undefined
    reached = { resource, bound, masterDataResources }
  }
  return reached
}

/** The rows that the resource reads, its own or those that it takes over. */
export const effectiveMountOf = ({ resource, bound, masterDataResources }: ReachedResource): MountPath | undefined =>
  isUserDataResource(resource)
    ? resolveUserDataMountContext(bound.pkg.structure, resource).effectiveTypeMount
    : masterDataResources.resolveEffectiveMountPath(resource)

/** The resource whose rows a source reads through its parents; nothing for the own rows of the resource. */
export function resolveParentScopeAncestor({
  source: { scopes },
  masterDataResources,
}: {
  readonly source: BindingSource
  /** Of the package that holds the source. */
  readonly masterDataResources: MasterDataLookup
}): Result<MasterDataResource | undefined, SourceProviderIssue> {
  let ancestor: MasterDataResource | undefined
  for (const scope of scopes) {
    if (scope.kind === 'dependencyResource') break
    const { parentResourceId } = scope
    ancestor = masterDataResources.get(parentResourceId)
    if (ancestor === undefined) return Result.failure({ code: 'bindingParentResourceNotFound', parentResourceId })
  }
  return Result.success(ancestor)
}
