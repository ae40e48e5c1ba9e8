/*
 * Decides whether a namespace can be built and, if so, returns its resources ready to be expanded.
 * The fan-outs are checked first; after that the resources of the subtree, and those outside it
 * that are reached by references, are examined for blockers. Blockers are gathered instead of
 * stopping at the first, so that one answer names them together, and a single one refuses the
 * whole subtree. As the walk crosses packages, a resource is identified by its package and id
 * together.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots } from '#core/catalog/models/child-element-slots.ts'
import { ExpandableResource } from '#core/deploy/expansion/expansion-context.ts'
import type { BuildBlocker, BuildBlockerCause } from '#core/deploy/master-data/build-blockers.ts'
import type { BuildRefusalError } from '#core/deploy/master-data/build-errors.ts'
import { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { ActionListAuthoredTwice } from '#core/model/resources/resource-hierarchy.ts'
import { resolveResourceModelFields } from '#core/transforms/binding-checks/documents/resource-model-fields.ts'
import {
  type ResourceQuestion,
  resourceBuildAnalysis,
  resourceMountOccurrence,
  resourceReferenceFact,
  resourceZuqTargetFacts,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { BuildScope } from './build-inputs.ts'
import { type FanoutRefusal, validateFanoutTemplates } from './fanout-templates.ts'

type MasterDataResourceBuildGraph = {
  /** Those of the subtree whose rows can be built. */
  readonly expandableResources: readonly ExpandableResource[]
  /**
   * Can be filled while there are expandable resources too, so it has to be looked at before those
   * are used.
   */
  readonly buildBlockers: readonly BuildBlocker[]
}

type BuildBlockedError = Extract<BuildRefusalError, { readonly kind: 'buildBlocked' }>

/** The resources to fill, or why nothing of the subtree is built. */
export function prepareMasterDataBuildGraph(
  scope: BuildScope,
  subtree: MasterDataResourceCollection,
): Result<Pick<MasterDataResourceBuildGraph, 'expandableResources'>, FanoutRefusal | BuildBlockedError> {
  // A refusal is returned by itself: the graph is then not assembled, and no blockers are told
  // beside it.
  const refusal = validateFanoutTemplates(subtree, scope)
  return refusal === undefined
    ? validateMasterDataResourceBuildGraph(assembleMasterDataResourceBuildGraph(scope, subtree))
    : Result.failure(refusal)
}

/** One resource that cannot be built keeps the whole namespace from being sent. */
const validateMasterDataResourceBuildGraph = ({
  expandableResources,
  buildBlockers: blockers,
}: MasterDataResourceBuildGraph): ReturnType<typeof prepareMasterDataBuildGraph> =>
  blockers.length === 0 ? Result.success({ expandableResources }) : Result.failure({ kind: 'buildBlocked', blockers })

export function assembleMasterDataResourceBuildGraph(
  scope: BuildScope,
  subtree: MasterDataResourceCollection,
): MasterDataResourceBuildGraph {
  const { supportNodes, buildBlockers } = collectSupportNodes(scope, subtree)
  // Grouped by parent because the conflict is told at the resource that owns the list, not at the
  // children that also fill it.
  const conflicts = Map.groupBy(actionListConflicts(subtree, scope.catalog), ({ parentId }) => parentId)
  const blockers = [...buildBlockers]
  const expandableResources: ExpandableResource[] = []
  for (const resource of subtree) {
    const ownConflicts = conflicts.get(resource.id) ?? []
    blockers.push(...ownConflicts.map((conflict) => blockerOf({ scope, resource }, conflict)))
    // The walk over the references has already told those that lead nowhere, for the subtree as
    // well as for the support nodes. Asking for them again would list them twice.
    const nodeBlockers = collectNodeBuildBlockers({ scope, resource }, false)
    blockers.push(...nodeBlockers)
    // Only faults found at the node itself keep it out. A resource with a list conflict or a
    // broken reference still gets in, so this list is fit for a build only when there are no
    // blockers.
    if (nodeBlockers.length === 0) expandableResources.push(ExpandableResource.of(resource, scope))
  }
  for (const node of supportNodes) blockers.push(...collectNodeBuildBlockers(node, false))
  // The blockers were pushed by the step that found them. Grouping brings those of one resource
  // together, in the order in which the resources first appeared: A, B, A becomes A, A, B.
  const ofResources = Map.groupBy(blockers, ({ resourceRefKey }) => resourceRefKey)
  return { expandableResources, buildBlockers: [...ofResources.values()].flat() }
}

/** A resource as its own package reads it. */
type BuildNode = { readonly scope: BuildScope; readonly resource: MasterDataResource }

type SupportNodes = {
  /** Resources outside the subtree whose keys the build reads. */
  readonly supportNodes: readonly BuildNode[]
  /** References that lead nowhere. */
  readonly buildBlockers: readonly BuildBlocker[]
}

