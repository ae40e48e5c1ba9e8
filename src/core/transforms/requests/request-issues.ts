import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { JsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'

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
    | {
        readonly kind: 'requiredRequestFieldMissing'
        readonly requestParameter: BindingParameterPath
        /** The field takes the key of a resource, which has none. */
        readonly isKeyMissing?: true
      }
  )
