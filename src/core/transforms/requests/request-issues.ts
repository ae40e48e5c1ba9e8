import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { JsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

type IssueFields = {
  readonly malformedJson: unknown
  readonly unsupportedBody: { readonly actualType: JsonValueTypeName }
  readonly unknownAction: unknown
  readonly schemaUnresolved: unknown
  readonly requiredFieldMissing: unknown
  readonly containerInvalid: { readonly expected: 'array' | 'object'; readonly actualType: JsonValueTypeName }
  readonly valueInvalid: { readonly issue: StaticValueIssueDetail }
  readonly actionCategoryMismatch: {
    readonly literalActionName: UnverifiedKvxActionName
    readonly actualCategory: ActionCategory
    readonly expectedCategory: ActionCategory
  }
}

/** What does not fit in the request of an action, or in those of the actions inside it. */
export type ActionRequestIssue = {
  [Kind in keyof IssueFields]: {
    readonly kind: Kind
    readonly path: ValuePath
    /** The action whose request is concerned, as far as it is known. */
    readonly actionName?: UnverifiedKvxActionName
  } & IssueFields[Kind]
}[keyof IssueFields]

/** Why a value is no action. */
export type ActionValueIssue = { readonly path: ValuePath } & (
  | { readonly kind: 'emptyName' }
  | { readonly kind: 'invalidName'; readonly actualType: JsonValueTypeName }
  | {
      readonly kind: 'unsupportedValue'
      readonly expected: 'array' | 'action' | 'object'
      readonly actualType: JsonValueTypeName
    }
)

/** Where in a transform a request is built. */
export type RequestPlace = { readonly actionName: UnverifiedKvxActionName; readonly outputIndex: number }

/** Why an output of a transform sends no request. */
export type RequestWarning = RequestPlace &
  (
    | {
        readonly kind: 'transformRequestValueInvalid'
        readonly requestParameter: BindingParameterPath
        readonly issue: StaticValueIssueDetail
      }
    | { readonly kind: 'requestSchemaUnresolved' }
    | { readonly kind: 'requiredRequestFieldMissing'; readonly requestParameter: BindingParameterPath }
  )
