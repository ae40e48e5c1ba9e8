/*
 * Gathers the bindings of a resource that take a key from the resource it refers to, grouped by
 * the place they fill: the model, the resource's own action, or the action of a property. Fields
 * that the declared bindings statically hide are worked out once and applied to the model's
 * bindings and the property actions alike. Groups left without bindings are dropped, so a
 * non-empty result means that at least one key is in use.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { ResourceKeyBinding, RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { staticallyHiddenModelFields } from './hidden-fields.ts'

/** Bindings that take their values from the keys of the referenced resource. */
export type ResourceKeyScope = {
  /**
   * A `model` scope carries neither a property name nor a program; two `request` scopes are told
   * apart by `propertyName`.
   */
  readonly kind: 'model' | 'request'
  /** The action property whose request it is; absent for the model and the resource's own action. */
  readonly propertyName?: KvxPropertyName
  /** Whose request it is. */
  readonly program?: ActionProgram
  readonly bindings: readonly ResourceKeyBinding[]
}

/** Those in force: bindings of fields that don't apply are left out. */
export function collectActiveResourceKeyScopes(
  resource: MasterDataResource,
  catalog: Catalog,
): readonly ResourceKeyScope[] {
  const { location, declaredBindings, resourceLinks, actionProgram, actionPropertyBindings } = resource
  const { zuqMounts } = resourceLinks
  const hidden = staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
  // The program may be undefined, as a resource need not have an action of its own.
  const requestKeys = (program: ActionProgram | undefined) => resourceKeysOf(materializedRequestBindings(program))
  // Hidden fields go by top-level name, so a key bound at `a.b` is left out when `a` is hidden.
  // The resource's own action belongs to no field and is therefore not filtered.
  const scopes: readonly ResourceKeyScope[] = [
    {
      kind: 'model',
      bindings: resourceKeysOf(declaredBindings).filter(
        ({ parameterName }) => !hidden.has(BindingParameterPath.topLevelName(parameterName)),
      ),
    },
    { kind: 'request', program: actionProgram, bindings: requestKeys(actionProgram) },
    ...actionPropertyBindings
      .filter(({ propertyName }) => !hidden.has(propertyName))
      .map(({ propertyName, program }) => ({
        kind: 'request' as const,
        propertyName,
        program,
        bindings: requestKeys(program),
      })),
  ]
  // Callers test the length of the result to learn whether any key is in use, so a scope with no
  // bindings must not get through.
  return scopes.filter(({ bindings }) => bindings.length > 0)
}

const resourceKeysOf = (bindings: ValueBindingCollection<RuntimeValueBinding>): readonly ResourceKeyBinding[] =>
  bindings.preferredBindings.filterByKind('resourceKey')
