import { isLeftOut } from '#core/editing/bindings/field-presence.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'

/** Whether the binding gives the field a value, and does not only say that it has none. */
export const isFilled = (
  binding: RuntimeValueBinding | undefined,
): binding is Exclude<RuntimeValueBinding, { readonly kind: 'skip' }> => binding !== undefined && !isLeftOut(binding)
