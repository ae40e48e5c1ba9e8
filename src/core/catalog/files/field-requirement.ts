/*
 * Turns a field's required flag and optional condition text into one Requirement, and reports an
 * unreadable condition to the schema that called it.
 */
import { z } from 'zod'
import { parseRequirementCondition } from '#core/values/conditions/condition-language.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { IssueSink } from './field-schema.ts'

type StoredRequirement = { readonly required: boolean; readonly condition?: string | null }

/** What the stored flag and condition text of a field say; reports a text that is no condition. */
export function readRequirement({ required, condition }: StoredRequirement, sink: IssueSink): Requirement {
  // Without a condition the flag alone decides: an empty text with required true gives always,
  // with false never.
  if (condition === undefined || condition === null || condition === '') {
    return required ? Requirement.always() : Requirement.never()
  }
  const parsed = parseRequirementCondition(condition)
  if (parsed !== undefined) return Requirement.conditional(parsed, required)
  sink.addIssue({
    code: 'custom',
    path: ['condition'],
    input: condition,
    message: `condition must be a valid requirement expression, got "${condition}"`,
  })
  // The issue added above already makes the parse fail; this value only satisfies the return type.
  return z.NEVER
}
