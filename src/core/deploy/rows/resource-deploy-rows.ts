/*
 * Finds the rows as they are sent, either for one mounted list or for one master data resource,
 * and keeps each answer for as long as its project revision lives. The two exports treat failure
 * differently: the list hands back an error that says why, while the resource folds every failure
 * into a single `unavailable`. Because projects are compared by identity, an edited project starts
 * without answers.
 */
import type { BoundMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import {
  cachedComputeTwoLevel,
  cachedComputeWeakChain,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { deployInstanceResolverFor, scopedResolver } from './deploy-instance-resolver.ts'
import { isResolvedRowSource } from './deploy-row-sources.ts'
import type { OwnedDeploySource, ResourceDeployRows, ScopedDeployRowSource } from './deploy-row-types.ts'

type OwnedMountRows = Result<ScopedDeployRowSource<OwnedDeploySource>, ApplicationError>

/**
 * Failures are kept as well as rows. This is sound because the project is part of the key, and a
 * repaired project is another object.
 */
const ownedRowsOfProject = new WeakMap<Project, Map<string, OwnedMountRows>>()

/** The elements of a mounted list as they are sent. Reads no other rows than those that hold them. */
export const ownedMountDeployRows = (pkg: Package, project: Project, mount: InlineElementMountPath): OwnedMountRows => {
  const revision = requirePackageRevision(project, pkg)
  const mountKey = MountPath.toResolutionKey(mount)
  // Encoding the pair as JSON keeps package id and mount key apart, so no two pairs can run
  // together into one text.
  return cachedComputeTwoLevel(ownedRowsOfProject, revision.project, JSON.stringify([pkg.id, mountKey]), () => {
    const resolver = scopedResolver(revision.pkg, revision.project, { kind: 'ownedMount', mount })
    // A failure to build the resolver passes through as it is. Only a failure to find the source
    // is turned into a validation error, with the kind of the original failure kept as `reason`.
    if (resolver.kind === 'failure') return resolver
    return Result.mapError(resolver.value.resolveOwnedSource(mount), ({ kind: reason }) =>
      typedValidationError({
        field: 'mountPath',
        code: 'hostMapping.rowSourceUnresolved',
        context: { mount: mountKey, reason },
      }),
    )
  })
}

type ResourceInPackage = Pick<BoundMasterDataResource, 'packageId' | 'resource'>

/**
 * The resource itself is in the key, not its id, so a draft with the id of a stored resource gets
 * an answer of its own.
 */
const rowsOfResources = new WeakChainCache<ResourceDeployRows>()

/** The rows that a resource reads, as they are sent. */
export const resourceScopedDeployRows = (project: Project, place: ResourceInPackage): ResourceDeployRows =>
  cachedComputeWeakChain(rowsOfResources, [project, place.resource], place.packageId, () => readRows(project, place))

function readRows(project: Project, { packageId, resource }: ResourceInPackage): ResourceDeployRows {
  // Every early exit below returns this same value, which does not say which step failed.
  const unavailable: ResourceDeployRows = { kind: 'unavailable', project, resource }
  const pkg = project.getPackage(packageId)
  const mount = pkg?.masterDataResources.resolveEffectiveMountPath(resource)
  if (pkg === undefined || mount === undefined) return unavailable
  const resolver = deployInstanceResolverFor(pkg, project)
  if (resolver.kind === 'failure') return unavailable
  // Elements of a list are found through the mount that owns them; other mounts go through the
  // declaration of their type.
  if (mount.kind === 'inlineElement') {
    const owned = resolver.value.resolveOwnedSource(mount)
    if (owned.kind === 'failure') return unavailable
    return { kind: 'available', project, resource, root: owned.value.source.root, source: owned.value }
  }
  const mounted = requirePackage(project, packageId).resolveMountPathToTypeResolution(mount)
  // The declaration names its own package, so a type that another package declares is found as
  // well.
  const scoped = mounted && resolver.value.scopedRowSourceAt(mounted.resolution.declaration)
  // A source that is found but not resolved counts as unavailable, so a caller never takes it for
  // a type without rows.
  if (scoped === undefined || !isResolvedRowSource(scoped)) return unavailable
  return { kind: 'available', project, resource, root: scoped.source.root, source: scoped }
}
