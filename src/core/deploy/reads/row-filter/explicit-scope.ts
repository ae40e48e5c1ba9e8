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
import type { RowScopeIssue, RowScopeIssueKind } from '#core/rows/row-scopes/row-scope-issue.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { entriesBelow, matchMasterDataRowScope, type ScopeRows, unavailableRowIssue } from './reference-match.ts'
import type { FilterChainLink, RowScopeFilterInput } from './row-scope-filter.ts'
import { mountOf, readReferenceOf, reportRowScopeFailure } from './row-scope-warnings.ts'

/** An authored scope under one row of its ancestor. */
type MatchedRowsContext = ScopeRows & {
  readonly input: RowScopeFilterInput
  readonly selection: MatchedRowScope
  readonly link: FilterChainLink
  readonly ancestorRow: MountedRow
}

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
  return entriesBelow(context, entries, { instance: context.ancestorRow }, (entry) =>
    matchesExplicitEntry(context, entry),
  )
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
    scopeFailure(input, { issue, ancestorInstanceId })
  }
  const link = filterChain.find(({ resourceId }) => resourceId === selection.ancestorResource.id)
  if (link === undefined) return refuse({ kind: 'ancestorMountUnavailable' })
  const { rows: ancestorRows } = mountOf(input, link.mount)
  if (ancestorRows === undefined) return refuse({ kind: 'ancestorMountUnavailable' }, link.instanceId)
  const ancestor = ancestorRows.lookupExactId(link.instanceId)
  if (ancestor.kind !== 'unique') return refuse(unavailableRowIssue(ancestor, ancestorRows), link.instanceId)
  const { rows: childRows } = mountOf(input, effectiveMountPaths.get(resource.id))
  if (childRows === undefined) return refuse({ kind: 'childMountUnavailable' }, link.instanceId)
  return { input, selection, link, ancestorRow: ancestor.instance, childRows, ancestorRows }
}

function matchesExplicitEntry(context: MatchedRowsContext, entry: ExpandedEntry): boolean {
  const { input, selection, link, ancestorRow, childRows } = context
  const told = toldMarkersOf(input)
  if (told.has(entry)) return false
  const refuse = (issue: RowScopeIssue): false => {
    const reference = readReferenceOf(selection.selection.direction, selection, selection.property.id)
    scopeFailure(input, { issue, ancestorInstanceId: link.instanceId, instanceId: entry.rowId, ...reference })
    return false
  }
  const row = childRows.lookupExactId(entry.rowId)
  if (row.kind !== 'unique') return refuse(unavailableRowIssue(row, childRows))
  const match = matchMasterDataRowScope(context, { child: row.instance, ancestor: ancestorRow })
  if (match.kind === 'success') return match.value
  const isToldForAll = selection.selection.direction === 'childRefToAncestor' && isRefValueIssue(match.error.kind)
  if (entry.unplacedChildScope === true && isToldForAll) told.add(entry)
  return refuse(match.error)
}

/** Issues of one row's reference, whatever row it is compared with. */
const isRefValueIssue = (kind: RowScopeIssueKind): boolean =>
  kind === 'refValueMissing' ||
  kind === 'refValueNotString' ||
  kind === 'targetRowMissing' ||
  kind === 'targetRowAmbiguous'

type ScopeFailure = {
  readonly issue: RowScopeIssue
  readonly ancestorInstanceId?: MountedRowId | undefined
  readonly instanceId?: MountedRowId
  readonly reference?: ReturnType<typeof readReferenceOf>['reference']
}

/** A reference that leads nowhere is the fault of its own row alone. */
function scopeFailure(
  input: RowScopeFilterInput,
  { issue, ancestorInstanceId, instanceId, reference }: ScopeFailure,
): void {
  const rowScope =
    MasterDataRowSelection.scopeOf(input.resource.rowSelection) ??
    invariantViolation('Explicit scope failure requires its authored selection')
  const holder = rowScope.kind === 'matched' && isRefValueIssue(issue.kind) ? rowScope.direction : undefined
  const namesAncestor = !(holder === 'childRefToAncestor' && instanceId !== undefined)
  const namesChild = !(holder === 'ancestorRefToChild' && ancestorInstanceId !== undefined)
  reportRowScopeFailure(input, {
    kind: 'rowScopeUnresolved',
    resourceId: input.resource.id,
    rowScope,
    issue,
    ...(ancestorInstanceId !== undefined && namesAncestor ? { ancestorInstanceId } : {}),
    ...(instanceId !== undefined && namesChild ? { instanceId } : {}),
    ...(reference === undefined ? {} : { reference }),
  })
}

const toldMarkersOf = ({ resource, rowScopeFilterState }: RowScopeFilterInput): Set<ExpandedEntry> =>
  cachedCompute(rowScopeFilterState.unplacedFailures, resource.id, () => new Set<ExpandedEntry>())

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
export function withoutReportedUnplaced(input: RowScopeFilterInput): readonly ExpandedEntry[] {
  const told = input.rowScopeFilterState.unplacedFailures.get(input.resource.id)
  if (told === undefined || told.size === 0) return input.entries
  const { regular, markers } = partitionUnplaced(input.entries)
  return markers.every((marker) => told.has(marker)) ? regular : input.entries
}
