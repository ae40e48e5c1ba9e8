import {
  companionOf,
  requiredBinder,
  requiredMember,
  type ShownModels,
} from '#codegen/components/planning/shown-models.ts'
import type { RowElementHelper } from '#codegen/templates/records/component.ts'
import type { UiRowElementCondition } from '#core/model/ui-components/condition.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { plainValue } from './value-text.ts'

/** Reads the list of the row above at the place of the shown row. */
export function rowElementHelperOf({ source, list }: UiRowElementCondition, models: ShownModels): RowElementHelper {
  const { parentRefId } = models
  if (source === undefined || list.kind !== 'property' || parentRefId === undefined) {
    return invariantViolation('Invariant violation: only a complete condition on the row above is generated')
  }
  const binder = requiredBinder(models, source.hostTypeId)
  const parent = companionOf(binder)
  const { name: listProperty } = requiredMember(binder, list.propertyId)
  return {
    methodName: `Read${parent.typeName}${listProperty}AtRow`,
    parent,
    listProperty,
    parentRefExpression: plainValue(requiredMember(models.binder, parentRefId)),
  }
}

/** Each list once. */
export const lowerRowElements = (
  tests: readonly UiRowElementCondition[],
  models: ShownModels,
): readonly RowElementHelper[] => {
  const helpers = tests.map((test) => rowElementHelperOf(test, models))
  return [...new Map(helpers.map((helper) => [helper.methodName, helper])).values()]
}
