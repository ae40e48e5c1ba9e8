/*
 * Works out how a row of one master data resource leads to the row of one of its ancestors, and
 * caches the answer. The ancestor is first located in the resource's chain; then a nearer ancestor
 * with the same row may settle the matter, then a fan-out may rule out a pairing, and only then is
 * `ancestorRowRule` asked. Its answer is turned into a relation and joined with the mounts of both
 * sides. `rowScopeKey` flattens a finished plan into a tuple for comparison.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { bindMasterDataResource, RowScopeAncestry } from '#core/model/bound-resources/bound-resources.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountShapeAt } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { type AncestorRowRule, ancestorRowRule } from './ancestor-row-rule.ts'
import { masterDataAncestorChain } from './matched-row-scope.ts'
import type { RowScopeIssue } from './row-scope-issue.ts'

/** What an ancestor reads: elements of a list, or a type as a package shows it. */
type AncestorRowType =
  | { readonly kind: 'inlineElement' }
  | { readonly kind: 'ordinary'; readonly viewPackageId: PackageId; readonly viewName: DomainTypeName }

type ExplicitReason = 'allRows' | 'otherAncestor'

type PlanBase = {
  readonly ancestor: ExternalResourceRef
  readonly ancestorType: AncestorRowType
  readonly ancestorCoordinate: RowSourceCoordinate
  /** Absent when the rows of the resource are not known. */
  readonly childCoordinate?: RowSourceCoordinate
}

type PlanRelation =
  | { readonly kind: 'sameRow' | 'elementHost' }
  /** The author chose the rows without regard to this ancestor. */
  | { readonly kind: 'explicit'; readonly reason: ExplicitReason }
  | { readonly kind: 'childReference' | 'parentReference'; readonly property: DomainTypeProperty }

/** How generated code gets from a row to the row of an ancestor. */
export type ParentRowScopePlan = PlanBase & PlanRelation

/** The ancestor's rows say nothing about those of the resource. */
type UnrelatedRows = { readonly kind: 'unrelated' }

/**
 * An issue and `unrelated` both arrive as failures, so a caller has to look at the `kind` of the
 * error to tell a broken setup from rows that merely have no pairing.
 */
export type ParentRowScope = Result<ParentRowScopePlan, RowScopeIssue | UnrelatedRows>

