import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowHolder, UnfollowedChanges } from '#core/rows/composition/id-changes/followed-package.ts'
import { type InstanceIdChange, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import type { NamedTypeKey } from '#core/rows/identity/instance-type-resolution.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { RecomputeRefusal } from './repair-facts.ts'
import { compositeKeyIdDriftStep } from './repair-steps.ts'
import { deployIdsSharedAcrossPackages, type SharedDeployId } from './shared-deploy-ids.ts'
import { analyzeTypeInstanceIds } from './type-id-analysis.ts'

/** A row whose id no longer follows from its key. */
export type DriftedRow = {
  readonly type: PackageTypeKey
  readonly typeName: DomainTypeName
  readonly rowKey: AuthoredValueRowKey
  /** As it is stored. */
  readonly id: DomainTypeInstanceId
}

export type DriftedRows = { readonly pkg: Package; readonly rows: readonly DriftedRow[] }

/**
 * The rows that an edit made drift, also in packages that depend on the edited one. `previousPackages` are what the
 * edit began with, when that is not what the previous project holds.
 */
export function newlyDriftedRows(
  previous: Project,
  next: Project,
  previousPackages: ReadonlyMap<PackageId, Package> = new Map(),
): readonly DriftedRows[] {
  const isChanged = (pkg: Package): boolean => {
    const before = previousPackages.get(pkg.id)
    const hasOtherRows =
      before !== undefined &&
      (before.authoredInstances !== pkg.authoredInstances || before.overlayInstances !== pkg.overlayInstances)
    return hasOtherRows || previous.getPackage(pkg.id) !== pkg
  }
  const changed = [...next].filter(isChanged)
  return [...next].flatMap((pkg) => {
    if (!changed.some(({ id }) => next.dependencyGraph.closureIncludes(pkg, id))) return []
    const drifted = driftedRowsOf(next, pkg)
    if (drifted.length === 0) return []
    const before = previous.getPackage(pkg.id)
    const known = new Set(before && driftedRowsOf(previous, before).map(driftKeyOf))
    const rows = drifted.filter((row) => !known.has(driftKeyOf(row)))
    return rows.length === 0 ? [] : [{ pkg, rows }]
  })
}

const driftKeyOf = ({ type, rowKey }: DriftedRow): string => `${PackageTypeKey.toKeyString(type)}/${rowKey}`

const driftedRowsOf = (project: Project, pkg: Package): readonly DriftedRow[] =>
  pkg.authoredInstances.types.flatMap((type) => {
    const { rowIssues, resolution } = analyzeTypeInstanceIds({ project, pkg, type })
    return rowIssues.flatMap((issue): DriftedRow[] => {
      if (issue.kind !== 'compositeKeyIdDrift' || resolution === undefined) return []
      return [{ type, typeName: resolution.resolved.name, rowKey: issue.rowKey, id: issue.actualId }]
    })
  })

type NamedRow = Pick<DriftedRow, 'typeName' | 'id'>

/** What an editor tells about rows that an edit made drift. */
export type CompositeKeyIdDriftRepair = {
  readonly shared: readonly SharedDeployId[]
  /** Rows of types that the package defines, so that it can compute their ids anew. */
  readonly defining: readonly NamedRow[]
  readonly dependency: readonly NamedRow[]
  /** One for each type whose ids cannot be computed anew. */
  readonly refusedRecomputes: readonly RecomputeRefusal[]
}

export function buildCompositeKeyIdDriftRepair(
  pkg: Package,
  rows: readonly DriftedRow[],
  project: Project,
): CompositeKeyIdDriftRepair {
  const sharings = new Map<string, ReadonlyMap<AuthoredValueRowKey, SharedDeployId>>()
  const refusals = new Map<string, RecomputeRefusal>()
  const shared: SharedDeployId[] = []
  const defining: NamedRow[] = []
  const dependency: NamedRow[] = []
  for (const { type, typeName, rowKey, id } of rows) {
    const typeText = PackageTypeKey.toKeyString(type)
    const namedType: NamedTypeKey = { ...type, typeName }
    const sharing = cachedCompute(sharings, typeText, () => deployIdsSharedAcrossPackages(project, pkg, namedType))
    const sharedId = sharing.get(rowKey)
    if (sharedId !== undefined) shared.push(sharedId)
    const step = compositeKeyIdDriftStep(analyzeTypeInstanceIds({ project, pkg, type }).repairFacts)
    switch (step.kind) {
      case 'compositeKeyIdDriftDefiningRefused': {
        const { kind, ...refusal } = step
        entryOf(refusals, typeText, () => refusal)
        defining.push({ typeName, id })
        break
      }
      case 'compositeKeyIdDriftDefining':
        defining.push({ typeName, id })
        break
      case 'compositeKeyIdDriftDependency':
        dependency.push({ typeName, id })
        break
      default:
        assertNever(step)
    }
  }
  return { shared, defining, dependency, refusedRecomputes: [...refusals.values()] }
}

export type MergedUnfollowedRenames = Pick<UnfollowedChanges, 'packageId' | 'reason' | 'changes'> & {
  /** How many rows keep an old id. */
  readonly count: number
}

/** What several edits left behind, told once for each package and reason. */
export const mergeUnfollowedRenames = (entries: Iterable<UnfollowedChanges>): readonly MergedUnfollowedRenames[] =>
  Array.from(
    Map.groupBy(entries, ({ packageId, reason }) => `${packageId}/${reason}`).values(),
    ([first = invariantViolation('Invariant violation: a group has a member'), ...others]) => {
      const group = [first, ...others]
      const { packageId, reason } = first
      const holders = new Set(group.flatMap((entry) => entry.holders.map(holderKeyOf)))
      const changes = new Map(group.flatMap((entry) => entry.changes.map((change) => [changeKeyOf(change), change])))
      return { packageId, reason, count: holders.size, changes: [...changes.values()] }
    },
  )

/** Rows that shared an id may part, so that one old id can have several new ones. */
const changeKeyOf = ({ type, oldId, newId }: InstanceIdChange): string => `${rowIdKey(type, oldId)}/${newId}`

const holderKeyOf = (holder: RowHolder): string => JSON.stringify(holder)
