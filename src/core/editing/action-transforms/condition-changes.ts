import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { TransformCondition } from '#core/model/action-transforms/transform-condition.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import {
  COMPARISON_OPERATORS,
  type ComparisonOperator,
  isOrderingComparisonOp,
} from '#core/values/conditions/requirement-condition.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { convertedValue } from '#core/values/types/converted-value.ts'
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
export const conditionOn = ({ name, type }: Pick<ActionTransformParameter, 'name' | 'type'>): TransformCondition => ({
  sourceParameter: name,
  operator: 'eq',
  value: PropertyType.isBoolPrimitive(type) ? true : null,
})

/**
 * Nothing when the values of the parameter cannot be compared that way, or when nothing changes. A value that does not
 * suit the parameter goes; one that is still to be written keeps nobody from choosing.
 */
export function changeConditionOperator(
  condition: TransformCondition,
  parameterType: ParameterType | undefined,
  operator: ComparisonOperator,
): TransformCondition | undefined {
  if (parameterType === undefined || !operatorsFor(parameterType).includes(operator)) return undefined
  const changed = suitedTo({ ...condition, operator }, parameterType)
  return operator === condition.operator && changed.value === condition.value ? undefined : changed
}

/** The condition with a value that the parameter can have, if there is one. */
function suitedTo(condition: TransformCondition, type: ParameterType): TransformCondition {
  const { sourceParameter } = condition
  const value = convertedValue(condition.value, type)
  const isMismatch = TransformCondition.collectStructuralIssues({ sourceParameter, operator: 'eq', value }, type).some(
    ({ code }) => code === 'conditionValueMismatch',
  )
  return withMembers(condition, {
    value: isMismatch && value !== null ? conditionOn({ name: sourceParameter, type }).value : value,
  })
}

/**
 * The edited transform, whose conditions take the types of their parameters where their values can be read there. All
 * else stays for its finding: any other comparison would ask for something that nobody has chosen.
 */
export function withConvertedConditions(edited: ActionTransform, before: ActionTransform): ActionTransform {
  const textIn = ({ parameters }: ActionTransform, { sourceParameter, operator, value }: TransformCondition) =>
    DomainFingerprint.canonicalize({ type: parameters.getByName(sourceParameter)?.type, operator, value })
  const known = new Set(
    before.outputs.flatMap((output) =>
      output.kind === 'direct' ? output.conditions.map((condition) => textIn(before, condition)) : [],
    ),
  )
  const outputs = mapIfChanged(edited.outputs, (output) => {
    if (output.kind !== 'direct') return output
    const conditions = mapIfChanged(output.conditions, (condition) => {
      const type = edited.parameters.getByName(condition.sourceParameter)?.type
      return type === undefined || known.has(textIn(edited, condition))
        ? condition
        : withMembers(condition, { value: convertedValue(condition.value, type) })
    })
    return withMembers(output, { conditions })
  })
  return withMembers(edited, { outputs })
}
