import type { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import {
  buildRequirementContext,
  type ConditionedProperty,
  type ConditionValue,
  INDETERMINATE,
  type RequirementContext,
} from './condition-evaluation.ts'

export type ConditionedCell = ConditionedProperty & { readonly type: PropertyType }

/** What conditions read in the cells of a row. A cell that looks empty has no value for them, whatever is stored. */
export const buildCellContext = <P extends ConditionedCell>(
  properties: readonly P[],
  storedValueOf: (property: P) => ConditionValue | undefined,
): RequirementContext =>
  buildRequirementContext(properties, (property) => {
    const value = storedValueOf(property)
    return value !== INDETERMINATE && PropertyValue.isUnsetStoredCell(property.type, value) ? null : value
  })
