/*
 * Gathers the references that connect a resource with its ancestors, together with what could not
 * be resolved on the way. An authored scope takes its own path and yields at most one reference;
 * otherwise the planned selectors are sorted into references and flags. Unlike `ancestorRowRule`,
 * which lets the first selector decide about one ancestor, this collects from all selectors.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import {
  type AuthoredRowScope,
  MasterDataRowSelection,
  type MatchedRowScopeDirection,
  type MatchedRowSelection,
} from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { resolveMasterDataRowScope } from './matched-row-scope.ts'
import { type RowScopeAncestryView, resolveRowScopeAncestry, scopingAncestorsOf } from './row-scope-ancestry.ts'
import { planRowScopeSelectors } from './scope-selectors.ts'

export type MountScopeAncestor = { readonly resource: MasterDataResource; readonly site: MountedSite }

/**
 * The direction also tells where `property` stands: on the type of the child for
 * `childRefToAncestor`, on that of the ancestor for `ancestorRefToChild`.
 */
export type MountScopeRef = {
  readonly direction: MatchedRowScopeDirection
  readonly ancestor: MountScopeAncestor
  readonly property: DomainTypeProperty
}

/** The references by which the rows of a resource find those of its ancestors. */
export type MountScopeRefs = {
  readonly refs: readonly MountScopeRef[]
  /** One entry for each of several references that compete. */
  readonly ambiguousRefs: readonly MountScopeRef[]
  /** Those that were asked, nearest first. */
  readonly ancestors: readonly MountScopeAncestor[]
  /**
   * Besides mounts that do not resolve, this holds those that were left out for want of a catalog.
   */
  readonly unresolvedAncestorMountPaths: readonly MountPath[]
  /** The rows of the resource, or the target of a reference, are not known. */
  readonly childUnresolved: boolean
  /** The author's choice means nothing any more; the mount is that of the resource with the reference. */
  readonly unresolvedExplicitScope?: { readonly propertyId: PropertyId; readonly ownerMountPath?: MountPath }
}

/**
 * Shared by several results, which spread it and replace single fields; it must not be changed
 * itself.
 */
const NO_REFS: MountScopeRefs = {
  refs: [],
  ambiguousRefs: [],
  ancestors: [],
  unresolvedAncestorMountPaths: [],
  childUnresolved: false,
}

/** Nothing for a resource without authored scope that has no mount of its own. */
export function collectMountScopeRefs(
  bound: ProjectPackage,
  catalog: Catalog | undefined,
  resource: MasterDataResource,
): MountScopeRefs | undefined {
  const authored = MasterDataRowSelection.scopeOf(resource.rowSelection)
  // An authored scope needs neither a catalog nor a mount of the resource's own, so it is handled
  // before both are asked for.
  if (authored !== undefined) return collectExplicitScopeRefs(bound, resource, authored)
  const ancestry = resource.ownMountPath && resolveRowScopeAncestry(bound, resource)
  if (ancestry === undefined) return undefined
  const ancestors = catalog ? scopingAncestorsOf(ancestry, catalog) : ancestorsBelowRoots(ancestry)
  // With a catalog, ancestors that `scopingAncestorsOf` drops are not reported, as it is then
  // known that they do not matter.
  const leftOut = catalog ? [] : ancestry.ancestors.filter((ancestor) => !ancestors.includes(ancestor))
  const { selectors, ambiguous } = planRowScopeSelectors({
    bound,
    ancestorsNearestFirst: ancestors,
    childShape: ancestry.site && mountScopeShapeOf(ancestry.site),
    ancestorShape: ({ site }) => mountScopeShapeOf(site),
  })
  const refs: MountScopeRef[] = []
  let childUnresolved = false
  // The loop does not stop at an unresolved selector, so `refs` can have entries while
  // `childUnresolved` is true.
  for (const selector of selectors) {
    switch (selector.kind) {
      case 'childRefToAncestor':
      case 'ancestorRefToChild':
        refs.push({ direction: selector.kind, ancestor: selector.ancestor, property: selector.property })
        break
      case 'childUnresolved':
      case 'referenceUnresolved':
        childUnresolved = true
        break
      // These connect the rows without any property, so empty `refs` do not mean that the rows are
      // unconnected.
      case 'sameTypeAncestor':
      case 'ancestorElementHost':
        break
      default:
        assertNever(selector)
    }
  }
  // Each ambiguous group is spread out: for `shop` and `rival`, which both lead to `Shops`, one
  // group becomes two entries.
  return {
    refs,
    ambiguousRefs: ambiguous.flatMap(({ direction, ancestor, properties }) =>
      properties.map((property) => ({ direction, ancestor, property })),
    ),
    ancestors,
    unresolvedAncestorMountPaths: [...ancestry.unresolvedAncestorMountPaths, ...leftOut.map(({ mount }) => mount)],
    childUnresolved,
  }
}

/** Without a catalog, any resource at the top could be on the root model of its service. */
const ancestorsBelowRoots = ({ ancestors }: RowScopeAncestryView) =>
  ancestors.filter(({ resource }) => resource.parent.kind !== 'root')

function collectExplicitScopeRefs(
  bound: ProjectPackage,
  resource: MasterDataResource,
  rowScope: AuthoredRowScope,
): MountScopeRefs {
  // This result is empty but not `undefined`, which stands for a resource that has no scope to
  // look at.
  if (rowScope.kind === 'allRows') return NO_REFS
  const resolved = resolveMasterDataRowScope({ bound, resource, rowScope })
  // A matched scope either fails or resolves to `matched`; the second condition is there to narrow
  // the type.
  if (resolved.kind === 'failure' || resolved.value.kind !== 'matched') {
    const { propertyId } = rowScope
    const ownerMountPath = referenceOwnerMountPath(bound, resource, rowScope)
    // Whatever the issue was, `childUnresolved` stays false here, and the broken choice is
    // reported by its property alone.
    return { ...NO_REFS, unresolvedExplicitScope: { propertyId, ownerMountPath } }
  }
  const { ancestorResource, ancestor: site, property } = resolved.value
  const ancestor = { resource: ancestorResource, site }
  // `ancestors` holds just the chosen one, not the whole chain.
  return { ...NO_REFS, refs: [{ direction: rowScope.direction, ancestor, property }], ancestors: [ancestor] }
}

function referenceOwnerMountPath(
  bound: ProjectPackage,
  resource: MasterDataResource,
  { direction, ancestorResourceId }: MatchedRowSelection,
): MountPath | undefined {
  // The ancestor is looked up in the whole package, not in the chain, so that the mount can be
  // named even if the resource no longer stands above. If it is gone altogether, the mount stays
  // undefined.
  const owner = direction === 'childRefToAncestor' ? resource : bound.pkg.masterDataResources.get(ancestorResourceId)
  return owner && bound.resolveEffectiveMountPath(owner)
}
