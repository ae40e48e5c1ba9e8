import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { hasParts } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { type BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

export type FieldPresence = {
  /** The field can be switched off and on as a whole. */
  readonly isOptionalWhole: boolean
  readonly isLeftOut: boolean
}

/** Whether a field that is filled part by part is in what is sent. */
export function fieldPresence(
  slot: CatalogSchemaSlot,
  { bindings, path }: { readonly bindings: readonly RuntimeValueBinding[]; readonly path: BindingParameterPath },
): FieldPresence {
  const filling = bindings.filter(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, path))
  const isLeftOut = filling.every(
    (binding) => binding.kind === 'skip' || (binding.kind === 'static' && binding.value === null),
  )
  return { isOptionalWhole: hasParts(slot.type) && acceptsNull(slot), isLeftOut }
}
