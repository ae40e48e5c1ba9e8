import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { type BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

/** Whether a field that is filled part by part is missing in what is sent. */
export const isFieldLeftOut = (bindings: readonly RuntimeValueBinding[], path: BindingParameterPath): boolean =>
  bindings
    .filter(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, path))
    .every((binding) => isLeftOut(binding) && !isInList(binding.parameterName, path))

export const isLeftOut = (binding: RuntimeValueBinding): boolean =>
  binding.kind === 'skip' || (binding.kind === 'static' && binding.value === null)

/** An element is there as soon as it was added, though nothing stands in it yet. */
const isInList = (parameterName: string, path: BindingParameterPath): boolean =>
  parameterName.slice(path.length).includes('[')
