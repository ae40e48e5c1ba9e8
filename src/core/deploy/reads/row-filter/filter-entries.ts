import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import { filterByExplicitScope, withoutReportedUnplaced } from './explicit-scope.ts'
import { filterByInferredScope } from './inferred-scope.ts'
import { filterByParentInstanceIds, validateParentPins } from './parent-pins.ts'
import type { RowScopeFilterInput } from './row-scope-filter.ts'

/**
 * The entries of a resource that belong below the ancestor rows of the chain. What cannot be decided is told in the
 * warning log and left out.
 */
export function filterEntriesByRowScope(input: RowScopeFilterInput): readonly ExpandedEntry[] {
  if (!validateParentPins(input)) return []
  return withoutMarkers(keptEntries(input))
}

function keptEntries(input: RowScopeFilterInput): readonly ExpandedEntry[] {
  if (MasterDataRowSelection.scopeOf(input.resource.rowSelection) !== undefined) {
    return filterByExplicitScope(input, filterByParentInstanceIds(withoutReportedUnplaced(input), input))
  }
  const childMount = input.effectiveMountPaths.get(input.resource.id)
  if (childMount === undefined || input.filterChain.length === 0) return input.entries
  const entries = filterByParentInstanceIds(input.entries, input)
  return entries.length === 0 ? [] : filterByInferredScope(input, childMount, entries)
}

/** Markers only say that a row has no place. */
const withoutMarkers = (entries: readonly ExpandedEntry[]): readonly ExpandedEntry[] =>
  entries.some(isMarker) ? entries.filter((entry) => !isMarker(entry)) : entries

const isMarker = ({ unplacedChildScope, unplacedParentScope }: ExpandedEntry): boolean =>
  unplacedChildScope === true || unplacedParentScope === true
