import { hostRowKeyOf, isElementOfHostRow, isSameRowOrigin, isSameSourceRow } from '#core/deploy/reads/element-hosts.ts'
import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId, RowSelection } from '#core/rows/identity/row-selection.ts'
import type { ElementHostRelation } from '#core/rows/row-scopes/element-host-relation.ts'
import { cachedCompute, cachedComputeWeakPair, entryOf } from '#core/values/collections/identity-cache.ts'
import type { FilterChainLink, RowScopeSelectionContext } from './row-scope-filter.ts'
import { inferredHostUnavailable, mountOf, reportRowScopeFailure } from './row-scope-warnings.ts'

const entriesByRowId = new WeakMap<readonly ExpandedEntry[], ReadonlyMap<MountedRowId, readonly ExpandedEntry[]>>()

const entriesOfRow = (entries: readonly ExpandedEntry[], rowId: MountedRowId): readonly ExpandedEntry[] =>
  cachedCompute(entriesByRowId, entries, () => Map.groupBy(entries, (entry) => entry.rowId)).get(rowId) ?? []

function reportUnavailable(
  { input }: RowScopeSelectionContext,
  link: FilterChainLink,
  row?: RowWithOrigin,
  rowId?: MountedRowId,
): void {
  reportRowScopeFailure(input, inferredHostUnavailable(input.resource.id, link, rowId, row))
}

/** For a resource that reads the same rows as its ancestor: the one row itself. */
export function filterSameSource(context: RowScopeSelectionContext, link: FilterChainLink): readonly ExpandedEntry[] {
  const { sourceRow, instanceId } = link
  if (sourceRow?.origin === undefined) {
    reportUnavailable(context, link)
    return []
  }
  return entriesOfRow(context.filteredEntries, instanceId).filter((entry) => {
    if (entry.sourceRow?.origin !== undefined) return isSameSourceRow(entry.sourceRow, sourceRow)
    reportUnavailable(context, link, entry.sourceRow, entry.rowId)
    return false
  })
}

/** For the elements of a list: those that stand in the row of the ancestor. */
export function filterOwnedByAncestor(
  context: RowScopeSelectionContext,
  link: FilterChainLink,
  relation: Exclude<ElementHostRelation, 'unrelated'>,
): readonly ExpandedEntry[] {
  const { input, filteredEntries, childMount } = context
  const { rows: ancestorRows } = mountOf(input, link.mount)
  const { rows: childRows } = mountOf(input, childMount)
  const { sourceRow, instanceId } = link
  const owner = sourceRow?.origin && ancestorRows?.rowWithIdentityOf(sourceRow.instance, sourceRow.origin)
  if (relation === 'unavailable' || childRows === undefined || owner?.instance.id !== instanceId) {
    reportUnavailable(context, link, sourceRow)
    return []
  }
  const { byHost, unresolved } = elementsOf(filteredEntries, childRows)
  for (const { rowId, sourceRow: row } of unresolved) reportUnavailable(context, link, row, rowId)
  return (byHost.get(hostRowKeyOf(owner.instance)) ?? [])
    .filter(({ element }) => isSameRowOrigin(element, owner) && isElementOfHostRow(element.instance, owner.instance))
    .map(({ entry }) => entry)
}

type ElementEntry = { readonly entry: ExpandedEntry; readonly element: RowWithOrigin }

type ElementEntries = {
  readonly byHost: ReadonlyMap<string, readonly ElementEntry[]>
  /** Their rows are no elements that the selection holds. */
  readonly unresolved: readonly ExpandedEntry[]
}

const elementsOfEntries = new WeakMap<readonly ExpandedEntry[], WeakMap<RowSelection, ElementEntries>>()

const elementsOf = (entries: readonly ExpandedEntry[], rows: RowSelection): ElementEntries =>
  cachedComputeWeakPair(elementsOfEntries, entries, rows, () => {
    const byHost = new Map<string, ElementEntry[]>()
    const unresolved: ExpandedEntry[] = []
    for (const entry of entries) {
      const { sourceRow, rowId } = entry
      const element = sourceRow?.origin && rows.rowWithIdentityOf(sourceRow.instance, sourceRow.origin)
      if (element?.instance.kind === 'inlineElement' && element.instance.id === rowId) {
        entryOf(byHost, hostRowKeyOf(element.instance), (): ElementEntry[] => []).push({ entry, element })
      } else {
        unresolved.push(entry)
      }
    }
    return { byHost, unresolved }
  })

/** For the rows that hold the elements of an ancestor: the one that holds this element. */
export function filterByAncestorElementHost(
  { input, filteredEntries }: RowScopeSelectionContext,
  { mount, instanceId }: FilterChainLink,
): readonly ExpandedEntry[] | undefined {
  const ancestor = mountOf(input, mount).rows?.lookupExactId(instanceId)
  const element: MountedRow | undefined = ancestor?.kind === 'unique' ? ancestor.instance : undefined
  return element?.kind === 'inlineElement' ? entriesOfRow(filteredEntries, element.host.instanceId) : undefined
}
