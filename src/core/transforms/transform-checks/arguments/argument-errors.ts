/*
 * Turns what the argument walk meets into errors that can be shown for a transform's arguments.
 * `captureTransformArgumentErrors` runs the walk for a resource's call and keeps each error with
 * its position, while `argumentEventError` translates a single event and can be used by itself.
 * Faulty fixed values have two translations, one for arguments of a call and one for a transform
 * that delegates to another, with the same cases but different kinds of error.
 */
import type { StaticArgumentIssue } from '#core/catalog/values/static-value-issue.ts'
import type { TransformArgument } from '#core/model/bindings/transform-invocation.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import type { ActionTransformResolver } from '#core/transforms/requests/transform-expansion.ts'
import type { TransformArgumentIssue } from '#core/transforms/transform-checks/transform-issues.ts'
import type {
  ArgumentPlace,
  DelegationPlace,
  TransformArgumentError,
  TransformDelegationError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import {
  type ArgumentPosition,
  type ArgumentValidationEvent,
  bindingArgumentNode,
  collectTransformArgumentValidationEvents,
} from './argument-walk.ts'

export type LocatedArgumentError = Pick<
  TransformArgumentIssue,
  'error' | 'argumentIndexPath' | 'isArgumentSet' | 'argumentName'
>

/** What is wrong with the arguments of a resource's call but for the properties that they read. */
export const captureTransformArgumentErrors = (
  target: VisibleTransform,
  args: readonly TransformArgument[],
  transformLookup: ActionTransformResolver,
): readonly LocatedArgumentError[] =>
  collectTransformArgumentValidationEvents(target, args.map(bindingArgumentNode), {
    transformLookup,
    // The category comes from the same catalog that the lookup uses, so literals and references
    // are judged against one state.
    resolveActionLiteralCategory: (name) => transformLookup.catalog.getActionCategory(name),
    inspectsUndeclaredParameters: false,
  }).flatMap((event) => {
    const error = argumentEventError(event)
    // `argumentName` is the innermost argument, while `where` starts from the outermost. For a bad
    // `price` inside `reward` the name is `price`, and the place is `reward` with the nested path
    // `price`.
    const { argumentIndexPath, isArgumentSet, parameterName: argumentName } = event
    return error === undefined ? [] : [{ error, argumentIndexPath, isArgumentSet, argumentName }]
  })

/** Nothing for a property, which is judged where it is read. */
export function argumentEventError(event: ArgumentValidationEvent): TransformArgumentError | undefined {
  const where = placeOf(event)
  switch (event.kind) {
    case 'argumentSetIssue':
      // The names of the issues serve directly as kinds of error, so the two sets of names have to
      // stay the same.
      return { kind: event.issue, where }
    case 'literalIssue':
      return argumentStaticValueIssue(where, event.issue)
    case 'referenceMissing':
      return { kind: 'argumentTransformNotFound', where, ...event.reference }
    case 'referenceCategoryMismatch': {
      const { actualCategory, expectedCategory } = event
      // No expected category means that the parameter takes no action at all, which is a different
      // mistake from taking one of another category.
      return expectedCategory === undefined
        ? { kind: 'argumentTransformNotAction', where, actualCategory }
        : { kind: 'argumentTransformCategoryMismatch', where, actualCategory, expectedCategory }
    }
    case 'referenceCircular':
      return { kind: 'argumentCircularReference', where }
    case 'propertyArgument':
      return undefined
    default:
      return assertNever(event)
  }
}

/**
 * The nested path is left out at the top level instead of being set to `undefined`, so that the
 * key is absent there.
 */
const placeOf = ({ anchor: { parameterName, nestedArgumentPath } }: ArgumentPosition): ArgumentPlace => ({
  kind: 'parameter',
  parameter: parameterName,
  ...(nestedArgumentPath === undefined ? {} : { nestedPath: nestedArgumentPath }),
})

function argumentStaticValueIssue(where: ArgumentPlace, issue: StaticArgumentIssue): TransformArgumentError {
  switch (issue.kind) {
    case 'shape':
      return { kind: 'argumentInvalidStaticValue', where, issue: issue.detail }
    case 'unknownActionName':
      return { kind: 'argumentUnknownAction', where, actionName: issue.actionName }
    case 'categoryMismatch':
      // `kind` has to follow the spread, because the issue brings its own `kind`, which would
      // otherwise replace the one of the error.
      return { ...issue, kind: 'argumentActionCategoryMismatch', where }
    default:
      return assertNever(issue)
  }
}

/** The same for an argument of a transform that calls another one. */
export function delegationStaticValueIssue(
  where: DelegationPlace,
  issue: StaticArgumentIssue,
): TransformDelegationError {
  // Has to cover the same kinds as `argumentStaticValueIssue`; `assertNever` makes the type check
  // fail when a new kind is left out.
  switch (issue.kind) {
    case 'shape':
      return { kind: 'delegationBindingInvalidStaticValue', where, issue: issue.detail }
    case 'unknownActionName':
      return { kind: 'delegationBindingUnknownAction', where, actionName: issue.actionName }
    case 'categoryMismatch':
      return { ...issue, kind: 'delegationBindingActionCategoryMismatch', where }
    default:
      return assertNever(issue)
  }
}
