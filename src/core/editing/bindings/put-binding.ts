import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import {
  expandStaticAncestors,
  type StaticExpansionIssue,
} from '#core/rows/binding-analysis/fixed-values/static-values.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

type Bindings = readonly RuntimeValueBinding[]

/** The place filled by this binding alone. What a fixed value around it holds besides gets bindings of its own. */
export const putBinding = (bindings: Bindings, binding: RuntimeValueBinding): Result<Bindings, StaticExpansionIssue> =>
  putBindingsAt(bindings, binding.parameterName, [binding])

/** The same with any number of bindings at the place or inside it; none takes away what fills it. */
export function putBindingsAt(
  bindings: Bindings,
  path: BindingParameterPath,
  put: Bindings,
): Result<Bindings, StaticExpansionIssue> {
  return Result.map(expandStaticAncestors(bindings, path, staticValueBinding), (opened) => {
    const isReplaced = (binding: RuntimeValueBinding) =>
      isSameOrDescendantPropertyPath(binding.parameterName, path) || (put.length > 0 && isNullAround(binding, path))
    const place = opened.findIndex(isReplaced)
    const before = opened.slice(0, place === -1 ? opened.length : place)
    return [...before, ...put, ...opened.slice(before.length).filter((binding) => !isReplaced(binding))]
  })
}

/** Nothing fills the place any more. An element of a list stays, also when that was all it had. */
export const clearPlace = (bindings: Bindings, path: BindingParameterPath): Result<Bindings, StaticExpansionIssue> =>
  Result.map(putBindingsAt(bindings, path, []), (cleared) => {
    const { segments } = PropertyPath.fromBindingParameterPath(path)
    const depth = segments.findLastIndex(({ index }) => index !== undefined)
    const element = BindingParameterPath.trusted(PropertyPath.formatSteps(segments.slice(0, depth + 1)))
    const isGone =
      depth !== -1 && !cleared.some(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, element))
    return isGone ? [...cleared, staticValueBinding(element, depth === segments.length - 1 ? null : {})] : cleared
  })

/** Says that something which holds the place is left out. */
const isNullAround = (binding: RuntimeValueBinding, path: BindingParameterPath): boolean =>
  binding.kind === 'static' && binding.value === null && isSameOrDescendantPropertyPath(path, binding.parameterName)
