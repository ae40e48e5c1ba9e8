import type { CrossProductParents, OwnedMountParent } from '#core/deploy/reads/expanded-entry.ts'
import type { ParentScopeWarning } from '#core/deploy/reads/read-warnings.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { matchAncestorRow } from './ancestor-edges.ts'
import type { ParentPlacement } from './parent-placement.ts'

/** One choice of parent rows for a row. */
export type ParentCombination = {
  readonly overrides: ReadonlyMap<MasterDataResourceId, RowWithOrigin>
  readonly parentInstanceIds: ReadonlyMap<MasterDataResourceId, MountedRowId>
}

type ParentCandidates = ReadonlyMap<MasterDataResourceId, readonly RowWithOrigin[]>

/** A row that is placed below its parents. */
export type PlacedRow = {
  readonly placement: ParentPlacement
  readonly row: RowWithOrigin
  readonly warningSink: (warning: ParentScopeWarning) => void
}

const NO_PARENTS: ParentCombination = { overrides: new Map(), parentInstanceIds: new Map() }

/** Every choice of one candidate for each parent in which all belong together, parent by parent. */
export function computeParentCombinations(
  placed: PlacedRow,
  candidates: ParentCandidates,
): readonly ParentCombination[] {
  const { placement } = placed
  let combinations: readonly ParentCombination[] = [NO_PARENTS]
  for (const parentId of parentCombinationOrder(candidates, placement.parents)) {
    const rows = candidates.get(parentId) ?? invariantViolation('parent candidates disappeared')
    combinations = combinations.flatMap((combination) => {
      const positions = pairablePositions(placement, parentId, rows, combination) ?? rows.keys()
      return Array.from(positions).flatMap((position) => {
        const candidate = rows[position]
        const isAccepted = candidate && acceptParentCandidate(placed, { parentId, candidate, combination })
        return isAccepted ? [withParent(combination, parentId, candidate)] : []
      })
    })
  }
  return combinations
}

const withParent = (
  { overrides, parentInstanceIds }: ParentCombination,
  parentId: MasterDataResourceId,
  row: RowWithOrigin,
): ParentCombination => ({
  overrides: new Map([...overrides, [parentId, row]]),
  parentInstanceIds: new Map([...parentInstanceIds, [parentId, row.instance.id]]),
})

/** Related parents one after the other, so that the choice of one narrows that of the next. */
function parentCombinationOrder(
  candidates: ParentCandidates,
  parents: CrossProductParents,
): readonly MasterDataResourceId[] {
  const related = new Map<MasterDataResourceId, Set<MasterDataResourceId>>()
  const owned = ownedParentsOf(parents)
  for (const [, { relations }] of owned) {
    for (const [childId, ancestorIds] of relations) {
      const known = entryOf(related, childId, () => new Set<MasterDataResourceId>())
      for (const ancestorId of ancestorIds) known.add(ancestorId)
    }
  }
  const order = new Set<MasterDataResourceId>()
  for (const [first] of owned) {
    const stack = [first]
    for (let id = stack.pop(); id !== undefined; id = stack.pop()) {
      if (order.has(id) || !candidates.has(id)) continue
      order.add(id)
      stack.push(...(related.get(id) ?? []))
    }
  }
  return [...order, ...Array.from(candidates.keys()).filter((id) => !order.has(id))]
}

const ownedParentsOf = (parents: CrossProductParents): readonly (readonly [MasterDataResourceId, OwnedMountParent])[] =>
  Array.from(parents).flatMap(([id, parent]) => (parent.ownedMount === undefined ? [] : [[id, parent] as const]))

type Edge = readonly [childId: MasterDataResourceId, ancestorId: MasterDataResourceId]

type NamedEdge = { readonly edge: Edge; readonly parent: OwnedMountParent }

const edgesOfParents = new WeakMap<CrossProductParents, readonly NamedEdge[]>()

/** Each once, with the parent that first names it. */
const edgesOf = (parents: CrossProductParents): readonly NamedEdge[] =>
  cachedCompute(edgesOfParents, parents, () => {
    const named = ownedParentsOf(parents).flatMap(([, parent]) =>
      Array.from(parent.relations).flatMap(([childId, ancestorIds]) =>
        Array.from(ancestorIds, (ancestorId): NamedEdge => ({ edge: [childId, ancestorId], parent })),
      ),
    )
    const byKey = new Map<string, NamedEdge>()
    for (const edge of named) entryOf(byKey, JSON.stringify(edge.edge), () => edge)
    return [...byKey.values()]
  })

/** Ascending positions of the candidates that can go with the rows chosen so far; nothing when all can. */
function pairablePositions(
  placement: ParentPlacement,
  parentId: MasterDataResourceId,
  candidates: readonly RowWithOrigin[],
  { overrides }: ParentCombination,
): readonly number[] | undefined {
  for (const { edge } of edgesOf(placement.parents)) {
    const [childId, ancestorId] = edge
    if (!edge.includes(parentId) || !placement.hasEdgeParents(childId, ancestorId)) continue
    if (childId === ancestorId) return undefined
    const partner = overrides.get(parentId === childId ? ancestorId : childId)
    if (partner === undefined) continue
    const side = parentId === childId ? 'child' : 'ancestor'
    return placement.candidatesOf(edge, side, candidates).positionsFor(partner)
  }
  return undefined
}

type ParentChoice = {
  readonly parentId: MasterDataResourceId
  readonly candidate: RowWithOrigin
  readonly combination: ParentCombination
}

/** Whether the candidate belongs to all rows chosen so far. */
const acceptParentCandidate = (placed: PlacedRow, choice: ParentChoice): boolean =>
  edgesOf(placed.placement.parents).every(({ edge, parent }) => acceptParentEdge(placed, choice, parent, edge))

function acceptParentEdge(
  { placement, row, warningSink }: PlacedRow,
  { parentId, candidate, combination }: ParentChoice,
  { parameterName }: OwnedMountParent,
  [childId, ancestorId]: Edge,
): boolean {
  if (parentId !== childId && parentId !== ancestorId) return true
  const chosen = (id: MasterDataResourceId) => (id === parentId ? candidate : combination.overrides.get(id))
  const [child, ancestor] = [chosen(childId), chosen(ancestorId)]
  if (child === undefined || ancestor === undefined || !placement.hasEdgeParents(childId, ancestorId)) return true
  const match = matchAncestorRow(placement.edgeOf(childId, ancestorId), child, ancestor)
  if (match.kind === 'success') return match.value
  warningSink(parentScopeWarning(placement, { row, parameterName, childId, ancestorId, issue: match.error }))
  return false
}

export const parentScopeWarning = (
  { scope }: ParentPlacement,
  {
    row,
    parameterName,
    childId,
    ancestorId,
    issue,
  }: {
    readonly row: RowWithOrigin
    readonly parameterName: string
    readonly childId: MasterDataResourceId
    readonly ancestorId: MasterDataResourceId
    readonly issue: RowScopeIssue
  },
): ParentScopeWarning => {
  const refKeyOf = (id: MasterDataResourceId) => ExternalResourceRef.masterDataKey(scope.pkg.id, id)
  return {
    kind: 'parentScopeUnresolved',
    instanceId: row.instance.id,
    parameterName,
    childResourceRefKey: refKeyOf(childId),
    ancestorResourceRefKey: refKeyOf(ancestorId),
    issue,
  }
}
