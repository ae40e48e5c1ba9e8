import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'

export const TRANSFORM_STRUCTURE: WordingTable<
  'validation:transformStructure',
  ActionTransformStructuralIssue,
  'code'
> = {
  duplicateParameterName: ['renameOne', ({ parameterName }) => ({ parameter: parameterName })],
  duplicateDelegationTargetParameter: [
    'validation:structure.duplicateTransformArgument',
    'removeOne',
    ({ targetParameter }) => ({ argument: targetParameter }),
  ],
  unsetDelegationParameterBindingSource: ['fillArgument', ({ targetParameter }) => ({ argument: targetParameter })],
  unknownDelegationParameterBindingSource: [
    'validation:transformStructure.unknownSourceParameter',
    'addParameterOrChoose',
    ({ sourceParameter }) => ({ parameter: sourceParameter }),
  ],
  duplicateOutputParameterName: ['validation:pathConflict.DUPLICATE_BINDING', 'removeOne'],
  arrayIndexNotOnFirstStep: ['fillWhole'],
  resourceKeyNestedPath: ['enterOtherValue'],
  conflictingOutputParameterPath: [
    'validation:pathConflict.MIXED_BINDING_CONFLICT',
    'removeOne',
    ({ childPath }) => ({ other: childPath }),
  ],
  conflictingOutputParameterContainerShape: [
    'validation:pathConflict.CONTAINER_SHAPE_BINDING_CONFLICT',
    'removeOne',
    ({ objectPath }) => ({ other: objectPath }),
  ],
  unknownSourceParameter: ['addParameterOrChoose', ({ sourceParameter }) => ({ parameter: sourceParameter })],
  resourceKeyWithoutRef: ['chooseResource'],
  numericConditionOnNonNumeric: ['changeCondition', ({ sourceParameter }) => ({ parameter: sourceParameter })],
  conditionValueMismatch: [
    ({ issue }) => (issue.reason === 'missingValue' ? 'enterValue' : 'changeCondition'),
    ({ sourceParameter, issue }) => ({
      parameter: sourceParameter,
      context: issue.reason === 'missingValue' ? 'missing' : undefined,
    }),
  ],
}

/** What is wrong with an action transform by itself. */
export const wordTransformStructure = wordedBy(
  'validation:transformStructure',
  TRANSFORM_STRUCTURE,
  ({ code }: ActionTransformStructuralIssue) => code,
)
