import { ACTION_REQUEST_FIELD } from '#core/model/bindings/action-program.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** Why a value cannot be bound part by part. */
export type StaticExpansionIssue =
  | { readonly kind: 'invalidArrayPath'; readonly path: BindingParameterPath }
  | { readonly kind: 'staticObjectKeyNotFieldName'; readonly parameterName: string; readonly key: string }

type MakeBinding<Binding> = (path: BindingParameterPath, value: StaticValue) => Binding

/** One binding for each element or member, in their order. A single value has none. */
export function expandStaticContainer<Binding>(
  path: BindingParameterPath,
  value: StaticValue,
  makeBinding: MakeBinding<Binding>,
): Result<readonly Binding[], StaticExpansionIssue> {
  if (isStaticList(value)) {
    const isNamed = BindingParameterPath.canIndex(path, Math.max(0, value.length - 1))
    if (!isNamed) return Result.failure({ kind: 'invalidArrayPath', path })
    return Result.success(value.map((item, index) => makeBinding(BindingParameterPath.element(path, index), item)))
  }
  const members = isStaticObject(value) ? Object.entries(value) : []
  return Result.traverse(members, ([key, member]) => {
    const name = KvxPropertyName.create(key)
    return name.kind === 'success'
      ? Result.success(makeBinding(BindingParameterPath.child(path, name.value), member))
      : Result.failure({ kind: 'staticObjectKeyNotFieldName', parameterName: withoutRequestField(path), key })
  })
}

const REQUEST_PREFIX = `${ACTION_REQUEST_FIELD}.`

/** People know the fields of a request by their own names. */
const withoutRequestField = (path: BindingParameterPath): string =>
  path.startsWith(REQUEST_PREFIX) && path.length > REQUEST_PREFIX.length ? path.slice(REQUEST_PREFIX.length) : path

/** Opens every fixed value that holds the place of the path, so that the place can get a binding of its own. */
export function expandStaticAncestors<Binding extends ValueBinding>(
  bindings: readonly Binding[],
  path: string,
  makeBinding: MakeBinding<Binding>,
): Result<readonly Binding[], StaticExpansionIssue> {
  const target = PropertyPath.parse(path)
  if (target === undefined) return Result.success(bindings)
  let expanded = bindings
  for (;;) {
    const holder = expanded.find((binding) => isContainerAbove(binding, target))
    if (holder?.kind !== 'static') return Result.success(expanded)
    const parts = expandStaticContainer(holder.parameterName, holder.value, makeBinding)
    if (parts.kind === 'failure') return parts
    expanded = [...expanded.filter((binding) => binding !== holder), ...parts.value]
  }
}

function isContainerAbove(binding: ValueBinding, target: PropertyPath): boolean {
  if (binding.kind !== 'static' || typeof binding.value !== 'object' || binding.value === null) return false
  return PropertyPath.isAncestorOf(PropertyPath.fromBindingParameterPath(binding.parameterName), target)
}
