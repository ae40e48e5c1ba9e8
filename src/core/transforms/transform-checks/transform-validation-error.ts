import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'
import type { PropertyTypeExpression } from '#core/model/canonical-types/type-labels.ts'
import type { BindingSourceIssue } from '#core/rows/binding-analysis/sources/source-issues.ts'
import type { DelegationDiagnostic } from '#core/transforms/requests/delegation-diagnostics.ts'
import type { MappingLeafFailureFields } from '#core/transforms/requests/mapping-leaf.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

/** An argument of a call; `nestedPath` names the arguments of the calls inside it, outermost first. */
export type ArgumentPlace = {
  readonly kind: 'parameter'
  readonly parameter: TransformParameterName
  readonly nestedPath?: readonly TransformParameterName[]
}

/** A request field that an output fills. */
export type MappingPlace = {
  readonly kind: 'mapping'
  readonly outputIndex: number
  readonly requestParameter: BindingParameterPath
  readonly actionName: UnverifiedKvxActionName
}

/** An output that sends an action, also by way of another transform. */
export type OutputPlace = {
  readonly kind: 'output'
  readonly outputIndex: number
  readonly actionName: UnverifiedKvxActionName
}

/** An output that calls another transform. */
export type DelegationPlace = {
  readonly kind: 'delegation'
  readonly outputIndex: number
  readonly targetPackageId: PackageId
  readonly targetTransformId: ActionTransformId
  readonly targetParameter?: TransformParameterName
}

type TransformPlace = { readonly kind: 'transform' }

type CategoryMismatch = { readonly actualCategory: ActionCategory; readonly expectedCategory: ActionCategory }
type UnknownAction = { readonly actionName: UnverifiedKvxActionName }
type NamedResource = {
  readonly resourceRef: {
    readonly key: string
    /** The package whose words the key is written in. */
    readonly readFromPackageId: PackageId
  }
}
/** Absent for the list of imports. */
export type ResourceChoice = { readonly outputIndex: number; readonly requestParameter?: BindingParameterPath }
type LostResource = NamedResource & { readonly chosenIn?: ResourceChoice }
type PropertyTypes = { readonly actualType: PropertyTypeExpression; readonly expectedType: PropertyTypeExpression }

type ArgumentErrorFields = {
  readonly argumentInvalidStaticValue: { readonly issue: StaticValueIssueDetail }
  readonly argumentUnknownAction: UnknownAction
  readonly argumentActionCategoryMismatch: UnknownAction & CategoryMismatch
  /** A transform is passed where no action is taken. */
  readonly argumentTransformNotAction: Pick<CategoryMismatch, 'actualCategory'>
  readonly argumentTransformCategoryMismatch: CategoryMismatch
  readonly argumentCircularReference: unknown
  readonly argumentTransformNotFound: {
    readonly transformPackageId: PackageId
    readonly transformId: ActionTransformId
  }
  readonly argumentSourceThroughDependencyResource: { readonly resourceRefKey: string }
  readonly argumentSourceUnresolvable: { readonly issue: BindingSourceIssue }
  readonly argumentTypeMismatch: PropertyTypes
  readonly duplicateArgument: unknown
  readonly argumentWithoutParameter: unknown
  readonly requiredArgumentMissing: unknown
}

type MappingErrorFields = MappingLeafFailureFields & {
  readonly parameterTypeMismatch: {
    readonly sourceParameter: TransformParameterName
    readonly severity: 'error' | 'warning'
    readonly actualType: PropertyTypeExpression
    readonly expectedType: string
    /** The types fit, but for the values that the two enumerations list. */
    readonly enumValueSet: boolean
  }
  readonly staticValueMismatch: { readonly issue: StaticValueIssueDetail }
  readonly fixedUser: { readonly user: string }
  readonly resourceKeyNotInModel: NamedResource & { readonly model: string }
  readonly mountedResourceNoOwnKey: { readonly model: string }
  readonly mountedResourcePropertyRequired: { readonly model: string }
  readonly mountedResourceUnknownOwnKey: { readonly keyPropertyName: string; readonly model: string }
  readonly mountedResourcePropertyTypeIncompatible: {
    readonly keyName: string
    readonly actualType: string
    readonly expectedType: string
  }
}

type DelegationErrorFields = {
  readonly delegationBindingInvalidStaticValue: { readonly issue: StaticValueIssueDetail }
  readonly delegationBindingUnknownAction: UnknownAction
  readonly delegationBindingActionCategoryMismatch: UnknownAction & CategoryMismatch
  readonly delegationBindingTypeMismatch: PropertyTypes & { readonly sourceParameter: TransformParameterName }
  readonly delegationBindingWithoutParameter: unknown
}

type OutputErrorFields = {
  /** A transform sends only actions of its own category. */
  readonly actionCategoryMismatch: CategoryMismatch
  /** The backend may be newer than the catalog. */
  readonly unknownOutputAction: unknown
}

type TransformErrorFields = {
  readonly dependencyResourceNotResolvable: LostResource
  readonly importedResourceNotResolvable: LostResource
  readonly transitiveResourceRefCleared: NamedResource
  readonly transitiveMappingRevertUnresolved: NamedResource
  readonly structural: { readonly error: ActionTransformStructuralIssue }
  /** The call stands where actions of another category are taken. */
  readonly transformCategoryMismatch: CategoryMismatch
}

type ErrorsAt<Place, Fields> = {
  [Kind in keyof Fields]: { readonly kind: Kind; readonly where: Place } & Fields[Kind]
}[keyof Fields]

export type TransformArgumentError = ErrorsAt<ArgumentPlace, ArgumentErrorFields>

/** The place is the call that the transform itself makes; the diagnostic may name one further down. */
export type TransformDelegationError =
  ErrorsAt<DelegationPlace, DelegationErrorFields> | (DelegationDiagnostic & { readonly where: DelegationPlace })

/** What is wrong with a transform, or with a call of one. */
export type TransformValidationError =
  | TransformArgumentError
  | TransformDelegationError
  | ErrorsAt<OutputPlace, OutputErrorFields>
  | ErrorsAt<MappingPlace, MappingErrorFields>
  | ErrorsAt<TransformPlace, TransformErrorFields>

/** Whether the fault lies in the transform that is called, where it is mended for all callers. */
export const isOfCalledTransform = ({ kind, where }: TransformValidationError): boolean =>
  where.kind !== 'parameter' && kind !== 'transformCategoryMismatch'
