import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { RuntimeValueBinding, ValueBinding } from '#core/model/bindings/value-binding.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { type BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'

/** What the bindings of a draft hold at a place, also inside a fixed value. */
type BindingDraftReader<Binding extends ValueBinding = RuntimeValueBinding> = {
  readonly at: (path: BindingParameterPath) => Binding | ReturnType<typeof staticValueBinding> | undefined
}

export function createBindingDraftReader<Binding extends ValueBinding>(
  bindings: Iterable<Binding>,
): BindingDraftReader<Binding> {
  const byName = new Map<string, Binding>()
  for (const binding of bindings) if (!byName.has(binding.parameterName)) byName.set(binding.parameterName, binding)
  return {
    at(path) {
      const exact = byName.get(path)
      if (exact !== undefined || ZuqKeyPath.parse(path) !== undefined) return exact
      const value = fixedValueAt(PropertyPath.fromBindingParameterPath(path), byName)
      return value === undefined ? undefined : staticValueBinding(path, value)
    },
  }
}

/** The nearest binding around the place decides. */
function fixedValueAt(path: PropertyPath, byName: ReadonlyMap<string, ValueBinding>): StaticValue | undefined {
  const keys = ValuePath.fromPropertyPath(path)
  for (let count = keys.length - 1; count > 0; count -= 1) {
    const holder = byName.get(ValuePath.format(keys.slice(0, count)))
    if (holder !== undefined) return holder.kind === 'static' ? memberAt(holder.value, keys.slice(count)) : undefined
  }
  return undefined
}

function memberAt(value: StaticValue, keys: ValuePath): StaticValue | undefined {
  let reached: StaticValue | undefined = value
  for (const key of keys) {
    if (typeof key === 'number') reached = Array.isArray(reached) ? reached[key] : undefined
    else reached = isStaticObject(reached) && Object.hasOwn(reached, key) ? reached[key] : undefined
    if (reached === undefined) return undefined
  }
  return reached
}
