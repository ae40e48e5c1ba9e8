import {
  ActionTransformStructuralIssue,
  actionTransformStructuralSeverity,
} from '#core/model/action-transforms/transform-structure.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { TransformArgumentError, TransformValidationError } from './transform-validation-error.ts'

/** The checks of a transform, in the order in which their issues are listed. */
const PHASES = ['delegationResolution', 'catalogValidation', 'argumentValidation'] as const

type TransformValidationPhase = (typeof PHASES)[number]

/** What an error means for those who call the transform. */
type TransformIssueGrade = {
  /** Whether the transform cannot work; else it is unfinished, or merely doubtful. */
  readonly blocking: boolean
  /** Others may have caused it, so that it keeps nobody from saving. */
  readonly toleratedOnSave?: true
  /** Does not block, and yet nothing is generated before somebody finishes it. */
  readonly isUnfinished?: true
}

/** An error of the arguments of a call, with its place in them. */
export type TransformArgumentIssue = TransformIssueGrade & {
  readonly phase: 'argumentValidation'
  readonly error: TransformArgumentError
  /** Positions in the lists of arguments, outermost first. */
  readonly argumentIndexPath: readonly number[]
  /** The error concerns the arguments at that place together. */
  readonly isArgumentSet: boolean
  readonly argumentName?: TransformParameterName
}

export type TransformValidationIssue =
  | TransformArgumentIssue
  | (TransformIssueGrade & {
      readonly phase: Exclude<TransformValidationPhase, 'argumentValidation'>
      readonly error: TransformValidationError
    })

const BLOCKING: TransformIssueGrade = { blocking: true }
const TOLERATED: TransformIssueGrade = { blocking: true, toleratedOnSave: true }
const UNFINISHED: TransformIssueGrade = { blocking: false, isUnfinished: true }
const NOT_BLOCKING: TransformIssueGrade = { blocking: false }

const GRADES: Readonly<
  Record<Exclude<TransformValidationError['kind'], 'structural' | 'parameterTypeMismatch'>, TransformIssueGrade>
> = {
  // The called transform, or the call, is not finished yet.
  unsetTargetOutputAction: UNFINISHED,
  unsetTargetOutputSource: UNFINISHED,
  unsetDelegationBinding: UNFINISHED,
  requiredTargetParameterUnbound: UNFINISHED,

  invalidNestedDelegationTarget: BLOCKING,
  targetPackageNotInClosure: BLOCKING,
  targetNotFoundInPackage: BLOCKING,
  circularReference: BLOCKING,
  undeclaredTargetParameterRead: BLOCKING,
  conditionEvaluationFailed: BLOCKING,
  delegationBindingInvalidStaticValue: BLOCKING,
  delegationBindingUnknownAction: BLOCKING,
  delegationBindingActionCategoryMismatch: BLOCKING,
  delegationBindingTypeMismatch: TOLERATED,
  delegationBindingWithoutParameter: BLOCKING,

  actionCategoryMismatch: BLOCKING,
  unknownOutputAction: NOT_BLOCKING,
  transformCategoryMismatch: BLOCKING,
  unknownActionParameter: BLOCKING,
  parameterNotArray: BLOCKING,
  parameterNotInnerModel: BLOCKING,
  unknownInnerModel: BLOCKING,
  unknownInnerModelProperty: BLOCKING,
  staticValueMismatch: BLOCKING,
  // Some actions are about another player.
  fixedUser: NOT_BLOCKING,
  resourceKeyNotInModel: BLOCKING,
  mountedResourceNoOwnKey: BLOCKING,
  mountedResourcePropertyRequired: BLOCKING,
  mountedResourceUnknownOwnKey: BLOCKING,
  mountedResourcePropertyTypeIncompatible: BLOCKING,
  dependencyResourceNotResolvable: BLOCKING,
  importedResourceNotResolvable: BLOCKING,
  transitiveResourceRefCleared: BLOCKING,
  transitiveMappingRevertUnresolved: BLOCKING,

  // Like a call whose transform is gone.
  argumentTransformNotFound: UNFINISHED,
  argumentActionCategoryMismatch: TOLERATED,
  argumentTransformNotAction: TOLERATED,
  argumentTransformCategoryMismatch: TOLERATED,
  argumentTypeMismatch: TOLERATED,
  argumentInvalidStaticValue: BLOCKING,
  argumentUnknownAction: BLOCKING,
  argumentCircularReference: BLOCKING,
  argumentSourceThroughDependencyResource: BLOCKING,
  argumentSourceUnresolvable: TOLERATED,
  duplicateArgument: BLOCKING,
  argumentWithoutParameter: BLOCKING,
  // A call may stay half filled.
  requiredArgumentMissing: TOLERATED,
}

