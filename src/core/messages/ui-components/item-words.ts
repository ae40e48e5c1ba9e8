import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FactParams, type FindingText, type Remedy, shownParams } from '#core/messages/findings/wording-table.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import type { UiItemDefect } from '#core/model/ui-components/component-definition.ts'
import type { UiIncompleteReason } from '#core/model/ui-components/item-defects.ts'
import type { UiComponentFault } from '#core/validation/ui-components/component-fault.ts'
import type { CompanionIssue, ParentRowIssue, UiItemIssue } from '#core/validation/ui-components/item-issue.ts'
import { assertNever } from '#core/values/invariant.ts'

type Words = readonly [fact: TextBelow<'findings:uiComponent'>, remedy: Remedy, params?: FactParams]

/** What is wrong with a component, or why one of its items is left out. */
export const wordComponent = (fault: UiComponentFault, names: FindingNames): FindingText =>
  fault.kind === 'target' ? worded(TARGETS[fault.failure], names) : wordItemIssue(fault.issue, names)

export const wordItemIssue = (issue: UiItemIssue, names: FindingNames): FindingText =>
  worded(wordsOf(issue, names), names)

function worded([fact, remedy, params = {}]: Words, names: FindingNames): FindingText {
  const shown = shownParams(params, names)
  return {
    fact: names.t(`findings:uiComponent.${fact}`, shown),
    remedy: names.t(`validation:remedy.${remedy}`, shown),
  }
}

const TARGETS: Readonly<Record<Extract<UiComponentFault, { kind: 'target' }>['failure'], Words>> = {
  typeGone: ['typeGone', 'chooseOtherType'],
  listGone: ['propertyGone', 'chooseOtherType'],
  elementsWithoutKey: ['elementsWithoutKey', 'chooseKey'],
}

function wordsOf(issue: UiItemIssue, names: FindingNames): Words {
  switch (issue.kind) {
    case 'defect':
      return wordsOfDefect(issue.defect)
    case 'classNameTaken':
      return ['classNameTaken', 'enterOtherName']
    case 'sourceUnfit':
      return ['sourceUnfit', 'chooseOtherProperty']
    case 'unresolvedPropertySource':
      return ['propertyGone', 'chooseOtherProperty']
    case 'nonNumericSource':
    case 'nonScalarSource':
    case 'nonTimestampSource':
      return [issue.kind, 'chooseOtherProperty', { name: issue.name }]
    case 'tableUnusable':
      return wordsOfCompanion(issue.issue, 'notNumberList')
    case 'foreignRowUnreachable':
      return wordsOfCompanion(issue.issue, 'notNumberOrBool')
    case 'rowElementUnreachable':
      return wordsOfCompanion(issue.issue, 'notBoolList')
    case 'incompatibleRelationalOperand':
    case 'incomparableLocalizedText':
    case 'incomparableValue':
    case 'nonNumericEqualityLiteral':
    case 'nonBooleanEqualityLiteral':
    case 'outOfRangeIntegerLiteral':
      return ['notComparable', 'changeCondition', { value: issue.value, name: issue.name }]
    case 'delegatedActionUnavailable':
      return issue.methodName === undefined
        ? ['actionGone', 'chooseOtherAction']
        : ['actionAtFault', 'correctOthers', { name: issue.methodName }]
    case 'buttonParameter':
      return wordsOfParameter(issue, names)
    default:
      return assertNever(issue)
  }
}

function wordsOfCompanion(
  issue: CompanionIssue | ParentRowIssue,
  unfit: 'notNumberList' | 'notNumberOrBool' | 'notBoolList',
): Words {
  switch (issue.kind) {
    case 'typeGone':
      return ['typeGone', 'chooseOtherType']
    case 'propertyGone':
      return ['propertyGone', 'chooseOtherProperty']
    case 'propertyUnfit':
      return [unfit, 'chooseOtherProperty', { name: issue.propertyName }]
    case 'severalRows':
      return ['severalRows', 'chooseOtherType', { type: issue.typeName }]
    case 'noParentRow':
    case 'otherParentRow':
      return ['noParentRow', 'changeCondition', { type: issue.typeName }]
    default:
      return assertNever(issue)
  }
}

function wordsOfParameter(
  { issue, operationName, parameterName }: Extract<UiItemIssue, { kind: 'buttonParameter' }>,
  names: FindingNames,
): Words {
  const name = names.field({ operationName }, parameterName)
  switch (issue) {
    case 'missing':
      return ['argumentMissing', 'fillIn', { name }]
    case 'incompatible':
      return ['argumentUnfit', 'enterOtherValue', { name }]
    case 'unknown':
    case 'fixedByPackage':
      return ['argumentUnknown', 'removeValue', { name }]
    default:
      return assertNever(issue)
  }
}

function wordsOfDefect(defect: UiItemDefect): Words {
  switch (defect.code) {
    case 'uiInvalidComponentClassName':
      return defect.value === '' ? ['classNameEmpty', 'enterName'] : ['classNameInvalid', 'enterOtherName']
    case 'uiIncompleteComponentItem':
      return [...INCOMPLETE[defect.reason], { name: String(defect.path.at(-1)) }]
    case 'duplicateUiButtonActionParameter':
      return ['argumentTwice', 'removeOne', { name: defect.parameterName }]
    case 'uiConditionTooDeep':
      return ['conditionTooDeep', 'changeCondition']
    case 'uiTemplateLabelKeyMismatch':
      return ['templateKeys', defect.reason === 'missingSource' ? 'fillIn' : 'removeValue', { names: [defect.key] }]
    default:
      return assertNever(defect)
  }
}

const PROPERTY_EMPTY = ['incomplete', 'chooseProperty'] as const
const VALUE_EMPTY = ['incomplete', 'fillIn'] as const

const INCOMPLETE: Readonly<Record<UiIncompleteReason, readonly [Words[0], Remedy]>> = {
  sourceEmpty: PROPERTY_EMPTY,
  currentSourceEmpty: PROPERTY_EMPTY,
  maxSourceEmpty: VALUE_EMPTY,
  // Told as sources that are no numbers.
  currentLiteralNotNumeric: VALUE_EMPTY,
  maxLiteralNotNumeric: VALUE_EMPTY,
  minLiteralNotNumeric: VALUE_EMPTY,
  gaugeBandSourceEmpty: ['incomplete', 'chooseType'],
  gaugeBandTableEmpty: PROPERTY_EMPTY,
  gaugeBandPositionEmpty: PROPERTY_EMPTY,
  delegatedActionKeyEmpty: ['incomplete', 'chooseAction'],
  argumentParameterNameEmpty: ['argumentNameless', 'removeValue'],
  argumentParameterNameInvalid: ['argumentNameless', 'removeValue'],
  argumentSourceEmpty: VALUE_EMPTY,
  conditionSourceEmpty: VALUE_EMPTY,
  conditionOperandEmpty: VALUE_EMPTY,
  conditionRowElementSourceEmpty: VALUE_EMPTY,
  conditionRowElementListEmpty: VALUE_EMPTY,
  conditionEmptyGroup: ['groupEmpty', 'changeCondition'],
  templateEmpty: ['textEmpty', 'writeText'],
  templateLocaleInvalid: ['languageInvalid', 'removeText'],
  templateLocaleDuplicate: ['languageTwice', 'removeText'],
  templateLocalePlaceholdersDiffer: ['languageDiffers', 'agreeOnTexts'],
  templateSourceKeyEmpty: ['argumentNameless', 'removeValue'],
  templateSourceValueEmpty: VALUE_EMPTY,
}
