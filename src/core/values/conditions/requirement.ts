import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Result } from '#core/values/result.ts'
import { type RequirementCondition, restoreRequirementCondition } from './requirement-condition.ts'

/** Whether a value must be given. */
export type Requirement = { readonly kind: 'always' } | { readonly kind: 'never' } | ConditionalRequirement

/** The value applies only when the condition is met; `requiredWhenMet` says whether it is then required. */
type ConditionalRequirement = {
  readonly kind: 'conditional'
  readonly condition: RequirementCondition
  readonly requiredWhenMet: boolean
}

const ALWAYS: Requirement = { kind: 'always' }
const NEVER: Requirement = { kind: 'never' }

const FIELDS: Readonly<Record<Requirement['kind'], readonly string[]>> = {
  always: [],
  never: [],
  conditional: ['condition', 'requiredWhenMet'],
}

export const Requirement = {
  always: (): Requirement => ALWAYS,
  never: (): Requirement => NEVER,

  conditional: (condition: RequirementCondition, requiredWhenMet: boolean): ConditionalRequirement => ({
    kind: 'conditional',
    condition,
    requiredWhenMet,
  }),

  mayBeRequired: (requirement: Requirement): boolean =>
    requirement.kind === 'always' || (requirement.kind === 'conditional' && requirement.requiredWhenMet),

  isAlwaysRequired: (requirement: Requirement): boolean => requirement.kind === 'always',

  restore(json: unknown): Result<Requirement, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'requirement', FIELDS, 'always, never or conditional')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    if (fields.kind === 'always') return Result.success(ALWAYS)
    if (fields.kind === 'never') return Result.success(NEVER)
    const requiredWhenMet = RestoreError.booleanAt(['requiredWhenMet'], fields.requiredWhenMet)
    if (requiredWhenMet.kind === 'failure') return requiredWhenMet
    const condition = RestoreError.at(['condition'], restoreRequirementCondition(fields.condition, 0, new Set()))
    return Result.map(condition, (tree) => Requirement.conditional(tree, requiredWhenMet.value))
  },
}
