import { ActionKey, type ActionKeyParts } from '#core/catalog/actions/action-key.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type {
  KeyUnresolvedCause,
  MasterLinkBreak,
  ParentChainBreak,
} from '#core/model/compiled-types/key-requirements.ts'
import type { TargetInfo, TargetLookup, TargetLookupAnswer } from '#core/model/compiled-types/target-lookups.ts'
import type { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type KvxActionParameterName, type KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'

type ResourceId = ExternalResourceRef['resourceId']

/** Why the resource or the action that a delegated action names cannot be called. */
export type DelegatedActionUnresolvedReason =
  /** No service has the name with which the action begins. */
  | { readonly kind: 'OwningServiceUnknown' }
  /** There is no such action, or it runs on another model. */
  | { readonly kind: 'ActionCatalogEntryMissing' }
  | { readonly kind: 'TargetRefNotFound' | 'TargetNotMountingDomainType'; readonly resourceId: ResourceId }
  /** The service is that of the resource. */
  | { readonly kind: 'TargetServiceMismatch'; readonly resourceId: ResourceId; readonly service: KvxServiceName }
  /** The model is that of the resource. */
  | { readonly kind: 'TargetModelMismatch'; readonly resourceId: ResourceId; readonly modelName: KvxModelName }
  | ({ readonly kind: 'TargetMasterLinkBroken'; readonly resourceId: ResourceId } & MasterLinkBreak)
  | {
      readonly kind: 'TargetModelNotInCatalog'
      readonly resourceId: ResourceId
      readonly service: KvxServiceName
      readonly modelName: KvxModelName
    }
  | ({ readonly kind: 'TargetParentChainBroken'; readonly resourceId: ResourceId } & ParentChainBreak)
  | {
      readonly kind: 'TargetKeyUnresolvable'
      readonly resourceId: ResourceId
      readonly missingKeyName: KvxActionParameterName
      readonly cause: KeyUnresolvedCause
    }
  /** The client SDK loads no single record of the model, so that nothing has the method. */
  | {
      readonly kind: 'TargetLoaderUnavailable'
      readonly resourceId: ResourceId
      readonly service: KvxServiceName
      readonly modelName: KvxModelName
    }

type DelegatedActionTarget =
  | { readonly kind: 'unresolved'; readonly reason: DelegatedActionUnresolvedReason }
  /** Nothing is wrong so far, but there is no catalog. */
  | { readonly kind: 'unchecked' }
  | { readonly kind: 'resolved'; readonly info: TargetInfo }

export type DelegatedActionCatalogProbe = (parts: ActionKeyParts) => 'serviceUnknown' | 'actionMissing' | 'found'

export const buildDelegatedActionCatalogProbe =
  (catalog: Catalog): DelegatedActionCatalogProbe =>
  (parts) => {
    const service = catalog.getService(KvxServiceName.fromSdkName(parts.serviceName))
    if (service === undefined || KvxServiceName.sdkName(service.serviceName) !== parts.serviceName) {
      return 'serviceUnknown'
    }
    const entry = catalog.getOperationActionEntry(ActionKey.toKvxActionName(parts))
    return entry?.action.model === parts.catalogModelName ? 'found' : 'actionMissing'
  }

/** Without a probe there is no catalog, and the best answer is "unchecked". */
export function resolveDelegatedActionTarget(
  { targetActionKey, targetResource }: DelegatedAction,
  lookup: TargetLookup,
  probe: DelegatedActionCatalogProbe | undefined,
): DelegatedActionTarget {
  const parts = ActionKey.parts(targetActionKey)
  const probed = probe?.(parts)
  if (probed === 'serviceUnknown') return unresolved({ kind: 'OwningServiceUnknown' })
  if (probed === 'actionMissing') return unresolved({ kind: 'ActionCatalogEntryMissing' })

  const { resourceId } = targetResource
  const answer = lookup(targetResource)
  if (answer.kind === 'notFound') return unresolved({ kind: 'TargetRefNotFound', resourceId })
  const { service, modelName, mountsHostDomainType } = answer.kind === 'found' ? answer.info : answer
  if (service !== KvxServiceName.fromSdkName(parts.serviceName)) {
    return unresolved({ kind: 'TargetServiceMismatch', resourceId, service })
  }
  if (modelName !== parts.catalogModelName) return unresolved({ kind: 'TargetModelMismatch', resourceId, modelName })
  const isUnmountedByBrokenLink = answer.kind === 'masterLinkBroken' && answer.mountInheritedThroughLink
  if (!mountsHostDomainType && !isUnmountedByBrokenLink) {
    return unresolved({ kind: 'TargetNotMountingDomainType', resourceId })
  }
  return resolveMountedTarget(answer, resourceId, probe !== undefined)
}

function resolveMountedTarget(
  answer: Exclude<TargetLookupAnswer, { readonly kind: 'notFound' }>,
  resourceId: ResourceId,
  hasCatalog: boolean,
): DelegatedActionTarget {
  switch (answer.kind) {
    case 'hostNotMounted':
      return unresolved({ kind: 'TargetNotMountingDomainType', resourceId })
    case 'masterLinkBroken':
      return unresolved({ kind: 'TargetMasterLinkBroken', resourceId, ...answer.masterLinkBreak })
    case 'keyModelNotInCatalog':
      return unresolved({ kind: 'TargetModelNotInCatalog', resourceId, ...answer.missingModel })
    case 'parentChainBroken':
      return unresolved({ kind: 'TargetParentChainBroken', resourceId, ...answer.parentChainBreak })
    case 'keyRequirementsUnchecked':
      return UNCHECKED
    case 'found':
      return (
        checkKeyChain(answer.info, resourceId) ?? (hasCatalog ? { kind: 'resolved', info: answer.info } : UNCHECKED)
      )
    default:
      return assertNever(answer)
  }
}

const UNCHECKED: DelegatedActionTarget = { kind: 'unchecked' }

/** The first key without a value: those of the target itself, then those of its ancestors. */
function checkKeyChain(
  { ownKeyRequirements, parentChainKeyRequirements }: TargetInfo,
  resourceId: ResourceId,
): DelegatedActionTarget | undefined {
  for (const requirement of [ownKeyRequirements, ...parentChainKeyRequirements].flat()) {
    if (requirement.kind === 'unresolved') {
      const { keyName: missingKeyName, cause } = requirement
      return unresolved({ kind: 'TargetKeyUnresolvable', resourceId, missingKeyName, cause })
    }
  }
  return undefined
}

const unresolved = (reason: DelegatedActionUnresolvedReason): DelegatedActionTarget => ({ kind: 'unresolved', reason })
