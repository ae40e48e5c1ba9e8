import type { LoaderCtorLiteralProblem } from '#core/catalog/bind/loader-constructor-literals.ts'
import type { ResourcePathIssue } from '#core/catalog/catalog.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { ValueTypeMismatch } from '#core/catalog/values/static-slot-check.ts'
import type { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import type { ValueBindingKind } from '#core/model/bindings/value-binding.ts'
import type { BindingIncompatibility, UnwrittenReason } from '#core/rows/binding-analysis/type-grade.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { UnresolvedAggregationReference } from '#core/values/expressions/binding-expression.ts'
import type { ExpressionParseError } from '#core/values/expressions/parser.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingPathConflictError } from '#core/values/paths/binding-path-conflict.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { BindingValidationWarning, ParameterPlace } from './binding-warnings.ts'

type Caused = { readonly cause: ApplicationError }

type GlobalErrorFields = {
  readonly schemaUnresolved: Caused
  readonly bindingInputInvalid: Caused
  readonly targetNotBindable: { readonly reason: 'actionProgramTargetNotAction' }
}

/** The action that a program names, or the one that its request is written for. */
type ActionSubject = 'actionLiteral' | 'selectedAction'

type ParameterErrorFields = {
  readonly schemaUnresolved: Caused & {
    readonly subject: ActionSubject
    readonly actionName: UnverifiedKvxActionName
  }
  readonly bindingInputInvalid: Caused
  readonly targetNotBindable: {
    readonly reason: 'zuqKeyOnNonZuqRef' | 'userDataNestedType'
    readonly typeKind: CatalogSchemaType['kind']
  }
  readonly unknownAction: { readonly actionName: UnverifiedKvxActionName }
  readonly actionCategoryMismatch: {
    readonly subject: 'actionLiteral'
    readonly actionName: UnverifiedKvxActionName
    readonly actualCategory: ActionCategory
    readonly expectedCategory: ActionCategory
  }
  readonly unsupportedBindingKind: {
    readonly bindingKind: ValueBindingKind
    readonly scope: 'masterData' | 'userDataNested'
  }
  readonly sourceThroughDependencyResource: {
    /** Key of the first resource of another package on the way. */
    readonly dependencyResource: string
  }
  readonly invalidBindingStructure: { readonly structuralError: BindingStructuralError }
  readonly invalidPropertyKey: { readonly key: string }
  readonly unknownProperty: { readonly issue: ResourcePathIssue }
  readonly unknownZuqKey:
    | { readonly reason: 'noZuqFormat'; readonly propertyName: string; readonly keyName: string }
    | {
        readonly reason: 'notInFormat'
        readonly propertyName: string
        readonly keyName: string
        readonly validKeyNames: readonly string[]
      }
  readonly keyBindingMissing: { readonly reason: 'unbound' | 'skipped' }
  readonly loaderConstructorLiteralInvalid: { readonly problem: LoaderCtorLiteralProblem }
  readonly bindingTypeIncompatible: {
    readonly incompatibility:
      | BindingIncompatibility
      | UnwrittenReason
      | { readonly kind: 'ownedInlineElementUnsupported' }
  }
  readonly valueTypeMismatch: { readonly mismatch: ValueTypeMismatch }
  readonly expressionInvalid: {
    readonly error: ExpressionParseError
    /** Where it has a name that means nothing: the other fields with numbers, which it could read. */
    readonly numbers?: readonly string[]
  }
  /** The formula reads a field that has no value in any row; `numbers` as above. */
  readonly expressionFieldMissing: { readonly field: string; readonly numbers: readonly string[] }
  readonly expressionReferenceUnresolved: { readonly reference: UnresolvedAggregationReference }
  readonly decodeElementTypeIncompatible: Caused
  /** A call of a transform that cannot work, or a transform that cannot. */
  readonly transformInvalid: {
    readonly transformError: TransformValidationError
    /** Others may have caused it by changing the transform, so that it keeps nobody from saving. */
    readonly toleratedOnSave?: true
  }
}

type ErrorsOf<Kind, Fields> = {
  [Code in keyof Fields]: { readonly kind: Kind; readonly code: Code } & Fields[Code]
}[keyof Fields]

/** About the whole set of bindings. */
export type GlobalBindingError = ErrorsOf<'global', GlobalErrorFields>

/** About one binding. */
export type ParameterBindingError = ParameterPlace &
  (ErrorsOf<'perParameter', ParameterErrorFields> | BindingPathConflictError)

/** Refuses a save or a build. */
export type BindingValidationError = GlobalBindingError | ParameterBindingError

export type BindingValidationResult = {
  /** Whether there are no errors. */
  readonly isValid: boolean
  readonly errors: readonly BindingValidationError[]
  readonly warnings: readonly BindingValidationWarning[]
}

type Findings = Pick<BindingValidationResult, 'errors' | 'warnings'>

export const BindingValidationResult = {
  of: ({ errors, warnings }: Findings): BindingValidationResult => ({
    isValid: errors.length === 0,
    errors,
    warnings,
  }),
}
