import { resolveEzPropertyPath } from '#core/catalog/bind/ez-property-path.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { KeyProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import { keyProjectionSourceIssue } from '#core/rows/binding-access/writes/key-projections.ts'
import { comparableScalarType } from '#core/rows/binding-analysis/catalog-field-type.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import { resolveSpecialBindingTargetPropertyIssue } from '#core/rows/binding-analysis/targets/decoder-targets.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { bindingFault, type ModelledUserData, refusedPart, type UserDataSaveErrors } from './user-data-fault.ts'

/** Whether the game client can read a key of a player's record back into a row. */
type KeyProjectionEligibility =
  | { readonly kind: 'eligible'; readonly primitiveType: PrimitiveType }
  | { readonly kind: 'ineligible'; readonly reason: 'currentUser' | 'notAvailableInEzSdk' | 'nonPrimitive' }

const INELIGIBLE_CODES = {
  currentUser: 'userDataBinding.keyIsCurrentUser',
  notAvailableInEzSdk: 'userDataBinding.keyNotInEzSdk',
  nonPrimitive: 'userDataBinding.keyNotPrimitive',
} as const

/** Nothing for a field that the model lacks. */
export function resolveKeyProjectionFieldEligibility(
  model: ModelCatalog,
  fieldName: string,
  catalog: Catalog,
): KeyProjectionEligibility | undefined {
  const field = model.getProperty(fieldName)
  if (field === undefined) return undefined
  if (field.isCurrentUser) return { kind: 'ineligible', reason: 'currentUser' }
  const type = Result.valueOrUndefined(catalog.resolveFieldType(field, model.serviceName))
  const primitiveType = type && comparableScalarType(type)
  if (primitiveType === undefined) return { kind: 'ineligible', reason: 'nonPrimitive' }
  const path = resolveEzPropertyPath(model, BindingParameterPath.trusted(fieldName), catalog)
  return path.kind === 'failure'
    ? { kind: 'ineligible', reason: 'notAvailableInEzSdk' }
    : { kind: 'eligible', primitiveType }
}

/** Keys that find the player's record, and those that are read back from it. */
export const keyErrors = (question: ModelledUserData): UserDataSaveErrors => {
  const { declaredBindings, projectionBindings } = question.resource
  const projections = projectionBindings.ofKind('keyProjection')
  return [
    ...declaredBindings.filterByKind('domainPropertyKey').flatMap(({ parameterName, source }) => {
      const read = inspectBindingSourceProperty({ source, ...question })
      if (read.kind === 'success') return []
      const isMountLost = read.error.issue.kind === 'mountPathUnresolvable'
      const code = isMountLost ? 'userDataBinding.sourceMountUnresolved' : 'userDataBinding.sourcePropertyNotFound'
      return [refusedPart(code, { parameterName }, { parameterName, source })]
    }),
    ...repeatedItems(projections, ({ parameterName }) => parameterName).map(({ item: { parameterName } }) => {
      const structuralError = { code: 'duplicateBindingParameterName', parameterName } as const
      return bindingFault({ kind: 'perParameter', code: 'invalidBindingStructure', parameterName, structuralError })
    }),
    ...projections.flatMap((projection) => [
      ...sourceErrors(projection, question),
      ...targetErrors(projection, question),
    ]),
  ]
}

function sourceErrors({ parameterName }: KeyProjection, { model, catalog }: ModelledUserData): UserDataSaveErrors {
  const eligibility = resolveKeyProjectionFieldEligibility(model, parameterName, catalog)
  if (eligibility?.kind === 'eligible') return []
  const code = eligibility === undefined ? 'userDataBinding.parameterNotInSchema' : INELIGIBLE_CODES[eligibility.reason]
  return [refusedPart(code, { parameterName }, { key: parameterName })]
}

function targetErrors(projection: KeyProjection, { resource, bound }: ModelledUserData): UserDataSaveErrors {
  const { parameterName } = projection
  const found = resolveSpecialBindingTargetPropertyIssue(projection, bound)
  if (found.kind === 'failure') return [refusedPart(found.error.code, { parameterName }, projection)]
  return keyProjectionSourceIssue(projection, resource, bound, undefined) === 'projectionMountMismatch'
    ? [refusedPart('userDataBinding.targetMountMismatch', { parameterName }, projection)]
    : []
}
