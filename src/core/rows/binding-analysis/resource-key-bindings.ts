import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogKey } from '#core/catalog/catalog-queries.ts'
import {
  type ResourceKeyBinding,
  type RuntimeValueBinding,
  StaticValueBinding,
} from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { collectActiveResourceKeyScopes } from './resource-key-scopes.ts'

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
        // A null is a default too: the parameter is left out.
        value: defaults?.has(parameterName) ? (defaults.get(parameterName) ?? null) : '',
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

/** Whether the resource needs a reference, because a binding in force takes a key from it. */
export const hasActiveResourceKeyBinding = (resource: MasterDataResource, catalog: Catalog): boolean =>
  collectActiveResourceKeyScopes(resource, catalog).length > 0

export type ResourceRefKeyNameCheck =
  | { readonly kind: 'ok' }
  | { readonly kind: 'missingModel'; readonly location: KvxResourceLocation }
  | { readonly kind: 'invalidKey'; readonly name: string }

/** Whether the referenced resource has all keys that the parameters name. */
export function checkResourceRefKeyNames(
  catalog: Catalog,
  location: KvxResourceLocation,
  parameterNames: readonly BindingParameterPath[],
): ResourceRefKeyNameCheck {
  const model = catalog.getModelFor(location)
  if (model === undefined) return { kind: 'missingModel', location }
  const name = parameterNames.find((path) => {
    const keyName = BindingParameterPath.asParameterName(path)
    return keyName === undefined || resolveCatalogKey(model, keyName) === undefined
  })
  return name === undefined ? { kind: 'ok' } : { kind: 'invalidKey', name }
}

/** The value of a key as far as it can tell one entry from another. */
export type CapturedKeyValue =
  { readonly kind: 'scalar'; readonly value: string | number | boolean } | { readonly kind: 'unavailable' }

/** The backend writes the two zeros alike, so that a negative one tells nothing. */
export const capturedKeyValue = (value: StaticValue | undefined): CapturedKeyValue =>
  (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') && !Object.is(value, -0)
    ? { kind: 'scalar', value }
    : { kind: 'unavailable' }
