/*
 * Tells whether a service and model name together stand for one of three transaction action types,
 * and for which property kind. The yes-or-no check is built on the kind lookup, so the two answers
 * cannot disagree.
 */
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'

const TRANSACTION_SERVICE = 'transaction'

const ACTION_KINDS: ReadonlyMap<string, ActionPropertyKind> = new Map([
  ['VerifyAction', 'verifyAction'],
  ['ConsumeAction', 'consumeAction'],
  ['AcquireAction', 'acquireAction'],
])

/** The transaction service describes only values that models of other services hold. */
export const isTransactionServiceName = (service: KvxServiceName): boolean => service === TRANSACTION_SERVICE

export const isTransactionActionModelRef = (service: KvxServiceName, model: KvxModelName): boolean =>
  actionTypeKindOfTransactionModel(service, model) !== undefined

/**
 * The service is tested first, so a model named "VerifyAction" in another service gives undefined.
 */
export const actionTypeKindOfTransactionModel = (
  service: KvxServiceName,
  model: KvxModelName,
): ActionPropertyKind | undefined => (isTransactionServiceName(service) ? ACTION_KINDS.get(model) : undefined)
