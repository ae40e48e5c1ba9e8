import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { JsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

export type RequestDecodingIssue =
  | { readonly kind: 'malformedJson' }
  /** A request is an object. */
  | { readonly kind: 'unsupportedBody'; readonly actualType: JsonValueTypeName }

/** What does not fit at a place of a request. The action is the one whose request has the place. */
export type ActionRequestIssue = { readonly path: ValuePath; readonly actionName?: UnverifiedKvxActionName } & (
  | RequestDecodingIssue
  /** Here the action is the one that is not known. */
  | { readonly kind: 'unknownAction' }
  | { readonly kind: 'schemaUnresolved' }
  | { readonly kind: 'requiredFieldMissing' }
  | {
      readonly kind: 'containerInvalid'
      readonly expected: 'array' | 'object'
      readonly actualType: JsonValueTypeName
    }
  | { readonly kind: 'valueInvalid'; readonly issue: StaticValueIssueDetail }
  | {
      readonly kind: 'actionCategoryMismatch'
      readonly literalActionName: UnverifiedKvxActionName
      readonly actualCategory: ActionCategory
      readonly expectedCategory: ActionCategory
    }
)
