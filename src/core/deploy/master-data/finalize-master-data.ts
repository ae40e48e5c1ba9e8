/*
 * Writes the JSON of a namespace from evaluated bindings and returns it with a trace of its rows.
 * The writing is delegated to the tracing generator, whose trace is then searched for rows that
 * found no place. Warnings from the evaluation, the writing and that search end up in one list, in
 * this order.
 */
import type { MasterDataFormat } from '#core/catalog/models/master-data-format.ts'
import { collectRowsWithoutParentRowWarnings } from '#core/deploy/expansion/unplaced-rows/rows-without-parent.ts'
import { collectUnplacedRows } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { MasterDataBuildInputs } from '#core/deploy/master-data/graph/build-inputs.ts'
import { rootScopeOf } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { Steps } from '#core/values/steps.ts'
import type { AssemblyInput } from './assembly-input.ts'
import type { EvaluatedBindings } from './evaluate-bindings.ts'
import { type MasterDataBuildResult, traceKvxMasterDataJson } from './master-data-json.ts'
import type { MasterDataRowTrace } from './row-trace.ts'

export type FinishedMasterData = { readonly result: MasterDataBuildResult; readonly trace: MasterDataRowTrace }

/** Writes the master data, then looks which rows are not in it. */
export function* finalizeMasterDataBuild(
  { validRoot, scope }: Pick<MasterDataBuildInputs, 'validRoot' | 'scope'>,
  { expandedBindings, warnings: evaluationWarnings }: EvaluatedBindings,
  input: AssemblyInput,
  format: MasterDataFormat,
): Steps<FinishedMasterData> {
  const { topLevelParentId: untraversedRootId, instanceResolver } = input
  // Without a top-level parent there is no root scope, and the returned trace then lacks the root
  // property, which readers of the trace take as a missing root.
  const root =
    untraversedRootId === undefined
      ? undefined
      : rootScopeOf({ scope, validRoot, expandedBindings: expandedBindings.get(validRoot.id) })
  const { result, trace } = yield* traceKvxMasterDataJson(input, format, root)
  // Hands control back to whoever drives the steps, between the writing and the search for
  // unplaced rows.
  yield
  const { rows, omissions, skippedElements, failures } = trace
  // What the fields of the namespace lack is told with the namespace.
  const ofRows = evaluationWarnings.filter(
    (warning) => !('resourceId' in warning) || warning.resourceId !== untraversedRootId,
  )
  // This list has to be complete before the search below, which reads it; the warnings about
  // missing parent rows come from the result of that search and are added last.
  const warnings = [...ofRows, ...result.warnings]
  const resources = input.resources.toArray()
  const built = { resources, expandedBindings, untraversedRootId }
  const unplaced = collectUnplacedRows({ ...built, rows, omissions, skippedElements, scope, warnings })
  return {
    result: {
      ...result,
      warnings: [...warnings, ...collectRowsWithoutParentRowWarnings(unplaced, { ...built, instanceResolver })],
    },
    trace: { rows, omissions, skippedElements, failures, ...(root === undefined ? {} : { root }), unplaced },
  }
}
