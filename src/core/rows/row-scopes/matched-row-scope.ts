/*
 * Turns the scope that an author wrote down, which holds just ids and a direction, into the sites
 * and the property it refers to. `resolveMasterDataRowScope` settles a missing scope and `allRows`
 * at once; a matched one needs the chain of ancestors, in which `matchSelection` finds the chosen
 * resource, reads both sites and has the reference resolved. The first step that fails ends the
 * path with its `RowScopeIssue`.
 */
import { RowScopeAncestry } from '#core/model/bound-resources/bound-resources.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { AuthoredRowScope, MatchedRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { RowScopeIssue } from './row-scope-issue.ts'
import { type RowScopeRelation, resolveMasterDataRowScopeRelation } from './row-scope-relation.ts'

/** A selection with the mounts and the reference that it means. An inferred one holds only its direction. */
export type MatchedRowScope<Selection extends Pick<MatchedRowSelection, 'direction'> = MatchedRowSelection> =
  RowScopeRelation & {
    readonly kind: 'matched'
    readonly selection: Selection
    readonly ancestorResource: MasterDataResource
  }

export type RowScopeContext = {
  /** Whose rows are chosen. */
  readonly resource: MasterDataResource
  readonly bound: ProjectPackage
  /** Sites that a build has chosen for resources already. */
  readonly selectedViews?: ReadonlyMap<MasterDataResourceId, MountedSite>
}

/**
 * `unauthored` is kept apart from `allRows` so that a caller can still infer a scope where nobody
 * chose one.
 */
export type ResolvedRowScope = { readonly kind: 'allRows' | 'unauthored' } | MatchedRowScope

/** The scope that the author of a resource chose, as far as it still means something. */
export function resolveMasterDataRowScope({
  rowScope,
  ...context
}: RowScopeContext & { readonly rowScope: AuthoredRowScope | undefined }): Result<ResolvedRowScope, RowScopeIssue> {
  if (rowScope === undefined) return Result.success({ kind: 'unauthored' })
  // The ancestors are not looked at here, so this succeeds even where the chain above is broken.
  if (rowScope.kind === 'allRows') return Result.success({ kind: 'allRows' })
  return Result.flatMap(masterDataAncestorChain(context), (chain) => matchSelection(context, chain, rowScope))
}

/** All resources above, nearest first. */
export function masterDataAncestorChain({
  bound,
  resource,
}: Pick<RowScopeContext, 'bound' | 'resource'>): Result<readonly MasterDataResource[], RowScopeIssue> {
  const { ancestors, end } = ancestorsOf(bound.pkg.masterDataResources, resource)
  // The chain has to reach the root. A cycle or a gap further up fails the whole, even if the
  // chosen ancestor stands below it.
  if (end.kind === 'root') return Result.success(ancestors)
  return Result.failure({ kind: end.kind === 'cycle' ? 'ancestorCycle' : 'ancestorMissing' })
}

export function matchSelection(
  context: RowScopeContext,
  ancestorChain: readonly MasterDataResource[],
  selection: MatchedRowSelection,
): Result<MatchedRowScope, RowScopeIssue> {
  // A resource that exists but stands elsewhere is not found: below `Shops` alone, a selection of
  // `Sets` gives `ancestorNotInChain`.
  const ancestorResource = ancestorChain.find(({ id }) => id === selection.ancestorResourceId)
  if (ancestorResource === undefined) return Result.failure({ kind: 'ancestorNotInChain' })
  // This must precede `readSite`, which goes by the effective mount path and so could take a mount
  // from further up for the ancestor's own.
  if (!ancestorSuppliesRow(ancestorResource)) return Result.failure({ kind: 'ancestorMountUnavailable' })
  // If both sites are missing, the issue names the child, as in `ancestorRowRule`.
  const child = readSite(context, context.resource)
  if (child === undefined) return Result.failure({ kind: 'childMountUnavailable' })
  const ancestor = readSite(context, ancestorResource)
  if (ancestor === undefined) return Result.failure({ kind: 'ancestorMountUnavailable' })
  const { direction, propertyId } = selection
  return Result.map(
    resolveMasterDataRowScopeRelation({ bound: context.bound, child, ancestor, direction, propertyId }),
    (relation) => ({ kind: 'matched', selection, ancestorResource, ...relation }),
  )
}

/** The rows that a resource reads in this context. */
export function readSite(
  { bound, selectedViews }: RowScopeContext,
  resource: MasterDataResource,
): MountedSite | undefined {
  const mountPath = bound.resolveEffectiveMountPath(resource)
  // A site that was already chosen wins over the one to which the mount path leads.
  return selectedViews?.get(resource.id) ?? (mountPath && bound.resolveMountPathToSite(mountPath))
}

export const ancestorSuppliesRow = (ancestor: MasterDataResource): boolean =>
  RowScopeAncestry.axisOf(ancestor) !== undefined
