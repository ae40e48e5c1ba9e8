/*
 * Checks the delegations among a transform's outputs: a binding must name a parameter of the
 * called transform and give it a fitting static value or forwarded parameter. The target is
 * resolved from the delegating transform's package, then the bindings are judged independently,
 * with at most one error each. The walk goes over the bindings, so a target parameter that no
 * binding names raises nothing here.
 */
import { StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import type { DelegationParameterBinding } from '#core/model/action-transforms/transform-output.ts'
import { propertyTypeExpression } from '#core/model/canonical-types/type-labels.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import { delegationStaticValueIssue } from '#core/transforms/transform-checks/arguments/argument-errors.ts'
import { ActionTransformArgumentMatcher } from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import type {
  DelegationPlace,
  TransformDelegationError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { TransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'

/** Whether a transform gives those that it calls what their parameters take. */
export const validateDelegationBindings = (
  delegating: VisibleTransform,
  context: TransformValidationContext,
): readonly TransformDelegationError[] =>
  delegating.transform.outputs.flatMap((output, outputIndex) => {
    // Skipped outputs still count in `outputIndex`: a delegation after two mappings has index 2.
    if (output.kind !== 'delegation' || output.invocation.target.kind === 'unselected') return []
    const { transformPackageId: targetPackageId, transformId: targetTransformId } = output.invocation.target
    const resolution = context.bound
      .withPackage(delegating.package)
      .resolveCrossPackageRef(targetPackageId, targetTransformId)
    // With no called transform there are no parameters to compare the bindings with.
    if (resolution.kind === 'failure') return []
    return output.invocation.arguments.flatMap((binding) => {
      const targetParameter = binding.parameterName
      const where = { kind: 'delegation', outputIndex, targetPackageId, targetTransformId, targetParameter } as const
      return bindingError(binding, { where, delegating, called: resolution.target }, context) ?? []
    })
  })

type Call = {
  readonly where: DelegationPlace
  readonly delegating: VisibleTransform
  readonly called: VisibleTransform
}

function bindingError(
  { parameterName, source }: DelegationParameterBinding,
  { where, delegating, called }: Call,
  { catalog, scoped, bound: { project } }: TransformValidationContext,
): TransformDelegationError | undefined {
  // This lookup comes first because both branches below need the target's type.
  const target = called.transform.parameters.getByName(parameterName)
  if (target === undefined) return { kind: 'delegationBindingWithoutParameter', where }
  if (source.kind === 'static') {
    const issue = StaticValueIssue.findArgument({
      value: source.value,
      parameterType: target.type,
      resolveActionLiteralCategory: (name) => catalog.getActionCategory(name),
    })
    return issue && delegationStaticValueIssue(where, issue)
  }
  // A source that is missing is a fault of the transform's structure.
  const forwarded = source.sourceParameter && delegating.transform.parameters.getByName(source.sourceParameter)
  if (forwarded === undefined) return undefined
  // The called package consumes and the delegating one provides. Swapping the ids would look up
  // each side's reference types in the wrong package, where the same type id may name another
  // type.
  const fits = new ActionTransformArgumentMatcher(scoped, called.package.id).delegation(delegating.package.id)
  if (fits(forwarded.type, target.type)) return undefined
  return {
    kind: 'delegationBindingTypeMismatch',
    where,
    sourceParameter: forwarded.name,
    actualType: propertyTypeExpression(forwarded.type, { pkg: delegating.package, project }),
    expectedType: propertyTypeExpression(target.type, { pkg: called.package, project }),
  }
}
