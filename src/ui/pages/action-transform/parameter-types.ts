import type { PropertyTypeChoice } from '#core/editing/domain-type/views/property-type-options.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'

type ElementType = Exclude<ParameterType, { readonly kind: 'list' }>

/** The type that was chosen for a parameter. What belongs to its kind stays when only the list changes. */
export function chosenParameterType(
  present: ParameterType,
  input: unknown,
  choice: PropertyTypeChoice | undefined,
): ParameterType | undefined {
  if (choice === undefined)
    return present.kind === 'list' ? present.elementType : { kind: 'list', elementType: present }
  const restored = PropertyType.restoreParameter(input)
  return restored.kind === 'success' ? restored.value : undefined
}

/** The type with other values or another target; a list stays one. */
export const withElementType = (type: ParameterType, elementType: ElementType): ParameterType =>
  type.kind === 'list' ? { kind: 'list', elementType } : elementType