/** Follows the references of the subtree, then those of every resource that they reach. */
function collectSupportNodes(scope: BuildScope, subtree: MasterDataResourceCollection): SupportNodes {
  // Both the queue and the record of what was seen. A resource joins once under its key, so two
  // resources that refer to each other do not keep the walk going.
  const nodes = new Map<string, BuildNode>()
  const join = (node: BuildNode) => {
    const key = refKeyOf(node)
    if (!nodes.has(key)) nodes.set(key, node)
  }
  const buildBlockers: BuildBlocker[] = []
  for (const resource of subtree) join({ scope, resource })
  // The walk grows while it goes on.
  for (const node of nodes.values()) {
    const question = questionOf(node)
    const { lookup, cause } = resourceReferenceFact(question)
    if (cause !== undefined) buildBlockers.push(blockerOf(node, cause))
    // The target is joined with the scope of its own package, so that its references are then read
    // as that package means them.
    if (lookup?.kind === 'masterData') join(nodeIn(node.scope, lookup.pkg, lookup.resource))
    for (const fact of resourceZuqTargetFacts(question)) {
      if (fact.kind === 'found') join(nodeIn(node.scope, fact.target.pkg, fact.target.resource))
      else buildBlockers.push(blockerOf(node, fact))
    }
  }
  // An id counts only within its package: md_Level of base is a support node even if the subtree
  // has an md_Level of its own.
  const isSupport = (node: BuildNode): boolean => node.scope.pkg.id !== scope.pkg.id || !subtree.has(node.resource.id)
  return { supportNodes: [...nodes.values()].filter(isSupport), buildBlockers }
}

/** What is wrong with one resource; its reference is left out where somebody else tells it. */
function collectNodeBuildBlockers(node: BuildNode, includeReference: boolean): readonly BuildBlocker[] {
  const question = questionOf(node)
  const reference = includeReference ? resourceReferenceFact(question).cause : undefined
  const { causes } = resourceBuildAnalysis(question)
  // Mount and fields are looked at only when the analysis finds no cause, so a resource with such
  // causes does not report these two as well.
  const found: readonly (BuildBlockerCause | undefined)[] =
    causes.length > 0 ? causes : [resourceMountOccurrence(question), unresolvedFieldsOf(node)]
  return [reference, ...found].flatMap((cause) => (cause === undefined ? [] : [blockerOf(node, cause)]))
}

function unresolvedFieldsOf({ scope, resource }: BuildNode): BuildBlockerCause | undefined {
  const fields = resolveResourceModelFields(resource, scope.catalog)
  return fields.kind === 'failure' ? { kind: 'actionSchemaRequiredForBuild', reason: fields.error } : undefined
}

/** A resource and the resources below it fill one list: the ones would write over the others. */
function actionListConflicts(
  subtree: MasterDataResourceCollection,
  catalog: Catalog,
): readonly ActionListAuthoredTwice[] {
  // The collection finds its conflicts without the catalog. The loop adds children that stand
  // directly below a parent, where the catalog has to tell which lists they can fill. Both share
  // one map by list, so that a list is told once.
  const conflicts = new Map(
    subtree.collectActionListAuthoringConflicts().map((conflict) => [slotKeyOf(conflict), conflict]),
  )
  for (const child of subtree) {
    if (child.parent.kind !== 'direct') continue
    const { parentId } = child.parent
    const parent = subtree.get(parentId)
    const authored = parent === undefined ? [] : MasterDataResource.listAuthoredActionProperties(parent)
    if (parent === undefined || authored.length === 0) continue
    const slots = ChildElementSlots.under(catalog, { parent: parent.location, child: child.location })
    // Takes the first authored list that the child could fill. With Rate writing acquireActions
    // and Reward directly below it, this gives acquireActions, and the conflict is kept under
    // md_Rate/acquireActions with md_Reward as the child.
    const propertyName = authored.find((name) => slots.kind === 'slots' && slots.jsonKeys.includes(name))
    if (propertyName === undefined) continue
    const key = slotKeyOf({ parentId, propertyName })
    // Copied before sorting, so the ids held by the earlier conflict stay untouched; sorted so
    // that the result does not depend on the order of the walk.
    const childIds = [...(conflicts.get(key)?.childIds ?? []), child.id].sort(compareIdentifierOrdinal)
    conflicts.set(key, { kind: 'actionListAuthoredTwice', parentId, propertyName, childIds })
  }
  return [...conflicts.values()]
}

const slotKeyOf = ({ parentId, propertyName }: Pick<ActionListAuthoredTwice, 'parentId' | 'propertyName'>): string =>
  `${parentId}/${propertyName}`

const questionOf = ({ scope, resource }: BuildNode): ResourceQuestion => {
  const { catalog, pkg, project } = scope
  return { catalog, pkg, project, resource }
}

function nodeIn(scope: BuildScope, { id }: Pick<PackageStructure, 'id'>, resource: MasterDataResource): BuildNode {
  if (id === scope.pkg.id) return { scope, resource }
  // The id comes from a lookup that found a resource in that package, so its absence is a broken
  // program and not a blocker to report.
  const pkg =
    scope.project.getPackage(id) ?? invariantViolation(`Invariant violation: a resource was found in no package: ${id}`)
  return { scope: { ...PackageReadScope.withPackage(scope, pkg), catalog: scope.catalog }, resource }
}

const refKeyOf = ({
  scope,
  resource,
}: {
  readonly scope: BuildScope
  readonly resource: { readonly id: MasterDataResourceId }
}): string => ExternalResourceRef.masterDataKey(scope.pkg.id, resource.id)

/**
 * The package is that of the node, so a fault in a referenced resource is filed where the resource
 * lives.
 */
const blockerOf = (node: BuildNode, cause: BuildBlockerCause): BuildBlocker => ({
  packageId: node.scope.pkg.id,
  resourceId: node.resource.id,
  resourceRefKey: refKeyOf(node),
  cause,
})
