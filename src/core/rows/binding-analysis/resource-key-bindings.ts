import {
  type ResourceKeyBinding,
  type RuntimeValueBinding,
  StaticValueBinding,
} from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** How a request follows when its resource refers to another resource, or to none. */
export type ResourceRefChange = {
  /** The key of the new reference. */
  readonly resourceRef?: string
  /** Parameters of the action that name the referenced resource. */
  readonly resourceKeyParameters: readonly KvxActionParameterName[]
  readonly actionName?: string
  /** The values with which the parameters of an action start. */
  readonly resolveResourceKeyDefaults?: (actionName: string) => ReadonlyMap<string, StaticValue>
}

export type ResourceRefPlan = {
  readonly retainedBindings: readonly RuntimeValueBinding[]
  readonly replacements: readonly (
    | Pick<ResourceKeyBinding, 'kind' | 'parameterName'>
    | Pick<StaticValueBinding, 'kind' | 'parameterName' | 'value'>
  )[]
}

/** The referenced resource fills the parameters that name it; keys that it no longer gives become fixed values. */
export function planResourceRefBindings({
  bindings,
  resourceRef,
  resourceKeyParameters,
  actionName,
  resolveResourceKeyDefaults,
}: ResourceRefChange & { readonly bindings: Iterable<RuntimeValueBinding> }): ResourceRefPlan {
  const all = [...bindings]
  const defaults = actionName === undefined ? undefined : resolveResourceKeyDefaults?.(actionName)
  const filled = new Set<string>(resourceRef === undefined ? [] : resourceKeyParameters)
  const released = all.filter(({ kind, parameterName }) => kind === 'resourceKey' && !filled.has(parameterName))
  return {
    retainedBindings: all.filter(({ kind, parameterName }) => kind !== 'resourceKey' && !filled.has(parameterName)),
    replacements: [
      ...Array.from(filled, (name) => ({
        kind: 'resourceKey' as const,
        parameterName: BindingParameterPath.trusted(name),
      })),
      ...released.map(({ parameterName }) => ({
        kind: 'static' as const,
        parameterName,
        value: defaults?.get(parameterName) ?? '',
      })),
    ],
  }
}

/** The same collection when its bindings fit the reference already. */
export function changeResourceRefBindings(
  collection: ValueBindingCollection<RuntimeValueBinding>,
  change: ResourceRefChange,
): ValueBindingCollection<RuntimeValueBinding> {
  const { retainedBindings, replacements } = planResourceRefBindings({ ...change, bindings: collection })
  const changed = ValueBindingCollection.of([
    ...retainedBindings,
    ...replacements.map((replacement) =>
      replacement.kind === 'resourceKey'
        ? replacement
        : Result.unwrapInvariant(
            StaticValueBinding.create(replacement.parameterName, replacement.value),
            'resource-key default is normalizable',
          ),
    ),
  ])
  return changed.changedParameterNames(collection).length === 0 ? collection : changed
}
