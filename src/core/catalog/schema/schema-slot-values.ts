import { Requirement } from '#core/values/conditions/requirement.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { CatalogSchemaSlot, CatalogSchemaType, InnerModelSchemaType } from './schema-type.ts'

/** Value with which a field starts: its catalog default, null where it may be left out, else an empty value. */
export function initialValueOf(slot: CatalogSchemaSlot): StaticValue | undefined {
  return slot.defaultValue ?? (acceptsNull(slot) ? null : nonNullDefaultOf(slot.type))
}

/** Value that a field takes when it is switched on. */
export function enabledDefaultOf(slot: CatalogSchemaSlot): StaticValue | undefined {
  return slot.defaultValue ?? nonNullDefaultOf(slot.type)
}

/**
 * Where no value is right by itself, as for a choice or a time, this is the empty text, which the value checks report
 * until a person decides. An action has no such value.
 */
export function nonNullDefaultOf(type: CatalogSchemaType): StaticValue | undefined {
  switch (type.kind) {
    case 'primitive':
      if (type.primitiveType === 'bool') return false
      return type.primitiveType === 'string' || type.primitiveType === 'timestamp' ? '' : 0
    case 'enum':
    case 'keyRef':
    case 'zuqRef':
      return ''
    case 'array':
    case 'modelArray':
      return []
    case 'innerModel':
      return innerModelDefault(type)
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return undefined
  }
}

/** Only members that start with a value of their own. */
function innerModelDefault({ properties }: InnerModelSchemaType): StaticValue {
  const members: Record<string, StaticValue> = {}
  for (const slot of properties) {
    const value = initialValueOf(slot)
    if (value !== undefined && value !== null) members[slot.name] = value
  }
  return members
}

/** A field whose condition is still open counts as one that may be left out. */
export const acceptsNull = ({ requirement }: Pick<CatalogSchemaSlot, 'type' | 'requirement'>): boolean =>
  !Requirement.isAlwaysRequired(requirement)

/** How the value leaves a required field unanswered; nothing when it answers it or the field may be left out. */
export function emptyRequiredValue(
  slot: Pick<CatalogSchemaSlot, 'type' | 'requirement'>,
  value: StaticValue | undefined,
): 'missing' | 'empty' | undefined {
  if (acceptsNull(slot) || !StaticValue.isEmptyForRequiredCheck(value)) return undefined
  return value === undefined || value === null ? 'missing' : 'empty'
}

/** The inner model of a field, or of the elements of its list. */
export function innerModelOrElementOf(type: CatalogSchemaType): InnerModelSchemaType | undefined {
  if (type.kind === 'array') return innerModelOrElementOf(type.elementType)
  return type.kind === 'innerModel' ? type : undefined
}
