/*
 * Resolves the delegated actions of a compiled type against their targets and the catalog, and
 * notes which method names clash. A context is derived from the catalog first and then goes, with
 * the type's actions, properties and target lookups, into the builder, which ends each action as
 * resolved, unresolved with a reason, or unchecked. Resolution finds the target, asks whether its
 * model has a loader, finds a source for each loader key and only then classifies the parameters.
 * Name collisions are worked out beside this, so a resolved action can still carry some.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { HostPath } from '#core/model/compiled-types/key-requirements.ts'
import type { TargetInfo, TargetLookups } from '#core/model/compiled-types/target-lookups.ts'
import { DelegatedActionOrigin } from '#core/model/domain-types/actions/delegated-action.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { HeldDelegatedAction } from '#core/model/project/types/resolved-type.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionParameterName, KvxPropertyName, NAMESPACE_EXTERNAL_NAME } from '#core/values/names/catalog-names.ts'
import {
  classifyCatalogResolvedDelegatedAction,
  type ExposedParameter,
  type ParameterCatalog,
  type ParameterClassification,
  parameterCatalogOf,
} from './delegated-action-parameters.ts'
import {
  buildDelegatedActionCatalogProbe,
  type DelegatedActionCatalogProbe,
  type DelegatedActionUnresolvedReason,
  resolveDelegatedActionTarget,
} from './delegated-action-target.ts'
import { createMethodNameCheck, type MethodNameCollision } from './method-name-collisions.ts'

/** One argument with which a generated method loads the record that its action runs on. */
export type LoaderCtorSlot = {
  /**
   * Spelled as the loader's parameter, which can differ from the external name of the model's key;
   * the slot lookup converts between the two.
   */
  readonly keyName: KvxActionParameterName
  /** The name of the namespace is known to the code generation alone. */
  readonly valueSource:
    | { readonly kind: 'namespaceLiteral' }
    | { readonly kind: 'staticLiteral'; readonly value: StaticValue; readonly parsedType: ParsedCatalogType }
    | { readonly kind: 'hostPath'; readonly path: HostPath }
    | { readonly kind: 'missing' }
}

/** What became of an action that was held against its target and the catalog. */
type DelegatedActionResolution =
  | {
      readonly kind: 'resolved'
      readonly targetInfo: TargetInfo
      readonly parameterClassification: readonly ParameterClassification[]
      /**
       * Follows the order of the loader's parameter names and leaves out keys that fall back to a
       * default. No slot here is `missing`, because such a slot makes the action unresolved.
       */
      readonly loaderCtorSlots: readonly LoaderCtorSlot[]
    }
  | { readonly kind: 'unresolved'; readonly unresolvedReason: DelegatedActionUnresolvedReason }
  /** There was no catalog. */
  | { readonly kind: 'unchecked' }

/** A delegated action of a compiled type. */
export type ResolvedDelegatedAction = HeldDelegatedAction & {
  /**
   * Filled in for unresolved and unchecked actions too, since the name check needs no catalog;
   * empty when the name is free.
   */
  readonly methodNameCollisions: readonly MethodNameCollision[]
} & DelegatedActionResolution

/**
 * With `unavailable`, an action ends as unchecked unless its target lookup already fails without a
 * catalog.
 */
export type DelegatedActionCatalogContext =
  | { readonly kind: 'unavailable' }
  | (ParameterCatalog & {
      readonly kind: 'available'
      readonly catalogProbe: DelegatedActionCatalogProbe
      /** Whether the client SDK loads single records of the model, which have the methods of its actions. */
      readonly loaderCapabilityLookup: (target: KvxResourceLocation) => boolean
      /**
       * Call it only after `loaderCapabilityLookup` has returned true: an absent model, or one
       * without loader parameter names, is an invariant violation here and not an empty result.
       */
      readonly loaderCtorSlotLookup: LoaderCtorSlotLookup
    })

type LoaderCtorSlotLookup = (info: TargetInfo) => readonly LoaderCtorSlot[]

export const delegatedActionCatalogContextOf = (catalog: Catalog | undefined): DelegatedActionCatalogContext =>
  catalog === undefined
    ? { kind: 'unavailable' }
    : {
        kind: 'available',
        ...parameterCatalogOf(catalog),
        catalogProbe: buildDelegatedActionCatalogProbe(catalog),
        // A target that the catalog does not know gives false, just as a model without a loader
        // class does, so the caller reports both in the same way.
        loaderCapabilityLookup: (target) => {
          const model = catalog.getModelFor(target)
          return model !== undefined && catalog.bind.getDelegatedActionLoaderClassName(model) !== undefined
        },
        loaderCtorSlotLookup: buildLoaderCtorSlotLookup(catalog),
      }

