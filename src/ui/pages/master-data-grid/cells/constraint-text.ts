import type { Translate } from '#core/messages/translator.ts'
import { formatConditionDslAtDepth } from '#core/values/conditions/condition-language.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'

/** Whether rows need a value of the property. */
export function describeRequirementConstraint(requirement: Requirement, t: Translate): string {
  if (requirement.kind === 'always') return t('pages:masterDataEditor.constraint.required')
  if (requirement.kind === 'never') return t('pages:masterDataEditor.constraint.optional')
  const condition = formatConditionDslAtDepth(requirement.condition, 0) ?? '…'
  return requirement.requiredWhenMet
    ? t('pages:masterDataEditor.constraint.conditionalWhenMet', { condition })
    : t('pages:masterDataEditor.constraint.conditionalNeverRequired', { condition })
}
