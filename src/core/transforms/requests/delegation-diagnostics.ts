import { assertNever } from '#core/values/invariant.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { MaterialisationOutcome, UnboundReason } from './delegation-materialisation.ts'

/** What a diagnostic of a call tells besides the place of the call. */
type DelegationDiagnosticFields = {
  readonly invalidNestedDelegationTarget: { readonly delegatingOutputIndex: number }
  readonly targetPackageNotInClosure: unknown
  readonly targetNotFoundInPackage: unknown
  readonly circularReference: unknown
  readonly unsetTargetOutputAction: unknown
  readonly requiredTargetParameterUnbound: { readonly parameterName: TransformParameterName }
  readonly undeclaredTargetParameterRead: { readonly parameterName: TransformParameterName }
  readonly unsetDelegationBinding: { readonly parameterName: TransformParameterName }
  readonly conditionEvaluationFailed: { readonly parameterName: TransformParameterName; readonly operator: string }
  readonly unsetTargetOutputSource: { readonly actionParameterName: BindingParameterPath }
}

/** The call of one transform by another. */
export type DelegationPosition = {
  readonly delegatingPackageId: PackageId
  readonly delegatingTransformId: ActionTransformId
  readonly delegatingOutputIndex?: number
  readonly targetPackageId: PackageId
  readonly targetTransformId: ActionTransformId
}

type DiagnosticDetail = {
  [Kind in keyof DelegationDiagnosticFields]: { readonly kind: Kind } & DelegationDiagnosticFields[Kind]
}[keyof DelegationDiagnosticFields]

/** Why a call of another transform sends less than it should. */
export type DelegationDiagnostic = DelegationPosition & DiagnosticDetail

/** Tells why an output sends nothing. Diagnostics with the same key say the same of one call. */
export function reportUnmaterializedDelegationOutput(
  outcome: Exclude<MaterialisationOutcome, { readonly kind: 'materialized' }>,
  {
    toleratesRequiredUnbound,
    position,
    report,
  }: {
    /** For callers that ask for missing arguments themselves. */
    readonly toleratesRequiredUnbound: boolean
    readonly position: DelegationPosition
    readonly report: (key: string, diagnostic: DelegationDiagnostic) => void
  },
): void {
  const tell = (key: string, detail: DiagnosticDetail) => report(key, { ...position, ...detail })
  switch (outcome.kind) {
    case 'dropped':
      break
    case 'unsetAction':
      tell('unsetAction', { kind: 'unsetTargetOutputAction' })
      break
    case 'unsetSource': {
      const actionParameterName = outcome.parameterName
      tell(`unsetSource:${actionParameterName}`, { kind: 'unsetTargetOutputSource', actionParameterName })
      break
    }
    case 'unsetBindings':
      for (const parameterName of outcome.parameterNames) {
        tell(`unsetBinding:${parameterName}`, { kind: 'unsetDelegationBinding', parameterName })
      }
      break
    case 'unboundParameters':
      for (const { parameterName, reason } of outcome.parameters) {
        if (reason === 'requiredUnbound' && toleratesRequiredUnbound) continue
        tell(`unbound:${parameterName}`, { kind: UNBOUND_KINDS[reason], parameterName })
      }
      break
    case 'conditionEvaluationFailed': {
      const { sourceParameter: parameterName, operator } = outcome.error
      tell(`condition:${parameterName}`, { kind: 'conditionEvaluationFailed', parameterName, operator })
      break
    }
    default:
      assertNever(outcome)
  }
}

const UNBOUND_KINDS = {
  requiredUnbound: 'requiredTargetParameterUnbound',
  undeclaredRead: 'undeclaredTargetParameterRead',
} as const satisfies Record<UnboundReason, keyof DelegationDiagnosticFields>
