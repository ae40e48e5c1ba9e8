/*
 * Decides whether an error on a call's arguments concerns something that an edit changed, by
 * following the error's path through the new and the previous arguments in step until they differ
 * or the path ends.
 */
import { type TransformArgument, TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'

/** Whether an edit has to answer for an error: it changed the argument that the error concerns. */
export function isSelectedArgumentIssue(
  { where }: Pick<TransformValidationError, 'where'>,
  args: readonly TransformArgument[],
  previousArguments: readonly TransformArgument[],
): boolean {
  if (where.kind !== 'parameter') return true
  let [current, previous] = [args, previousArguments]
  for (const name of [where.parameter, ...(where.nestedPath ?? [])]) {
    const argument = current.find(({ parameterName }) => parameterName === name)
    const before = previous.find(({ parameterName }) => parameterName === name)
    // Added or removed counts as changed; missing on both sides doesn't.
    if (argument === undefined || before === undefined) return argument !== before
    if (argument.source.kind !== 'actionTransformRef' || before.source.kind !== 'actionTransformRef') {
      return !TransformInvocation.sameArgument(argument, before)
    }
    const { invocation } = argument.source
    // Under another target, equal parameter names no longer mean the same thing.
    if (!TransformInvocation.isSameInvocationTarget(invocation, before.source.invocation)) return true
    current = invocation.arguments
    previous = before.source.invocation.arguments
  }
  // Reached when the path ends at a nested call, whose whole argument list then counts.
  return !TransformInvocation.sameArguments(current, previous)
}
