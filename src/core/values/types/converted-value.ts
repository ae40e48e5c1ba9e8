import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { parsePrimitiveText } from './primitive-text.ts'
import type { PropertyType } from './property-type.ts'

/** What a value means once its property has another type: "5" is the number 5. What does not read the same stays. */
export function convertedValue(value: StaticValue, type: PropertyType): StaticValue {
  if (type.kind !== 'primitive') return value
  if (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean') return value
  const read = Result.valueOrUndefined(parsePrimitiveText(String(value), type.primitiveType))
  return read !== undefined && String(read) === String(value) ? read : value
}
