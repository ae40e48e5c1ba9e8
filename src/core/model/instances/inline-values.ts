import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'

/** Whether a cell holds no inline value; one without members is a value. */
export const isInlineValueUnset = (value: StaticValue | undefined): value is null | undefined =>
  value === undefined || value === null

/** The same for a member of one. */
export const isInlineMemberUnset = (type: PropertyType, value: StaticValue | undefined): boolean =>
  PropertyValue.isUnsetStoredCell(type, value)
