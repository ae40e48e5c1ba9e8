import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import { type TransformInvocation, TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionName, type UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { duplicateArguments } from './argument-duplicates.ts'
import { BindingStructuralError, type DuplicateTransformArgument } from './structural-error.ts'

/** A path leads to a call that stands in an argument, outermost first. */
type UnselectedCall = {
  readonly code: 'transformUnselected'
  readonly argumentPath?: readonly TransformParameterName[]
}

export type TransformCallIssue = DuplicateTransformArgument | UnselectedCall

/** What an action program lacks or contradicts. */
export type ActionProgramIssue =
  | { readonly code: 'actionProgramMissing' | 'actionNameMissing' | 'actionSourceMissing' | 'actionEntriesEmpty' }
  | { readonly code: 'actionNameInvalid'; readonly actionName: UnverifiedKvxActionName }
  | { readonly code: 'actionRequestIssue'; readonly cause: BindingStructuralError }
  | {
      readonly code: 'actionTransformIssue'
      /** Only a program of several calls has entries. */
      readonly entryIndex?: number
      readonly cause: TransformCallIssue
    }

export const ActionProgramIssue = {
  blocksSave(issue: ActionProgramIssue): boolean {
    switch (issue.code) {
      case 'actionNameInvalid':
        return true
      case 'actionRequestIssue':
        return BindingStructuralError.blocksSave(issue.cause)
      case 'actionTransformIssue':
        return issue.cause.code === 'duplicateTransformArgument'
      case 'actionProgramMissing':
      case 'actionNameMissing':
      case 'actionSourceMissing':
      case 'actionEntriesEmpty':
        return false
      default:
        return assertNever(issue)
    }
  },
}

export function collectProgramStructuralErrors(program: ActionProgram | undefined): readonly ActionProgramIssue[] {
  switch (program?.kind) {
    case undefined:
      return [{ code: 'actionProgramMissing' }]
    case 'concrete':
      return [
        ...actionNameIssues(program.actionName),
        ...program.requestBindings
          .collectStructuralErrors()
          .map((cause): ActionProgramIssue => ({ code: 'actionRequestIssue', cause })),
      ]
    case 'domainProperty':
      return program.source === undefined ? [{ code: 'actionSourceMissing' }] : []
    case 'transform':
      return callIssues(program.invocation).map((cause) => ({ code: 'actionTransformIssue', cause }))
    case 'transformEntries':
      if (program.entries.length === 0) return [{ code: 'actionEntriesEmpty' }]
      return program.entries.flatMap((invocation, entryIndex) =>
        callIssues(invocation).map(
          (cause): ActionProgramIssue => ({ code: 'actionTransformIssue', entryIndex, cause }),
        ),
      )
    default:
      return assertNever(program)
  }
}

function actionNameIssues(actionName: UnverifiedKvxActionName): readonly ActionProgramIssue[] {
  if (actionName.trim() === '') return [{ code: 'actionNameMissing' }]
  return KvxActionName.verify(actionName).kind === 'success' ? [] : [{ code: 'actionNameInvalid', actionName }]
}

const callIssues = (invocation: TransformInvocation): readonly TransformCallIssue[] => [
  ...unselectedCalls(invocation),
  ...duplicateArguments(invocation),
]

/** A call, whoever makes it: the calls inside it stand in its arguments. */
type AnyCall = {
  readonly target: TransformTarget
  readonly arguments: readonly {
    readonly parameterName: TransformParameterName
    readonly source: { readonly kind: string; readonly invocation?: AnyCall }
  }[]
}

/** The calls for which no transform is chosen yet. */
export const unselectedCalls = (
  { target, arguments: args }: AnyCall,
  argumentPath: readonly TransformParameterName[] = [],
): readonly UnselectedCall[] => [
  ...(TransformTarget.isSelected(target) ? [] : [unselectedAt(argumentPath)]),
  ...args.flatMap(({ parameterName, source }) =>
    source.invocation === undefined ? [] : unselectedCalls(source.invocation, [...argumentPath, parameterName]),
  ),
]

const unselectedAt = (argumentPath: readonly TransformParameterName[]): UnselectedCall => ({
  code: 'transformUnselected',
  ...(argumentPath.length === 0 ? {} : { argumentPath }),
})
