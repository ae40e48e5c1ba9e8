import type { RowBindingContext } from '#core/deploy/expansion/expansion-context.ts'
import type { BindingExpansionWarning, TransformCallSite } from '#core/deploy/expansion/expansion-warnings.ts'
import { resolveExpansionSource } from '#core/deploy/expansion/read-expansion-source.ts'
import { expandBindingsForInstance } from '#core/deploy/expansion/slot-bindings.ts'
import type { ExpandedProgram } from '#core/deploy/reads/expanded-entry.ts'
import {
  ACTION_PROGRAM_PATH,
  ActionProgram,
  type TransformEntriesProgram,
  type TransformProgram,
} from '#core/model/bindings/action-program.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import type { MasterDataProgramSlot } from '#core/model/resources/master-data/program-scopes.ts'
import { projectConcreteProgramRequestBindings } from '#core/transforms/requests/request-projection.ts'
import { assertNever } from '#core/values/invariant.ts'
import { resolveInvocationTarget, resolveTransformArguments, transformRunOf } from './row-transform-calls.ts'
import {
  type ActionsValue,
  evaluateTransform,
  listOfActions,
  type MatchedAction,
  selectSingleTransformOutput,
} from './transform-evaluation.ts'

type ExpandedProgramResult = {
  readonly program?: ExpandedProgram
  readonly warnings: readonly BindingExpansionWarning[]
}

const NO_PROGRAM: ExpandedProgramResult = { warnings: [] }

/** The action of one row, or nothing when the row gets none. */
export function expandProgramForInstance(
  context: RowBindingContext,
  slot: MasterDataProgramSlot,
): ExpandedProgramResult {
  const { actionProgram: program } = context.expansion.resource
  if (program === undefined) return NO_PROGRAM
  const reading = { ...context, programRead: { owner: program, slot } }
  switch (program.kind) {
    case 'concrete': {
      const { actionName } = program
      const { bindings, warnings } = expandBindingsForInstance(context, program.requestBindings, { slot, program })
      const requestBindings = projectConcreteProgramRequestBindings(actionName, bindings, context.expansion.catalog)
      return { program: { kind: 'concrete', actionName, requestBindings }, warnings }
    }
    case 'domainProperty': {
      if (program.source === undefined) return NO_PROGRAM
      const { value, warnings } = resolveExpansionSource(reading, ACTION_PROGRAM_PATH, program.source)
      return { ...(value === undefined ? {} : { program: { kind: 'evaluated', value } }), warnings }
    }
    case 'transform':
    case 'transformEntries':
      return expandTransformProgram(reading, slot, program)
    default:
      return assertNever(program)
  }
}

/** The place of a program's call. Only programs with several calls number them. */
export const programCallSite = (
  { row }: RowBindingContext,
  { kind }: Pick<ActionProgram, 'kind'>,
  entryIndex: number,
): TransformCallSite => ({
  instanceId: row.instance.id,
  parameterName: ACTION_PROGRAM_PATH,
  ...(kind === 'transformEntries' ? { entryIndex } : {}),
})

function expandTransformProgram(
  context: RowBindingContext,
  slot: MasterDataProgramSlot,
  program: TransformProgram | TransformEntriesProgram,
): ExpandedProgramResult {
  const { programShape } = context.expansion
  if (programShape.kind === 'unknown') {
    const { reason } = programShape
    return { warnings: [{ kind: 'transformTargetShapeUnknown', parameterName: ACTION_PROGRAM_PATH, reason }] }
  }
  const calls = ActionProgram.transformInvocations(program).map((invocation, index) =>
    callTransform(invocation, programCallSite(context, program, index), context),
  )
  const warnings = calls.flatMap((call) => call.warnings)
  const ran = calls.flatMap(({ transform }) => transform ?? [])
  const actions = calls.flatMap(({ matchedActions }) => matchedActions)
  const [transform] = ran
  if (transform === undefined) return { warnings }
  // A resource that is an action itself has one entry for each action.
  if (slot.kind === 'rootProgram' || programShape.kind === 'list') {
    return { program: evaluatedProgram(listOfActions(actions)), warnings }
  }
  const { action, warning } = selectSingleTransformOutput(actions, {
    ...programCallSite(context, program, 0),
    transformPackageId: transform.package.id,
    transformId: transform.transform.id,
  })
  return {
    ...(action === undefined ? {} : { program: evaluatedProgram(action) }),
    warnings: warning === undefined ? warnings : [...warnings, warning],
  }
}

type CalledTransform = {
  /** Absent when it could not run. */
  readonly transform?: VisibleTransform
  readonly matchedActions: readonly MatchedAction[]
  readonly warnings: readonly BindingExpansionWarning[]
}

function callTransform(
  invocation: TransformInvocation,
  call: TransformCallSite,
  context: RowBindingContext,
): CalledTransform {
  const { target, warning } = resolveInvocationTarget(invocation, call, context)
  if (target === undefined) return { matchedActions: [], warnings: warning === undefined ? [] : [warning] }
  const { args, warnings } = resolveTransformArguments(target, invocation.arguments, context, { call })
  if (args === undefined) return { matchedActions: [], warnings }
  const evaluation = evaluateTransform(target, args, transformRunOf(context, call))
  return {
    transform: target,
    matchedActions: evaluation.matchedActions,
    warnings: [...warnings, ...evaluation.warnings, ...evaluation.rowDependentMissing],
  }
}

/** The value that a field takes, once nothing of it has to be read any more. */
export const evaluatedProgram = ({ value, runtimePaths }: ActionsValue): ExpandedProgram => ({
  kind: 'evaluated',
  value,
  ...(runtimePaths.length === 0 ? {} : { runtimePaths }),
})
