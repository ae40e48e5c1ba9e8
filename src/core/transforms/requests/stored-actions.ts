import type { ActionRequestIssue } from '#core/catalog/actions/action-request-issue.ts'
import { type ActionPropertyKind, PropertyType } from '#core/values/types/property-type.ts'
import { type ActionRequest, ActionRequestAssessment } from './action-request-assessment.ts'

/** An action that is fixed or stored in a row, with what its place takes. */
type StoredAction = ActionRequest & { readonly kind?: ActionPropertyKind | undefined }

/** What is wrong with the action: its category first, then its request. */
export function storedActionIssues({ kind, ...action }: StoredAction): readonly ActionRequestIssue[] {
  const { issues } = ActionRequestAssessment.assess(action)
  const { actionName: literalActionName, catalog } = action
  const expectedCategory = kind && PropertyType.actionCategory(PropertyType.action(kind))
  const actualCategory = literalActionName && catalog.getActionCategory(literalActionName)
  if (
    literalActionName === undefined ||
    expectedCategory === undefined ||
    actualCategory === undefined ||
    actualCategory === expectedCategory
  ) {
    return issues
  }
  return [{ kind: 'actionCategoryMismatch', path: [], literalActionName, actualCategory, expectedCategory }, ...issues]
}
