import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import {
  type MatchedRowScope,
  type ResolvedRowScope,
  resolveMasterDataRowScope,
} from '#core/rows/row-scopes/matched-row-scope.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { entriesBelow, type ReferenceScope, unavailableRowIssue } from './reference-match.ts'
import type { RowScopeFilterInput } from './row-scope-filter.ts'
import { mountOf, type RowScopeFailure, readReferenceOf, reportRowScopeFailure } from './row-scope-warnings.ts'

/** An authored scope under one row of its ancestor. */
type MatchedRowsContext = ReferenceScope & { readonly ancestorRow: MountedRow }

/** What an author's choice keeps of the entries that the pins leave. */
export function filterByExplicitScope(
  input: RowScopeFilterInput,
  entries: readonly ExpandedEntry[],
): readonly ExpandedEntry[] {
  const scope = explicitSelection(input)
  if (scope.kind === 'failure') {
    scopeFailure(input, { issue: scope.error })
    return []
  }
  if (scope.value.kind !== 'matched') return entries
  const context = resolveMatchedRowsContext(input, scope.value)
  if (context === undefined) return []
  const { ancestorRow } = context
  const { selection, property } = scope.value
  const reference = readReferenceOf(selection.direction, scope.value, property.id)
  return entriesBelow(context, entries, ancestorRow, {
    told: input.rowScopeFilterState.toldEntries,
    refuse(issue, entry) {
      const row = entry === undefined ? { ancestorInstanceId: ancestorRow.id } : { instanceId: entry.rowId }
      scopeFailure(input, { issue, ...row, ...reference })
    },
  })
}

/** The scope over the declarations with which the rows are sent. */
function explicitSelection(input: RowScopeFilterInput): Result<ResolvedRowScope, RowScopeIssue> {
  const { resource, filterChain, effectiveMountPaths, validationScope } = input
  const selectedViews = new Map<MasterDataResourceId, MountedSite>()
  const select = (resourceId: MasterDataResourceId, { site }: { readonly site?: MountedSite }): void => {
    if (site !== undefined) selectedViews.set(resourceId, site)
  }
  select(resource.id, mountOf(input, effectiveMountPaths.get(resource.id)))
  for (const link of filterChain) select(link.resourceId, mountOf(input, link.mount))
  const rowScope = MasterDataRowSelection.scopeOf(resource.rowSelection)
  return resolveMasterDataRowScope({ resource, rowScope, bound: validationScope.bound, selectedViews })
}

function resolveMatchedRowsContext(
  input: RowScopeFilterInput,
  selection: MatchedRowScope,
): MatchedRowsContext | undefined {
  const { filterChain, effectiveMountPaths, resource } = input
  const refuse = (issue: RowScopeIssue, ancestorInstanceId?: MountedRowId): undefined => {
    scopeFailure(input, { issue, ...(ancestorInstanceId === undefined ? {} : { ancestorInstanceId }) })
  }
  const link = filterChain.find(({ resourceId }) => resourceId === selection.ancestorResource.id)
  if (link === undefined) return refuse({ kind: 'ancestorMountUnavailable' })
  const { rows: ancestorRows } = mountOf(input, link.mount)
  if (ancestorRows === undefined) return refuse({ kind: 'ancestorMountUnavailable' }, link.instanceId)
  const ancestor = ancestorRows.lookupExactId(link.instanceId)
  if (ancestor.kind !== 'unique') return refuse(unavailableRowIssue(ancestor, ancestorRows), link.instanceId)
  const { rows: childRows } = mountOf(input, effectiveMountPaths.get(resource.id))
  if (childRows === undefined) return refuse({ kind: 'childMountUnavailable' }, link.instanceId)
  return { selection, ancestorRow: ancestor.instance, childRows, ancestorRows }
}

function scopeFailure(
  input: RowScopeFilterInput,
  failure: Omit<RowScopeFailure, 'kind' | 'resourceId' | 'rowScope'>,
): void {
  const rowScope =
    MasterDataRowSelection.scopeOf(input.resource.rowSelection) ??
    invariantViolation('Explicit scope failure requires its authored selection')
  reportRowScopeFailure(input, { kind: 'rowScopeUnresolved', resourceId: input.resource.id, rowScope, ...failure })
}

type PartitionedEntries = { readonly regular: readonly ExpandedEntry[]; readonly markers: readonly ExpandedEntry[] }

const partitions = new WeakMap<readonly ExpandedEntry[], PartitionedEntries>()

const partitionUnplaced = (entries: readonly ExpandedEntry[]): PartitionedEntries =>
  cachedCompute(partitions, entries, () => {
    const { regular = [], markers = [] } = Object.groupBy(entries, ({ unplacedChildScope }) =>
      unplacedChildScope === true ? 'markers' : 'regular',
    )
    return { regular, markers }
  })

/** Once the markers of rows without a place are told, the same list of the others serves all further ancestor rows. */
export function withoutReportedUnplaced({
  entries,
  rowScopeFilterState: { toldEntries: told },
}: RowScopeFilterInput): readonly ExpandedEntry[] {
  if (told.size === 0) return entries
  const { regular, markers } = partitionUnplaced(entries)
  return markers.length > 0 && markers.every((marker) => told.has(marker)) ? regular : entries
}
