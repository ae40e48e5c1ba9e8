import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type { BindingExpansionWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { filterInstanceBindingsByCondition } from '#core/deploy/expansion/row-json/sent-bindings.ts'
import type { ExpandedBinding, ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { referenceReadOf } from './warning-keys.ts'

/** They name a field, but it is the row that is left out. */
const ROW_WARNINGS: ReadonlySet<BindingExpansionWarning['kind']> = new Set([
  'ambiguousParentInstance',
  'parentScopeUnresolved',
])

/** Marks warnings about values for fields that the catalog's conditions leave out of every row concerned. */
export function markUnsentFieldWarnings(
  expanded: ExpandedBindings,
  model: ModelCatalog | undefined,
  catalog: Catalog,
): readonly BindingExpansionWarning[] {
  const { warnings } = expanded
  if (model === undefined || warnings.length === 0) return warnings
  const bindingsOf = bindingsByRow(expanded)
  const sent = new Map<string, boolean>()
  return mapIfChanged(warnings, (warning) => {
    const field = fieldOf(warning)
    if (field === undefined || !('instanceId' in warning) || ROW_WARNINGS.has(warning.kind)) return warning
    // Other warnings stand for all rows with the same fault.
    const rowId = referenceReadOf(warning) === undefined ? undefined : warning.instanceId
    const isSent = cachedCompute(sent, JSON.stringify([field, rowId]), () => {
      const rows = bindingsOf(rowId)
      return rows.length === 0 || rows.some((bindings) => isFieldSent(field, bindings, model, catalog))
    })
    return isSent ? warning : { ...warning, unsentField: true }
  })
}

/** What an action property's program reads is about that property. */
function fieldOf(warning: BindingExpansionWarning): BindingParameterPath | undefined {
  const name = warning.actionProperty ?? ('parameterName' in warning ? warning.parameterName : undefined)
  return Result.valueOrUndefined(BindingParameterPath.create(name))
}

type RowBindings = readonly ExpandedBinding[]

/** Without a row id, those of every row. */
function bindingsByRow(expanded: ExpandedBindings): (rowId: string | undefined) => readonly RowBindings[] {
  if (expanded.kind === 'unmountedSingleEntry') return () => [expanded.singleEntry.bindings]
  const entries = expanded.entries.filter((entry) => !entry.unplacedChildScope && !entry.unplacedParentScope)
  const all = entries.map(({ bindings }) => bindings)
  const byId = Map.groupBy<string, ExpandedEntry>(entries, (entry) => entry.rowId)
  return (rowId) => (rowId === undefined ? all : (byId.get(rowId) ?? []).map(({ bindings }) => bindings))
}

function isFieldSent(
  parameterName: BindingParameterPath,
  bindings: RowBindings,
  model: ModelCatalog,
  catalog: Catalog,
): boolean {
  const probe = { parameterName, value: null }
  const others = bindings.filter((binding) => binding.parameterName !== parameterName)
  return filterInstanceBindingsByCondition([...others, probe], model, { catalog }).includes(probe)
}
