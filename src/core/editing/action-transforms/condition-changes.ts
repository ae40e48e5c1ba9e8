import { TransformCondition } from '#core/model/action-transforms/transform-condition.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import {
  COMPARISON_OPERATORS,
  type ComparisonOperator,
  isOrderingComparisonOp,
} from '#core/values/conditions/requirement-condition.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'

/** Lists and actions cannot be compared. */
export const isConditionable = ({ type }: Pick<ActionTransformParameter, 'type'>): boolean =>
  type.kind !== 'list' && !PropertyType.isAction(type)

/** How a value of the type can be compared. */
export const operatorsFor = (type: ParameterType): readonly ComparisonOperator[] =>
  PropertyType.isNumericPrimitive(type) || PropertyType.isTimestampPrimitive(type)
    ? COMPARISON_OPERATORS
    : COMPARISON_OPERATORS.filter((operator) => !isOrderingComparisonOp(operator))

/** Where the condition for a parameter begins. Only a switch has a value that can be meant without being chosen. */
export const conditionOn = ({ name, type }: ActionTransformParameter): TransformCondition => ({
  sourceParameter: name,
  operator: 'eq',
  value: PropertyType.isBoolPrimitive(type) ? true : null,
})

/**
 * Nothing when the values of the parameter cannot be compared that way, or when nothing changes. A value that does not
 * suit the parameter goes; one that is still to be written keeps nobody from choosing.
 */
export function changeConditionOperator(
  { sourceParameter, operator: present, value: written }: TransformCondition,
  parameterType: ParameterType | undefined,
  operator: ComparisonOperator,
): TransformCondition | undefined {
  if (parameterType === undefined) return undefined
  const isSuited = TransformCondition.collectStructuralIssues(
    { sourceParameter, operator: 'eq', value: written },
    parameterType,
  ).every(({ code }) => code !== 'conditionValueMismatch')
  const value = isSuited ? written : null
  if (operator === present && value === written) return undefined
  return operatorsFor(parameterType).includes(operator) ? { sourceParameter, operator, value } : undefined
}
