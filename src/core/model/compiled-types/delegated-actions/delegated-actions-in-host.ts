import type { Catalog } from '#core/catalog/catalog.ts'
import type { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { TypeProperties } from '#core/model/project/types/overlay-properties.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { classifyCatalogResolvedDelegatedAction, parameterCatalogOf } from './delegated-action-parameters.ts'
import type { LoaderCtorSlot, ResolvedDelegatedAction } from './delegated-actions.ts'

/** The properties of the type whose class gets the method, which may have names of its own. */
export type ComposedHost = {
  readonly hostProperties: EffectiveProperties
  /** Those of the declaration in which the action was resolved. */
  readonly sourceProperties: TypeProperties['effective']
  readonly catalog: Catalog
}

/** An action that was resolved in one declaration as the class of the whole type has it. */
export function resolveDelegatedActionInHost(
  action: ResolvedDelegatedAction,
  host: ComposedHost,
): ResolvedDelegatedAction {
  if (action.kind !== 'resolved') return action
  const { methodName } = action.authored
  const loaderCtorSlots = action.loaderCtorSlots.map((slot) => slotInHost(slot, methodName, host))
  return resolveDelegatedActionOverridesInHost({ ...action, loaderCtorSlots }, action.authored, host)
}

function slotInHost(
  slot: LoaderCtorSlot,
  methodName: string,
  { hostProperties, sourceProperties }: ComposedHost,
): LoaderCtorSlot {
  const { keyName, valueSource } = slot
  if (valueSource.kind !== 'hostPath') return slot
  const [name, ...rest] = valueSource.path
  const sourceProperty = sourceProperties.byName.get(name)
  const hostProperty =
    (sourceProperty && hostProperties.byId.get(sourceProperty.id)) ??
    invariantViolation(
      `loader key '${keyName}' of delegated action '${methodName}' reads host property '${name}', which the composed host does not declare`,
    )
  return { keyName, valueSource: { kind: 'hostPath', path: [hostProperty.name, ...rest] } }
}

/** The same action with the overrides that another declaration states for it. */
export function resolveDelegatedActionOverridesInHost(
  action: ResolvedDelegatedAction,
  overridesFrom: DelegatedAction,
  { hostProperties, sourceProperties, catalog }: ComposedHost,
): ResolvedDelegatedAction {
  if (action.kind !== 'resolved') return action
  const { stableKey, methodName } = overridesFrom
  if (stableKey !== action.authored.stableKey) {
    return invariantViolation(`overrides of '${stableKey}' applied to '${action.authored.stableKey}'`)
  }
  const parameterClassification = classifyCatalogResolvedDelegatedAction(
    overridesFrom,
    parameterCatalogOf(catalog),
    (id) => {
      const property = hostProperties.byId.get(id)
      if (property === undefined && sourceProperties.byId.has(id)) {
        return invariantViolation(
          `an override of delegated action '${methodName}' reads property '${id}', which the composed host does not declare`,
        )
      }
      return property
    },
  )
  return { ...action, authored: overridesFrom, parameterClassification }
}
