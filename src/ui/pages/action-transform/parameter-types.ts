import type { PropertyTypeChoice } from '#core/editing/domain-type/views/property-type-options.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'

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