type ParentScopeQuestion = {
  readonly resource: MasterDataResource
  readonly ancestor: MasterDataResource
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

/**
 * An answer is found again by structure, catalog, both resources and package id. If `computePlan`
 * came to depend on something that these do not determine, that would have to join the key, or a
 * stale plan would be returned.
 */
const plans = new WeakChainCache<ParentRowScope>()

export const planParentRowScope = (question: ParentScopeQuestion): ParentRowScope => {
  const { resource, ancestor, bound, catalog } = question
  return cachedComputeWeakChain(plans, [bound.project.structure, catalog, resource, ancestor], bound.pkg.id, () =>
    computePlan(question),
  )
}

const UNRELATED: Result<never, UnrelatedRows> = Result.failure({ kind: 'unrelated' })

function computePlan(question: ParentScopeQuestion): ParentRowScope {
  const { resource, ancestor, bound, catalog } = question
  const chain = masterDataAncestorChain({ bound, resource })
  if (chain.kind === 'failure') return chain
  const distance = chain.value.findIndex(({ id }) => id === ancestor.id)
  // This test has to come before the slice below: `slice(0, -1)` would take all but the last of
  // the chain for nearer ancestors.
  if (distance === -1) return Result.failure({ kind: 'ancestorNotInChain' })
  // For a chain of A, B, C and the ancestor C, `distance` is 2, and A and B are the nearer ones.
  // For the first of the chain the slice is empty, which ends the recursion through
  // `planParentRowScope`.
  const throughNearer = sameRowThrough(chain.value.slice(0, distance), question)
  if (throughNearer !== undefined) return throughNearer
  const { rowSelection } = resource
  const { crossesFanout } = bindMasterDataResource(bound.pkg.structure, resource).rowScopeAncestry
  // A fan-out of the resource itself cuts the tie in any case. One that is crossed on the way up
  // counts only while the resource has no scope of its own; with a scope, the rule below still
  // decides.
  const isFannedOut =
    MasterDataRowSelection.fanoutOf(rowSelection) !== undefined ||
    (crossesFanout && MasterDataRowSelection.scopeOf(rowSelection) === undefined)
  if (isFannedOut) return UNRELATED
  const rule = ancestorRowRule({ childId: resource.id, ancestorId: ancestor.id, bound, catalog })
  if (rule.kind === 'refused') return Result.failure(rule.issue)
  return Result.flatMap(ruleBase(bound, resource, ancestor), (base) => {
    const relation = relationOfRule(rule, base)
    return relation === undefined ? UNRELATED : Result.success({ ...base, ...relation })
  })
}

/** The row of a nearer ancestor decides alone. Where it is the same one, so is the row that this one shares. */
function sameRowThrough(
  nearer: readonly MasterDataResource[],
  { resource, ancestor, ...project }: ParentScopeQuestion,
): ParentRowScope | undefined {
  const isSameRow = (plan: ParentRowScope) => plan.kind === 'success' && plan.value.kind === 'sameRow'
  // Only the first nearer ancestor with the same row is followed. With the chain A, B, C and the
  // question C, a resource that shares its row with A takes over the plan from A to C if that is
  // `sameRow` too. Otherwise `computePlan` goes on by itself, without trying B.
  const holder = nearer.find((one) => isSameRow(planParentRowScope({ resource, ancestor: one, ...project })))
  const above = holder && planParentRowScope({ resource: holder, ancestor, ...project })
  return above && isSameRow(above) ? above : undefined
}

function ruleBase(
  bound: ProjectPackage,
  resource: MasterDataResource,
  ancestor: MasterDataResource,
): Result<PlanBase, RowScopeIssue> {
  // The ancestor's shape is required, while the child's may be absent: the plan then lacks
  // `childCoordinate`, which `relationOfRule` needs for `elementHost` alone.
  const shape = mountShapeAt(bound, RowScopeAncestry.axisOf(ancestor))
  if (shape === undefined) return Result.failure({ kind: 'ancestorMountUnavailable' })
  return Result.success({
    ancestor: bindMasterDataResource(bound.pkg.structure, ancestor).externalRef,
    ancestorType: rowTypeOf(shape.site),
    ancestorCoordinate: shape.coordinate,
    childCoordinate: mountShapeAt(bound, bound.resolveEffectiveMountPath(resource))?.coordinate,
  })
}

const rowTypeOf = (site: MountedSite): AncestorRowType =>
  site.kind === 'inlineElement'
    ? { kind: 'inlineElement' }
    : { kind: 'ordinary', viewPackageId: site.mountedPackage.id, viewName: site.resolution.resolved.name }

/** Nothing when the rule leaves the rows unrelated. */
function relationOfRule(
  rule: Exclude<AncestorRowRule, { readonly kind: 'refused' }>,
  { childCoordinate }: PlanBase,
): PlanRelation | undefined {
  switch (rule.kind) {
    case 'unconstrained':
      if (rule.reason === 'authoredAllRows') return { kind: 'explicit', reason: 'allRows' }
      // A reason other than the two authored ones gives undefined, which `computePlan` turns into
      // `unrelated`.
      return rule.reason === 'authoredOtherAncestor' ? { kind: 'explicit', reason: 'otherAncestor' } : undefined
    case 'sameSource':
      return { kind: 'sameRow' }
    case 'elementHost':
      return childCoordinate?.kind === 'inlineElement' ? { kind: 'elementHost' } : undefined
    case 'reference': {
      const { property, selection } = rule.selection
      if (selection.direction === 'childRefToAncestor') return { kind: 'childReference', property }
      // Several rows of the ancestor may name one row; only an author knows that they don't.
      return rule.inferred ? undefined : { kind: 'parentReference', property }
    }
    default:
      return assertNever(rule)
  }
}

/** Two plans are the same when all members are. */
type RowScopeKey = readonly [
  ancestorPackageId: PackageId,
  ancestorKind: ExternalResourceRef['resourceKind'],
  ancestorId: ExternalResourceRef['resourceId'],
  ancestorCoordinate: string,
  childCoordinate: string | null,
  kind: ParentRowScopePlan['kind'],
  /** The reference, or the reason of an explicit choice. */
  discriminator: string | null,
]

/**
 * `ancestorType` takes no part in the key, so plans that differ in it alone count as the same.
 */
export const rowScopeKey = (plan: ParentRowScopePlan): RowScopeKey => [
  plan.ancestor.sourcePackageId,
  plan.ancestor.resourceKind,
  plan.ancestor.resourceId,
  RowSourceCoordinate.key(plan.ancestorCoordinate),
  plan.childCoordinate === undefined ? null : RowSourceCoordinate.key(plan.childCoordinate),
  plan.kind,
  discriminatorOf(plan),
]

function discriminatorOf(plan: ParentRowScopePlan): string | null {
  if (plan.kind === 'explicit') return plan.reason
  // Only the two reference kinds carry a property; `sameRow` and `elementHost` give null. The
  // direction of a reference is not lost, since `kind` is a member of the key.
  return 'property' in plan ? plan.property.id : null
}
