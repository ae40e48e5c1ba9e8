/*
 * Decides how the rows of a resource pair with those of one resource above it. Missing resources
 * and mounts are sorted out first, then the author's choice counts, and just where there is none
 * do the selectors of `planRowScopeSelectors` come into play. `refused` means that something does
 * not resolve, so there is no answer; `unconstrained` is an answer, namely that this ancestor does
 * not restrict the rows. A rule can nest: an element host carries the rule that follows from the
 * remaining selectors.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { RowScopeAncestry } from '#core/model/bound-resources/bound-resources.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import {
  MasterDataRowSelection,
  type MatchedRowScopeDirection,
} from '#core/model/resources/master-data/row-selection.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { type MatchedRowScope, resolveMasterDataRowScope } from './matched-row-scope.ts'
import { resolveRowScopeAncestry, type ScopingAncestor, scopingAncestorsOf } from './row-scope-ancestry.ts'
import type { RowScopeIssue } from './row-scope-issue.ts'
import { planRowScopeSelectors, type RowScopeSelector } from './scope-selectors.ts'

/** Why every row may stand below every row of the ancestor. */
type UnconstrainedReason =
  /** The ancestor shows the rows of one further up. */
  | 'noAncestorMount'
  /** The resource reads no rows. */
  | 'notRowScoped'
  | 'authoredAllRows'
  | 'authoredOtherAncestor'
  /** Another ancestor decides about the rows. */
  | 'decidedElsewhere'
  /** Nothing connects the resource with any ancestor. */
  | 'walkUndecided'

/** How the rows of a resource pair with those of one of its ancestors. */
export type AncestorRowRule =
  | { readonly kind: 'refused'; readonly issue: RowScopeIssue }
  | { readonly kind: 'unconstrained'; readonly reason: UnconstrainedReason }
  | { readonly kind: 'reference'; readonly inferred: false; readonly selection: MatchedRowScope }
  | {
      readonly kind: 'reference'
      /**
       * `inferred` tells the two shapes of `selection` apart: with `false` it is the author's own
       * and names property and ancestor too, with `true` the property that was found stands beside
       * it.
       */
      readonly inferred: true
      readonly selection: MatchedRowScope<{ readonly direction: MatchedRowScopeDirection }>
    }
  | { readonly kind: 'sameSource' }
  /** Where the hosts of the elements do not decide, the other rule does. */
  | { readonly kind: 'elementHost'; readonly otherwise: AncestorRowRule }

type AncestorRowQuestion = {
  readonly childId: MasterDataResourceId
  readonly ancestorId: MasterDataResourceId
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

const refused = (
  kind: 'ancestorMissing' | 'childMountUnavailable' | 'ancestorMountUnavailable' | 'targetUnresolvable',
) => ({ kind: 'refused', issue: { kind } }) as const

const unconstrained = (reason: UnconstrainedReason) => ({ kind: 'unconstrained', reason }) as const

export function ancestorRowRule({ childId, ancestorId, bound, catalog }: AncestorRowQuestion): AncestorRowRule {
  const resource = bound.pkg.masterDataResources.get(childId)
  const ancestor = bound.pkg.masterDataResources.get(ancestorId)
  if (resource === undefined || ancestor === undefined) return refused('ancestorMissing')
  // An ancestor without an axis is no error, so this comes before anything that can refuse.
  const axis = RowScopeAncestry.axisOf(ancestor)
  if (axis === undefined) return unconstrained('noAncestorMount')
  const ancestry = resolveRowScopeAncestry(bound, resource)
  if (ancestry === undefined) return unconstrained('notRowScoped')
  const { site } = ancestry
  // The child is checked before the ancestor. If the ancestor is mounted on a missing type and the
  // child takes that mount over, both fail, and the answer is `childMountUnavailable`.
  if (site === undefined) return refused('childMountUnavailable')
  // An axis is just a path, which may still lead nowhere.
  if (bound.resolveMountPathToSite(axis) === undefined) return refused('ancestorMountUnavailable')
  const rowScope = MasterDataRowSelection.scopeOf(resource.rowSelection)
  const authored = resolveMasterDataRowScope({ resource, bound, rowScope })
  if (authored.kind === 'failure') return { kind: 'refused', issue: authored.error }
  // What remains after the author's choices is `unauthored`. A fan-out ends up there too, so a
  // `Shop` with `fkFanout` below a `Shop` still yields `sameSource`.
  if (authored.value.kind === 'allRows') return unconstrained('authoredAllRows')
  // The comparison is by identity, so the ancestor chain must hand out the same objects as
  // `masterDataResources`.
  if (authored.value.kind === 'matched') {
    return authored.value.ancestorResource === ancestor
      ? { kind: 'reference', inferred: false, selection: authored.value }
      : unconstrained('authoredOtherAncestor')
  }
  const { selectors } = planRowScopeSelectors({
    bound,
    ancestorsNearestFirst: scopingAncestorsOf(ancestry, catalog, ancestorId),
    childShape: mountScopeShapeOf(site),
    ancestorShape: (above) => mountScopeShapeOf(above.site),
  })
  // References that compete yield no selector. A `Pair` with `left` and `right` below a `Shop`
  // therefore ends as `walkUndecided`.
  return ruleOfSelectors(selectors, site, ancestorId)
}

/** The first selector decides about the rows, for its own ancestor and against all others. */
function ruleOfSelectors(
  [selector, ...others]: readonly RowScopeSelector<ScopingAncestor>[],
  child: MountedSite,
  ancestorId: MasterDataResourceId,
): AncestorRowRule {
  if (selector === undefined) return unconstrained('walkUndecided')
  // This kind has to go before `selector.ancestor` is read, and the switch below counts on it
  // being gone to stay exhaustive.
  if (selector.kind === 'childUnresolved') return refused('childMountUnavailable')
  const { resource: ancestorResource, site: ancestor } = selector.ancestor
  // With three `Shop` resources in a row, the first selector belongs to the middle one, so the
  // question about the top one ends here.
  if (ancestorResource.id !== ancestorId) return unconstrained('decidedElsewhere')
  switch (selector.kind) {
    case 'sameTypeAncestor':
      return { kind: 'sameSource' }
    case 'ancestorElementHost':
      // The recursion drops one selector each time and so comes to an end, at the latest with
      // `walkUndecided`.
      return selector.relation === 'unavailable'
        ? refused('ancestorMountUnavailable')
        : { kind: 'elementHost', otherwise: ruleOfSelectors(others, child, ancestorId) }
    case 'childRefToAncestor':
    case 'ancestorRefToChild': {
      // The kinds of these two selectors are the directions themselves, so the kind can be taken
      // over unchanged.
      const { kind: direction, property } = selector
      const selection = {
        kind: 'matched',
        selection: { direction },
        ancestorResource,
        child,
        ancestor,
        property,
      } as const
      return { kind: 'reference', inferred: true, selection }
    }
    case 'referenceUnresolved':
      return refused('targetUnresolvable')
    default:
      return assertNever(selector)
  }
}
