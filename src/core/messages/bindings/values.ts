import type { ActionRequestIssue } from '#core/catalog/actions/action-request-issue.ts'
import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import type { LocalizedTextIssue } from '#core/values/types/localized-string-value.ts'
import type { PrimitiveType, PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

/** What people call the types of single values. */
const PRIMITIVE_CONTEXT: Readonly<Record<PrimitiveType, string>> = {
  string: 'string',
  bool: 'bool',
  int32: 'integer',
  int64: 'integer',
  float32: 'number',
  float64: 'number',
  timestamp: 'timestamp',
}

const PRIMITIVE_VALUES: WordingTable<'findings:value', PrimitiveValueIssue, 'kind'> = {
  typeMismatch: [
    ({ actualType }) => (actualType === 'null' ? 'enterValue' : 'enterOtherValue'),
    ({ actualType, expected }) => ({ context: actualType === 'null' ? actualType : PRIMITIVE_CONTEXT[expected] }),
  ],
  int32ExpectedInteger: ['findings:value.typeMismatch_integer', 'enterOtherValue'],
  int32OutOfRange: ['enterOtherValue', ({ min, max }) => ({ min, max })],
  int64ExpectedInteger: ['findings:value.typeMismatch_integer', 'enterOtherValue'],
  int64UnsafeInteger: ['enterOtherValue'],
  floatNaN: ['findings:value.typeMismatch_number', 'enterOtherValue'],
  floatNotFinite: ['enterOtherValue'],
  float32OutOfRange: ['enterOtherValue'],
  timestampInvalidFormat: ['findings:value.typeMismatch_timestamp', 'enterOtherValue'],
  timestampInvalidValue: ['enterOtherValue'],
}

export const wordPrimitiveValue = wordedBy('findings:value', PRIMITIVE_VALUES, ({ kind }: PrimitiveValueIssue) => kind)

const LOCALIZED_TEXTS: WordingTable<'findings:localizedText', LocalizedTextIssue, 'kind'> = {
  notLocalizedText: ['enterOtherValue'],
  invalidLocale: ['removeText', ({ locale }) => ({ language: locale })],
  duplicateLocale: ['removeText', ({ locale }) => ({ language: locale })],
  textNotString: ['enterOtherValue', ({ locale }) => ({ language: locale })],
  emptyText: [
    'enterText',
    ({ locale, alsoIn }) =>
      alsoIn === undefined ? { language: locale } : { context: 'several', languages: [locale, ...alsoIn] },
  ],
}

export const wordLocalizedText = wordedBy(
  'findings:localizedText',
  LOCALIZED_TEXTS,
  ({ kind }: LocalizedTextIssue) => kind,
)

/** The value itself is left out: it may hold a secret, and whoever mends it sees it. */
const STATIC_VALUES: WordingTable<'findings:value', StaticValueIssueDetail, 'reason'> = {
  primitive: ({ issue }, names) => wordPrimitiveValue(issue, names),
  notEnumValue: ['findings:cell.enumValueNotAllowed', 'chooseValue'],
  notString: ['findings:value.typeMismatch_string', 'enterOtherValue'],
  notArray: ['findings:cell.notAList', 'enterOtherValue'],
  notObject: ['enterOtherValue'],
  notActionLiteral: ['findings:cell.notActionLiteral', 'chooseAction'],
  nullForValueType: ['findings:cell.required', 'enterValue'],
  missingValue: ['findings:cell.required', 'enterValue'],
  noStaticLiteralForm: ['fillFields'],
  unknownMember: ['enterOtherValue', ({ name }) => ({ name })],
}

export const wordStaticValue = wordedBy('findings:value', STATIC_VALUES, ({ reason }: StaticValueIssueDetail) => reason)

/** Parameters for an action, or a transform, that stands where another kind is needed. */
export const actionKinds = (
  {
    actualCategory,
    expectedCategory,
  }: { readonly actualCategory: ActionCategory; readonly expectedCategory: ActionCategory },
  { t }: FindingNames,
) => ({
  actual: t(`common:actionCategory.${actualCategory}`),
  expected: t(`common:actionCategory.${expectedCategory}`),
})

const REQUESTS: WordingTable<'findings:request', ActionRequestIssue, 'kind'> = {
  malformedJson: ['chooseAction'],
  unsupportedBody: ['findings:request.malformedJson', 'chooseAction'],
  unknownAction: ['chooseOtherAction', ({ actionName = '' }) => ({ action: actionName })],
  schemaUnresolved: ['updateVarn', ({ actionName = '' }) => ({ action: actionName })],
  requiredFieldMissing: ['fillIn', ({ path }) => ({ field: ValuePath.format(path) })],
  containerInvalid: ['enterOtherValue', ({ path }) => ({ field: ValuePath.format(path) })],
  valueInvalid: [
    'enterOtherValue',
    ({ path, issue }, names) => ({ field: ValuePath.format(path), cause: wordStaticValue(issue, names) }),
  ],
  actionCategoryMismatch: [
    'chooseOtherAction',
    (issue, names) => ({ action: issue.literalActionName, ...actionKinds(issue, names) }),
  ],
}

/** What is wrong in the request of an action. */
export const wordRequest = wordedBy('findings:request', REQUESTS, ({ kind }: ActionRequestIssue) => kind)
