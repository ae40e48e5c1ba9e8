import type { ActionKey } from '#core/catalog/actions/action-key.ts'
import type { DelegatedActionMethodName } from '#core/model/domain-types/actions/delegated-action.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { ParameterUnresolvableCause } from './delegated-action-parameters.ts'
import type { DelegatedActionUnresolvedReason } from './delegated-action-target.ts'
import type { ResolvedDelegatedAction } from './delegated-actions.ts'
import type { MethodNameCollision } from './method-name-collisions.ts'

type DiagnosedAction = {
  readonly stableKey: string
  readonly methodName: DelegatedActionMethodName
}

/** A problem of a delegated action. Each keeps the action out of the generated code. */
export type DelegatedActionDiagnostic = DiagnosedAction &
  (
    | {
        readonly code: 'delegatedActionUnresolved'
        readonly targetActionKey: ActionKey
        readonly reason: DelegatedActionUnresolvedReason
      }
    | {
        readonly code: 'delegatedActionParameterOverrideUnknown'
        readonly parameterName: KvxActionParameterName
      }
    | {
        readonly code: 'delegatedActionParameterPropertyMissing'
        readonly parameterName: KvxActionParameterName
        readonly propertyId: PropertyId
      }
    | {
        readonly code: 'delegatedActionParameterUnsupportedForGeneration'
        readonly parameterName: KvxActionParameterName
        readonly cause: ParameterUnresolvableCause
      }
    | { readonly code: 'delegatedActionMethodNameCollidesWithBinderMember'; readonly memberName: string }
    | { readonly code: 'delegatedActionMethodNameDuplicateInDomainType' }
  )

type DiagnosticCode = DelegatedActionDiagnostic['code']

const BLOCKS_GENERATION: Readonly<Record<DiagnosticCode, true>> = {
  delegatedActionUnresolved: true,
  delegatedActionParameterOverrideUnknown: true,
  delegatedActionParameterPropertyMissing: true,
  delegatedActionParameterUnsupportedForGeneration: true,
  delegatedActionMethodNameCollidesWithBinderMember: true,
  delegatedActionMethodNameDuplicateInDomainType: true,
}

/** The diagnostics of a type also tell other problems. */
export const isBlockingDelegatedActionDiagnostic = <Diagnostic extends { readonly code: string }>(
  diagnostic: Diagnostic | DelegatedActionDiagnostic,
): diagnostic is DelegatedActionDiagnostic => Object.hasOwn(BLOCKS_GENERATION, diagnostic.code)

export const flattenDelegatedActionDiagnostics = (
  actions: readonly ResolvedDelegatedAction[],
): readonly DelegatedActionDiagnostic[] => actions.flatMap(diagnosticsOfDelegatedAction)

export function diagnosticsOfDelegatedAction(action: ResolvedDelegatedAction): readonly DelegatedActionDiagnostic[] {
  const { stableKey, methodName } = action.authored
  const diagnosed = { stableKey, methodName }
  const collisions = action.methodNameCollisions.map((collision) => collisionDiagnostic(diagnosed, collision))
  return [...resolutionDiagnostics(action, diagnosed), ...collisions]
}

function resolutionDiagnostics(
  action: ResolvedDelegatedAction,
  diagnosed: DiagnosedAction,
): readonly DelegatedActionDiagnostic[] {
  switch (action.kind) {
    case 'unresolved': {
      const { targetActionKey } = action.authored
      return [{ ...diagnosed, code: 'delegatedActionUnresolved', targetActionKey, reason: action.unresolvedReason }]
    }
    case 'resolved':
      return action.parameterClassification.flatMap((parameter) =>
        parameter.kind === 'unresolvable'
          ? [parameterUnresolvableDiagnostic(diagnosed, parameter.parameterName, parameter.cause)]
          : [],
      )
    case 'unchecked':
      return []
    default:
      return assertNever(action)
  }
}

export function parameterUnresolvableDiagnostic(
  diagnosed: DiagnosedAction,
  parameterName: KvxActionParameterName,
  cause: ParameterUnresolvableCause,
): DelegatedActionDiagnostic {
  if (cause.kind === 'unknownParameterOverride') {
    return { ...diagnosed, code: 'delegatedActionParameterOverrideUnknown', parameterName }
  }
  if (cause.kind === 'hostPropertyMissing' && !cause.inListEntries) {
    const { propertyId } = cause
    return { ...diagnosed, code: 'delegatedActionParameterPropertyMissing', parameterName, propertyId }
  }
  return { ...diagnosed, code: 'delegatedActionParameterUnsupportedForGeneration', parameterName, cause }
}

const collisionDiagnostic = (diagnosed: DiagnosedAction, collision: MethodNameCollision): DelegatedActionDiagnostic =>
  collision.kind === 'duplicateInDomainType'
    ? { ...diagnosed, code: 'delegatedActionMethodNameDuplicateInDomainType' }
    : {
        ...diagnosed,
        code: 'delegatedActionMethodNameCollidesWithBinderMember',
        memberName: collision.memberName,
      }

/** Causes that are the same from whichever package the type is seen; names and properties of the host are not. */
const VIEW_INDEPENDENT_PARAMETER_CAUSES: Readonly<Record<ParameterUnresolvableCause['kind'], boolean>> = {
  unknownParameterOverride: true,
  hostPropertyMissing: false,
  domainPropertyShapeUnsupported: true,
  domainPropertyTypeIncompatible: true,
  actionLiteralForNonActionType: true,
  actionLiteralIncompatible: true,
  staticValueIncompatible: true,
  listEntriesNotList: true,
  listEntryNotScalar: true,
  listEntryFieldUnsupported: true,
}

const VIEW_INDEPENDENT_REASONS: Readonly<Record<DelegatedActionUnresolvedReason['kind'], boolean>> = {
  OwningServiceUnknown: true,
  ActionCatalogEntryMissing: true,
  TargetRefNotFound: true,
  TargetNotMountingDomainType: false,
  TargetServiceMismatch: false,
  TargetModelMismatch: false,
  TargetMasterLinkBroken: false,
  TargetModelNotInCatalog: false,
  TargetParentChainBroken: false,
  TargetKeyUnresolvable: false,
  TargetLoaderUnavailable: false,
}

/** Whether a diagnostic repeats one that the source of the type has for the same action. */
export function isSameInheritedDelegatedActionDiagnostic(
  inherited: DelegatedActionDiagnostic,
  fresh: DelegatedActionDiagnostic,
): boolean {
  switch (fresh.code) {
    case 'delegatedActionMethodNameCollidesWithBinderMember':
      return inherited.code === fresh.code
    case 'delegatedActionUnresolved': {
      const { kind } = fresh.reason
      return inherited.code === fresh.code && inherited.reason.kind === kind && VIEW_INDEPENDENT_REASONS[kind]
    }
    case 'delegatedActionParameterUnsupportedForGeneration': {
      const { parameterName, cause } = fresh
      return (
        inherited.code === fresh.code &&
        inherited.parameterName === parameterName &&
        inherited.cause.kind === cause.kind &&
        VIEW_INDEPENDENT_PARAMETER_CAUSES[cause.kind]
      )
    }
    case 'delegatedActionParameterOverrideUnknown':
    case 'delegatedActionParameterPropertyMissing':
    case 'delegatedActionMethodNameDuplicateInDomainType':
      return false
    default:
      return assertNever(fresh)
  }
}
