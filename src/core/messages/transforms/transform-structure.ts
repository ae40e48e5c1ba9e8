import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'

export const TRANSFORM_STRUCTURE: WordingTable<
  'validation:transformStructure',
  ActionTransformStructuralIssue,
  'code'
> = {
  duplicateParameterName: ['renameOne', ({ parameterName }) => ({ parameter: parameterName })],
  duplicateDelegationTargetParameter: ['removeOne', ({ targetParameter }) => ({ argument: targetParameter })],
  unsetDelegationParameterBindingSource: ['fillArgument', ({ targetParameter }) => ({ argument: targetParameter })],
  unknownDelegationParameterBindingSource: [
    'addParameterOrChoose',
    ({ sourceParameter }) => ({ parameter: sourceParameter }),
  ],
  duplicateOutputParameterName: ['removeOne'],
  arrayIndexNotOnFirstStep: ['fillWhole'],
  resourceKeyNestedPath: ['enterOtherValue'],
  conflictingOutputParameterPath: ['removeOne', ({ childPath }) => ({ other: childPath })],
  conflictingOutputParameterContainerShape: ['removeOne', ({ objectPath }) => ({ other: objectPath })],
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
