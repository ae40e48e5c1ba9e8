import type { CrossProductParents, ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import { ParentPlacement } from '#core/deploy/reads/parent-rows/parent-placement.ts'
import { placeRowAmongParents } from '#core/deploy/reads/parent-rows/place-row.ts'
import type { InstanceResolverRow } from '#core/rows/identity/row-selection.ts'
import { ROWS_A_STEP, type Steps } from '#core/values/steps.ts'
import { expandInstance } from './expand-instance.ts'
import type { BindingExpansionContext } from './expansion-context.ts'
import type { BindingExpansionWarning } from './expansion-warnings.ts'
import { collectUnplacedParents, indexReverseRowScope } from './reverse-row-scope.ts'
import { diagnoseUnplacedDefinitions, diagnoseUnplacedSources } from './unplaced-rows/unplaced-diagnostics.ts'

type ExpandedRows = {
  readonly entries: readonly ExpandedEntry[]
  readonly warnings: readonly BindingExpansionWarning[]
}

/** One entry for each row. What a binding reads of a parent follows from the row itself. */
export function* expandRows(
  context: BindingExpansionContext,
  rows: readonly InstanceResolverRow[],
): Steps<ExpandedRows> {
  const warnings: BindingExpansionWarning[] = []
  const entries: ExpandedEntry[] = []
  for (const row of rows) {
    if (entries.length % ROWS_A_STEP === 0) yield
    const expanded = expandInstance(context, row)
    for (const warning of expanded.warnings) warnings.push(warning)
    entries.push(expanded.entry)
  }
  return { entries, warnings }
}

/** One entry for each row and each choice of parent rows. The order is that of the output. */
export function* expandCrossProductParentRows(
  context: BindingExpansionContext,
  rows: readonly InstanceResolverRow[],
  parents: CrossProductParents,
): Steps<ExpandedRows> {
  const { resource, scope, instanceResolver, instanceView } = context
  const instances = rows.map(({ instance }) => instance)
  const index = indexReverseRowScope(context, instances, parents)
  const unplaced = collectUnplacedParents(context, rows, index)
  const entries = [...unplaced.entries]
  const warnings = [...unplaced.warnings]
  const warn = (found: readonly BindingExpansionWarning[]): void => {
    for (const warning of found) warnings.push(warning)
  }
  let isDiagnosed = unplaced.diagnosed
  const placement = new ParentPlacement({
    parents,
    instanceResolver,
    instanceView,
    scope,
    resource: resource.authoredResource,
  })
  for (const [number, sourceRow] of rows.entries()) {
    if (number % ROWS_A_STEP === 0) yield
    const { instance: row } = sourceRow
    const rowId = row.id
    const selectedParents = index && (index.byChild.get(row) ?? [])
    const placed = placeRowAmongParents(placement, { row, sourceRow, selectedParents })
    warn(placed.warnings)
    const { isRowScopeUnplaced, combinations } = placed
    if (isRowScopeUnplaced || (index !== undefined && combinations.length === 0)) {
      warn(diagnoseUnplacedSources(context, sourceRow))
    }
    if (isRowScopeUnplaced) {
      if (!isDiagnosed) warn(diagnoseUnplacedDefinitions(context, sourceRow))
      isDiagnosed = true
      entries.push({ rowId, bindings: [], parentInstanceIds: new Map(), unplacedChildScope: true, sourceRow })
      continue
    }
    for (const { parentInstanceIds, overrides: parentInstanceRows } of combinations) {
      const expanded = expandInstance(context, sourceRow, parentInstanceRows)
      entries.push({ ...expanded.entry, parentInstanceIds, parentInstanceRows })
      warn(expanded.warnings)
    }
  }
  return { entries, warnings }
}
