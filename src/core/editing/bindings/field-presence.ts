import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { type BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

/** Whether a field that is filled part by part is missing in what is sent. */
export const isFieldLeftOut = (bindings: readonly RuntimeValueBinding[], path: BindingParameterPath): boolean =>
  bindings
    .filter(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, path))
    .every((binding) => binding.kind === 'skip' || (binding.kind === 'static' && binding.value === null))
