import { ACTION_PROGRAM_PATH, type ActionProgram } from '#core/model/bindings/action-program.ts'
import type { TransformInvocation, TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import {
  collectArgumentIssues,
  type InvocationValidationContext,
} from '#core/transforms/transform-checks/arguments/property-arguments.ts'
import { collectActionTransformDiagnostics } from '#core/transforms/transform-checks/transform-diagnostics.ts'
import {
  canonicalizeActionTransformIssues,
  type TransformArgumentIssue,
  type TransformValidationIssue,
} from '#core/transforms/transform-checks/transform-issues.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { ParameterBindingError } from './binding-issues.ts'
import type { BindingValidationWarning, SourceStateWarning, TransformValidationWarning } from './binding-warnings.ts'

/** An error of a call with the part of it that is wrong. */
export type CallError = {
  /** Whether it concerns an argument, or the transform that is called. */
  readonly role: 'argument' | 'target'
  readonly entryIndex?: number | undefined
  readonly error: ParameterBindingError
  readonly transformError: TransformValidationError
} & Partial<Pick<TransformArgumentIssue, 'argumentIndexPath' | 'isArgumentSet' | 'argumentName'>>

export type ProgramFindings = {
  readonly errors: readonly ParameterBindingError[]
  readonly warnings: readonly BindingValidationWarning[]
  /** The errors as often as they are there, with the part of the call that each concerns. */
  readonly callErrors: readonly CallError[]
}

const NO_FINDINGS: ProgramFindings = { errors: [], warnings: [], callErrors: [] }

/** Where findings of a call are told: at the program, and in one with several calls at that call. */
type CallPlace = { readonly parameterName: string; readonly entryIndex?: number | undefined }

/** Nothing while no transform is chosen, which is a fault of the program's structure. */
export function lookupInvocationTarget(
  target: TransformTarget,
  place: CallPlace,
  {
    resolution: resolver,
  }: { readonly resolution: Pick<InvocationValidationContext['resolution'], 'resolveCrossPackageRef'> },
): { readonly target?: VisibleTransform; readonly warning?: SourceStateWarning } {
  if (target.kind === 'unselected') return {}
  const { transformPackageId, transformId } = target
  const resolution = resolver.resolveCrossPackageRef(transformPackageId, transformId)
  if (resolution.kind === 'resolved') return { target: resolution.target }
  const { reason } = resolution
  const code = 'transformNotFound'
  return { warning: { kind: 'sourceStateWarning', code, ...place, transformPackageId, transformId, reason } }
}

type JudgedInvocation = {
  readonly invocation: TransformInvocation
  readonly context: InvocationValidationContext
}

/** Faults of a call and of the transform that it runs. */
function validateTransformInvocation(
  target: VisibleTransform,
  { invocation, context }: JudgedInvocation,
  place: CallPlace,
): ProgramFindings {
  const issues: readonly TransformValidationIssue[] = [
    // The call works with a player who is always the same, so that only the transform itself is told.
    ...collectActionTransformDiagnostics(target, context, true).filter(({ error }) => error.kind !== 'fixedUser'),
    ...collectArgumentIssues(target, invocation.arguments, context),
  ]
  const listed = canonicalizeActionTransformIssues(issues, worseIssue)
  return {
    errors: listed.filter(({ blocking }) => blocking).map((issue) => errorOf(issue, place)),
    warnings: listed.filter(({ blocking }) => !blocking).map((issue) => warningOf(issue, place)),
    callErrors: callErrorsOf(issues, place),
  }
}

const severityOf = ({ blocking, toleratedOnSave }: TransformValidationIssue): number =>
  (blocking ? 2 : 0) + (toleratedOnSave === true ? 0 : 1)

const worseIssue = (first: TransformValidationIssue, second: TransformValidationIssue): TransformValidationIssue =>
  severityOf(second) > severityOf(first) ? second : first

const errorOf = (
  { error: transformError, toleratedOnSave }: Pick<TransformValidationIssue, 'error' | 'toleratedOnSave'>,
  place: CallPlace,
): ParameterBindingError => ({
  kind: 'perParameter',
  code: 'transformInvalid',
  ...place,
  transformError,
  ...(toleratedOnSave === true ? { toleratedOnSave } : {}),
})

const warningOf = (
  { error: transformError, isUnfinished }: TransformValidationIssue,
  place: CallPlace,
): TransformValidationWarning => ({
  kind: 'transformValidationWarning',
  ...place,
  transformError,
  transformSeverity: isUnfinished === true ? 'error' : 'warning',
  blocksGeneration: isUnfinished === true,
})

const callErrorsOf = (issues: readonly TransformValidationIssue[], place: CallPlace): readonly CallError[] =>
  issues
    .filter(({ blocking }) => blocking)
    .map((issue) => {
      const fact = { entryIndex: place.entryIndex, error: errorOf(issue, place), transformError: issue.error }
      if (issue.phase !== 'argumentValidation') return { role: 'target', ...fact }
      const { argumentIndexPath, isArgumentSet, argumentName } = issue
      return { role: 'argument', ...fact, argumentIndexPath, isArgumentSet, argumentName }
    })

/** A call of a program, which takes actions of one category. */
export function collectTransformInvocationValidationIssues({
  expectedCategory,
  entryIndex,
  ...judged
}: JudgedInvocation & {
  readonly expectedCategory?: ActionCategory | undefined
  readonly entryIndex?: number | undefined
}): ProgramFindings {
  const { invocation, context } = judged
  const place: CallPlace = {
    parameterName: ACTION_PROGRAM_PATH,
    ...(entryIndex === undefined ? {} : { entryIndex }),
  }
  const { target, warning } = lookupInvocationTarget(invocation.target, place, context)
  if (target === undefined) return warning === undefined ? NO_FINDINGS : { ...NO_FINDINGS, warnings: [warning] }
  const findings = validateTransformInvocation(target, judged, place)
  const actualCategory = target.transform.category
  if (expectedCategory === undefined || expectedCategory === actualCategory) return findings
  const transformError: TransformValidationError = {
    kind: 'transformCategoryMismatch',
    where: { kind: 'transform' },
    actualCategory,
    expectedCategory,
  }
  const error = errorOf({ error: transformError }, place)
  return {
    ...findings,
    errors: [...findings.errors, error],
    callErrors: [...findings.callErrors, { role: 'target', entryIndex, error, transformError }],
  }
}

/** All calls of a program with several. */
export function collectTransformEntriesIssues(
  { entries }: Extract<ActionProgram, { readonly kind: 'transformEntries' }>,
  {
    context,
    category,
  }: {
    readonly context: InvocationValidationContext
    readonly category?: ActionCategory | undefined
  },
): ProgramFindings {
  const findings = entries.map((invocation, entryIndex) =>
    collectTransformInvocationValidationIssues({
      invocation,
      context,
      entryIndex,
      expectedCategory: category,
    }),
  )
  return {
    errors: findings.flatMap(({ errors }) => errors),
    warnings: findings.flatMap(({ warnings }) => warnings),
    callErrors: findings.flatMap(({ callErrors }) => callErrors),
  }
}
