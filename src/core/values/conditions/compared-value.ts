import type { StaticValue } from '#core/values/json/static-value.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import { type ComparisonOperator, isOrderingComparisonOp } from './requirement-condition.ts'

/**
 * Whether a cell of the type can have the value with which a condition compares it. The empty text asks whether there is
 * a value at all. A list, a record, an action or a text per language equals nothing, and any number can be greater than
 * 2.5.
 */
export function canCompare(value: StaticValue, type: PropertyType, operator: ComparisonOperator = 'eq'): boolean {
  if (isOrderingComparisonOp(operator)) return typeof value === 'number' && PropertyType.isNumericPrimitive(type)
  return value === '' || (PropertyType.isScalar(type) && PropertyValue.findStaticValueIssue(value, type) === undefined)
}