export function gradeTransformValidationIssue({
  phase,
  error,
  inDelegationTarget,
}: {
  readonly phase: TransformValidationPhase
  readonly error: TransformValidationError
  /** The error lies in a transform that the judged one calls. */
  readonly inDelegationTarget: boolean
}): TransformIssueGrade {
  switch (error.kind) {
    case 'structural':
      return gradeStructuralTransformError(error.error, inDelegationTarget)
    case 'parameterTypeMismatch':
      if (error.severity === 'warning') return NOT_BLOCKING
      return phase === 'catalogValidation' && !inDelegationTarget ? TOLERATED : BLOCKING
    default:
      return GRADES[error.kind]
  }
}

/** A called transform was saved by others, so that its faults keep no caller from saving. */
function gradeStructuralTransformError(
  issue: ActionTransformStructuralIssue,
  inDelegationTarget: boolean,
): TransformIssueGrade {
  const isUnfinished =
    issue.code === 'unsetDelegationParameterBindingSource' ||
    (issue.code === 'resourceKeyWithoutRef' && !issue.isActionSelected)
  if (isUnfinished) return UNFINISHED
  if (actionTransformStructuralSeverity(issue) === 'warning') return NOT_BLOCKING
  return inDelegationTarget || !ActionTransformStructuralIssue.blocksSave(issue) ? TOLERATED : BLOCKING
}

type ListedIssue = { readonly phase: TransformValidationPhase; readonly error: TransformValidationError }

/** Each error once, in the order in which a person reads a transform. */
export function canonicalizeActionTransformIssues<Issue extends ListedIssue>(
  issues: readonly Issue[],
  merge: (first: Issue, second: Issue) => Issue,
): readonly Issue[] {
  const byIdentity = new Map<string, Issue>()
  for (const issue of issues) {
    const identity = errorIdentity(issue.error)
    const first = byIdentity.get(identity)
    byIdentity.set(identity, first === undefined ? issue : merge(first, issue))
  }
  return [...byIdentity.values()].sort(compareActionTransformIssues)
}

function compareActionTransformIssues(a: ListedIssue, b: ListedIssue): number {
  const [first, second] = [placeOf(a.error), placeOf(b.error)]
  return (
    PHASES.indexOf(a.phase) - PHASES.indexOf(b.phase) ||
    first.outputIndex - second.outputIndex ||
    compareIdentifierOrdinal(a.error.kind, b.error.kind) ||
    compareIdentifierOrdinal(first.parameter, second.parameter) ||
    compareIdentifierOrdinal(first.nestedPath, second.nestedPath) ||
    compareIdentifierOrdinal(errorIdentity(a.error), errorIdentity(b.error))
  )
}

const identities = new WeakMap<TransformValidationError, string>()

const errorIdentity = (error: TransformValidationError): string =>
  cachedCompute(identities, error, () => DomainFingerprint.canonicalize(error))

/** What an error lacks stands before what others have. */
const NO_PLACE = { outputIndex: -1, parameter: '', nestedPath: '' }

function placeOf({ where }: TransformValidationError): typeof NO_PLACE {
  switch (where.kind) {
    case 'transform':
      return NO_PLACE
    case 'parameter':
      return { ...NO_PLACE, parameter: where.parameter, nestedPath: where.nestedPath?.join('.') ?? '' }
    case 'output':
      return { ...NO_PLACE, outputIndex: where.outputIndex }
    case 'mapping':
      return { ...NO_PLACE, outputIndex: where.outputIndex, parameter: where.requestParameter }
    case 'delegation':
      return { ...NO_PLACE, outputIndex: where.outputIndex, parameter: where.targetParameter ?? '' }
    default:
      return assertNever(where)
  }
}
