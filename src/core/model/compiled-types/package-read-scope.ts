/*
 * Bundles what is needed to read one package and turns mount paths into compiled types or inline
 * lists. The bound package resolves a mount first; for a domain type the result names a package
 * and a declaration, whose snapshot the reader then supplies. An inline list is resolved to a site
 * instead, and its host's snapshot is fetched just for the projection. A mount that cannot be
 * resolved gives `undefined`, except in the projection, which tells the failure.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import {
  type InlineElementSite,
  type MountResolution,
  mountedSiteEffectiveProperties,
} from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import type { InlineElementSiteFailure, ProjectPackage } from '#core/model/project/project-package.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import type { InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { CompiledSnapshot, SnapshotReader } from './compiled-snapshot.ts'

/** All that checks of one package read. */
export type PackageReadScope = {
  readonly pkg: Package
  readonly project: Project
  /**
   * Must belong to the same package as `pkg`, because mounts are resolved through it;
   * `withPackage` replaces both at once.
   */
  readonly bound: ProjectPackage
  readonly snapshotReader: SnapshotReader
  readonly catalog?: Catalog
}

/** What bindings read at a mount. */
type MountPropertyContext = { readonly effectiveProperties: EffectiveProperties } & (
  | { readonly kind: 'domainType'; readonly snapshot: CompiledSnapshot }
  | { readonly kind: 'inlineElement'; readonly site: InlineElementSite }
)

/** An inline list with the compiled type in whose rows it stands. */
type InlineElementProjection = Pick<InlineElementSite, 'schema' | 'declaringHost' | 'propertyPath'> & {
  readonly host: CompiledSnapshot
  /** The package that declares the host. */
  readonly mountedPackage: Package
}

export const PackageReadScope = {
  of: (bound: ProjectPackage, snapshotReader: SnapshotReader, catalog?: Catalog): PackageReadScope => ({
    pkg: bound.pkg,
    project: bound.project,
    bound,
    snapshotReader,
    catalog,
  }),

  // Gives back the same scope when the catalog is already this one, so an unchanged scope keeps
  // its identity.
  withCatalog: (scope: PackageReadScope, catalog: Catalog | undefined): PackageReadScope =>
    withMembers(scope, { catalog }),

  /** Another package of the same project. */
  withPackage: (scope: PackageReadScope, pkg: Package): PackageReadScope =>
    withMembers(scope, { pkg, bound: scope.bound.withPackage(pkg) }),
}

/** Nothing for an inline list. */
export function resolveMountPathToSnapshot(
  scope: PackageReadScope,
  mountPath: MountPath,
): CompiledSnapshot | undefined {
  const mounted = scope.bound.resolveMountPathToTypeResolution(mountPath)
  return mounted && snapshotOf(scope, mounted)
}

export function resolveMountPathToPropertyContext(
  scope: PackageReadScope,
  mountPath: MountPath,
): MountPropertyContext | undefined {
  if (mountPath.kind === 'inlineElement') {
    // The reason for a failure is dropped here; `resolveInlineElementProjection` keeps it.
    const site = Result.valueOrUndefined(scope.bound.resolveInlineElementSite(mountPath))
    return site && { kind: 'inlineElement', site, effectiveProperties: mountedSiteEffectiveProperties(site) }
  }
  const snapshot = resolveMountPathToSnapshot(scope, mountPath)
  return snapshot && { kind: 'domainType', snapshot, effectiveProperties: snapshot.resolved.effectiveProperties }
}

export function resolveInlineElementProjection(
  scope: PackageReadScope,
  mountPath: InlineElementMountPath,
): Result<InlineElementProjection, InlineElementSiteFailure> {
  return Result.flatMap(scope.bound.resolveInlineElementSite(mountPath), (site) => {
    const host = snapshotOf(scope, site.host)
    // The site can be resolved while the reader has no snapshot of its host, so this case needs a
    // failure of its own.
    if (host === undefined) return Result.failure({ kind: 'hostUnavailable' })
    const { schema, declaringHost, propertyPath } = site
    return Result.success({ schema, declaringHost, propertyPath, host, mountedPackage: site.host.mountedPackage })
  })
}

/**
 * Asks with the package in which the mount was resolved, not with that of the scope. `base.Item`
 * read from `event` must be looked up in `base`, as both packages have a type with the id
 * `dt_Item`.
 */
const snapshotOf = (
  { snapshotReader }: PackageReadScope,
  { resolution, mountedPackage }: MountResolution,
): CompiledSnapshot | undefined =>
  snapshotReader.getCompiledSnapshotById(mountedPackage, resolution.declaration.domainTypeId)
