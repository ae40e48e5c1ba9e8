import type { ArrayMembershipProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import {
  ArrayMembershipDuplicateTracker,
  type ArrayMembershipReason,
  evaluateArrayMemberships,
} from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import { saveError } from '#core/transforms/saving/save-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { refusedPart, type UserDataQuestion, type UserDataSaveErrors } from './user-data-fault.ts'

/** A property or list of another type is told elsewhere, and refuses no save. */
const TYPE_REASONS: ReadonlySet<ArrayMembershipReason> = new Set([
  'nonBoolTargetProperty',
  'nonScalarTargetKey',
  'incompatibleElementType',
])

/** Lists of a player that mark rows. Each is judged by itself, also beside another one of the same rows. */
export function membershipErrors(question: UserDataQuestion): UserDataSaveErrors {
  const projections = question.resource.projectionBindings.ofKind('arrayMembership')
  if (projections.length === 0) return []
  const evaluations = evaluateArrayMemberships(question)
  if (evaluations.kind === 'failure') {
    const refusal = toApplicationError(evaluations.error)
    return [saveError({ kind: 'validationRefused', refusal }, { code: 'catalogError' }, projections)]
  }
  const tracker = new ArrayMembershipDuplicateTracker(question.bound)
  return projections.flatMap((projection) => {
    const { parameterName } = projection
    const evaluation = evaluations.value.get(projection)
    const reasons =
      evaluation?.status === 'stale' ? evaluation.reasons.filter((reason) => !TYPE_REASONS.has(reason)) : []
    return [
      ...tracker.record(projection).map((code) => refusedPart(code, { parameterName }, repeatedPart(code, projection))),
      ...(reasons.length === 0
        ? []
        : [refusedPart('staleMapping', { parameterName, reasons }, { projection, reasons })]),
    ]
  })
}

const repeatedPart = (
  code: 'duplicateTarget' | 'duplicateSource',
  { parameterName, targetMountPath, targetPropertyId, targetKeyPropertyId }: ArrayMembershipProjection,
): object =>
  code === 'duplicateTarget'
    ? { targetMountPath, targetPropertyId }
    : { parameterName, targetMountPath, targetKeyPropertyId }