/** Only for a target whose model has a loader of its own. */
const buildLoaderCtorSlotLookup =
  (catalog: Catalog): LoaderCtorSlotLookup =>
  ({ service, modelName, ownKeyRequirements, parentChainKeyRequirements }) => {
    const requested = `loader ctor slots requested for ${service}::${modelName}, which`
    const model = catalog.getModel(service, modelName) ?? invariantViolation(`${requested} is not in the catalog`)
    const parameterNames =
      catalog.bind.getLoaderCtorParameterNames(model) ??
      invariantViolation(`${requested} has no standalone Bind loader of its own`)
    // Own requirements come first, then those of the parents in chain order. The search below
    // stops at the first usable match, so an own key wins over a parent's key of the same name.
    const requirements = [ownKeyRequirements, ...parentChainKeyRequirements].flat()
    return parameterNames.flatMap((keyName): readonly LoaderCtorSlot[] => {
      // Requirements are matched by parameter name, but the namespace and default checks need the
      // external name, so the parameter is traced back through the key chain. One that no key
      // converts to is taken as an external name itself.
      const externalName =
        model.keyChain.orderedExternalNames.find(
          (name) => KvxActionParameterName.fromKvxPropertyName(name) === keyName,
        ) ?? KvxPropertyName.trusted(keyName)
      // Decided ahead of the requirements, so none of them is consulted for the namespace key.
      if (externalName === NAMESPACE_EXTERNAL_NAME) return [{ keyName, valueSource: { kind: 'namespaceLiteral' } }]
      // A requirement of another kind does not end the search: if the own `itemName` has neither
      // path nor literal and a parent's has the path `label`, the slot takes `label`.
      for (const requirement of requirements) {
        if (requirement.keyName !== keyName) continue
        if (requirement.kind === 'hostPath') {
          return [{ keyName, valueSource: { kind: 'hostPath', path: requirement.path } }]
        }
        if (requirement.kind === 'static') {
          return [{ keyName, valueSource: { kind: 'staticLiteral', ...requirement.literal } }]
        }
      }
      // Reached only when no requirement supplies a value. A defaulted key gets no slot, so there
      // can be fewer slots than loader parameters, and a slot has to be matched by `keyName`, not
      // by position.
      const isDefaulted = catalog.bind.isLoaderCtorDefaultedKey(model, externalName)
      return isDefaulted ? [] : [{ keyName, valueSource: { kind: 'missing' } }]
    })
  }

/** A type or the elements of an inline list, with all that its actions are held against. */
type DelegatingType = {
  readonly delegatedActions: readonly HeldDelegatedAction[]
  /**
   * Read in two ways: the ordered names are checked against method names, and the ids lead from
   * parameter overrides to properties.
   */
  readonly hostProperties: EffectiveProperties
  readonly targetLookups: TargetLookups
  readonly catalogContext: DelegatedActionCatalogContext
}

/** In the order of the type's actions. */
export function buildResolvedDelegatedActions(type: DelegatingType): readonly ResolvedDelegatedAction[] {
  const { delegatedActions, hostProperties } = type
  // Built once from all actions, because a duplicate shows only when they are counted together.
  // Two actions named `Buy` both get `duplicateInDomainType`, and a property `buy` adds
  // `collidesWithBinderMember` to each, as its member name is `Buy`.
  const collisionsOf = createMethodNameCheck(delegatedActions, hostProperties.ordered)
  return delegatedActions.map((action) => ({
    ...action,
    methodNameCollisions: collisionsOf(action),
    ...resolveAction(action, type),
  }))
}

/**
 * The first failing step ends the work, so an action carries one reason at a time, and a later
 * problem shows only once the earlier one is gone.
 */
function resolveAction(
  { authored, origin }: HeldDelegatedAction,
  { hostProperties, targetLookups, catalogContext: catalog }: DelegatingType,
): DelegatedActionResolution {
  const lookup = DelegatedActionOrigin.isInherited(origin) ? targetLookups.inherited : targetLookups.authored
  const probe = catalog.kind === 'available' ? catalog.catalogProbe : undefined
  const target = resolveDelegatedActionTarget(authored, lookup, probe)
  // Comes before the unchecked case, so that a target known to be wrong is reported even without a
  // catalog.
  if (target.kind === 'unresolved') return { kind: 'unresolved', unresolvedReason: target.reason }
  if (target.kind === 'unchecked' || catalog.kind === 'unavailable') return { kind: 'unchecked' }

  const { info: targetInfo } = target
  const { service, modelName } = targetInfo
  const { resourceId } = authored.targetResource
  if (!catalog.loaderCapabilityLookup(targetInfo)) {
    const unresolvedReason = { kind: 'TargetLoaderUnavailable', resourceId, service, modelName } as const
    return { kind: 'unresolved', unresolvedReason }
  }
  const loaderCtorSlots = catalog.loaderCtorSlotLookup(targetInfo)
  // Only the first missing key in the loader's order is reported, even if several have no source.
  const missing = loaderCtorSlots.find(({ valueSource }) => valueSource.kind === 'missing')
  if (missing !== undefined) {
    return { kind: 'unresolved', unresolvedReason: missingKeyReason(missing.keyName, resourceId) }
  }
  // Offers the host's properties by id, so a property that an overlay renamed is still found.
  const parameterClassification = classifyCatalogResolvedDelegatedAction(authored, catalog, (id) =>
    hostProperties.byId.get(id),
  )
  return { kind: 'resolved', targetInfo, parameterClassification, loaderCtorSlots }
}

/** A resource without the parent that its model expects has keys that nothing binds. */
const missingKeyReason = (
  missingKeyName: KvxActionParameterName,
  resourceId: ExternalResourceRef['resourceId'],
): DelegatedActionUnresolvedReason => ({
  kind: 'TargetKeyUnresolvable',
  resourceId,
  missingKeyName,
  cause: {
    kind: 'noHostSource',
    site: { fieldName: KvxPropertyName.trusted(missingKeyName), holder: { kind: 'target' } },
  },
})

/** The parameters that the generated method takes. */
export const exposedDelegatedActionParameters = (action: ResolvedDelegatedAction): readonly ExposedParameter[] =>
  action.kind === 'resolved' ? action.parameterClassification.filter(isExposed) : []

const isExposed = (parameter: ParameterClassification): parameter is ExposedParameter => parameter.kind === 'exposed'
