import type { Catalog } from '#core/catalog/catalog.ts'
import {
  bindMasterDataResource,
  type RowScopeAncestor,
  type RowScopeAncestry,
} from '#core/model/bound-resources/bound-resources.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

export type ScopingAncestor = RowScopeAncestor & { readonly site: MountedSite }

/** What the choice of a resource's rows can depend on, with the rows that each mount reads. */
export type RowScopeAncestryView = Pick<RowScopeAncestry, 'crossesFanout' | 'end'> & {
  readonly mount: MountPath
  /** Absent when the resource's own mount does not resolve. */
  readonly site?: MountedSite
  /** Nearest first, without those whose mount does not resolve. */
  readonly ancestors: readonly ScopingAncestor[]
  readonly unresolvedAncestorMountPaths: readonly MountPath[]
}

/** Nothing for a resource that reads no rows. */
export function resolveRowScopeAncestry(
  bound: ProjectPackage,
  resource: MasterDataResource,
): RowScopeAncestryView | undefined {
  const { mount, crossesFanout, end, ...ancestry } = bindMasterDataResource(
    bound.pkg.structure,
    resource,
  ).rowScopeAncestry
  if (mount === undefined) return undefined
  const ancestors: ScopingAncestor[] = []
  const unresolvedAncestorMountPaths: MountPath[] = []
  for (const ancestor of ancestry.ancestors) {
    const site = bound.resolveMountPathToSite(ancestor.mount)
    if (site === undefined) unresolvedAncestorMountPaths.push(ancestor.mount)
    else ancestors.push({ ...ancestor, site })
  }
  const site = bound.resolveMountPathToSite(mount)
  return { mount, site, ancestors, unresolvedAncestorMountPaths, crossesFanout, end }
}

/**
 * The ancestors between which the choice is made. One on the root model of its service holds a single namespace, so
 * that it pairs with no rows; only who asks about that very ancestor takes it in.
 */
export const scopingAncestorsOf = (
  { ancestors }: RowScopeAncestryView,
  catalog: Catalog,
  askedId?: MasterDataResourceId,
): readonly ScopingAncestor[] =>
  ancestors.filter(({ resource }) => resource.id === askedId || !catalog.isRootModel(resource.location))
