import { z } from 'zod'
import { parseRequirementCondition } from '#core/values/conditions/condition-language.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { IssueSink } from './field-schema.ts'

type StoredRequirement = { readonly required: boolean; readonly condition?: string | null }

/** Turns the stored flag and condition text of a field into its requirement, or refuses the field. */
export function withRequirement<Field extends StoredRequirement>(
  field: Field,
  sink: IssueSink,
): Omit<Field, keyof StoredRequirement> & { readonly requirement: Requirement } {
  const { required, condition, ...rest } = field
  if (condition === undefined || condition === null || condition === '') {
    return { ...rest, requirement: required ? Requirement.always() : Requirement.never() }
  }
  const parsed = parseRequirementCondition(condition)
  if (parsed === undefined) {
    sink.addIssue({
      code: 'custom',
      path: ['condition'],
      input: condition,
      message: `condition must be a valid requirement expression, got "${condition}"`,
    })
    return z.NEVER
  }
  return { ...rest, requirement: Requirement.conditional(parsed, required) }
}
