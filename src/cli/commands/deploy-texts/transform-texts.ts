import type { OverlayCallIssue } from '#core/deploy/template/deploy-warnings.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'
import type { TransformGap } from '#core/transforms/transform-checks/outputs/transform-gaps.ts'
import type { ActionTransformCompilationSource } from '#core/transforms/transform-checks/transform-compilation.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { resourceKeyText } from './shown-text.ts'

/** What is wrong with a transform or missing in it, a line each. */
export const transformLines = ({ packageId, transformId, issues, gaps }: ActionTransformCompilationSource) => [
  ...new Set(
    [...issues.map(({ error }) => transformErrorText(error)), ...gaps.map(gapText)].map(
      (text) => `transform ${transformId} of package ${packageId}: ${text}`,
    ),
  ),
]

/** With its place in the transform, or in the call. */
export const transformErrorText = (error: TransformValidationError): string =>
  [...placeOf(error), errorText(error.kind, error)].join(', ')

const output = (index: number): string => `output ${index + 1}`

const argumentText = (names: readonly string[]): string => `argument ${names.map((name) => `"${name}"`).join(' > ')}`

function placeOf({ where }: TransformValidationError): readonly string[] {
  switch (where.kind) {
    case 'parameter':
      return [argumentText([where.parameter, ...(where.nestedPath ?? [])])]
    case 'mapping':
      return [output(where.outputIndex), `"${where.requestParameter}" of ${where.actionName}`]
    case 'output':
      return [output(where.outputIndex)]
    case 'delegation': {
      const argument = where.targetParameter === undefined ? [] : [`argument "${where.targetParameter}"`]
      return [output(where.outputIndex), `call of ${where.targetTransformId}`, ...argument]
    }
    case 'transform':
      return []
    default:
      return assertNever(where)
  }
}

function gapText(gap: TransformGap): string {
  const place = output(gap.outputIndex)
  switch (gap.kind) {
    case 'outputMissing':
      return 'it has no output, so that no action comes of it; add one'
    case 'actionMissing':
      return `${place} sends no action yet; choose one`
    case 'transformMissing':
      return `${place} calls no transform yet; choose one`
    case 'sourceParameterMissing':
      return `${place} has no value for "${gap.requestParameter}" yet; choose a parameter`
    case 'requiredFieldMissing':
      return `${place} leaves out "${gap.requestParameter}", which its action needs; fill it`
    default:
      return assertNever(gap)
  }
}

type Categories = { readonly actualCategory: ActionCategory; readonly expectedCategory: ActionCategory }

const category = ({ actualCategory, expectedCategory }: Categories): string =>
  `it is of the category "${actualCategory}" where "${expectedCategory}" is needed; choose another`
const unknownAction = ({ actionName }: { readonly actionName: string }): string =>
  `the catalog has no action ${actionName}; choose another`
const resourceGone = ({ resourceRef }: { readonly resourceRef: { readonly key: string } }): string =>
  `the resource ${resourceKeyText(resourceRef.key)} cannot be reached; choose another`

const FIXED_VALUE = 'the fixed value does not fit; change it'
const WRONG_TYPE = 'the types do not fit; choose another source'
const UNKNOWN_FIELD = 'the action has no such field; remove it'
const FINISH_CALLED = 'finish that transform first'

const ERROR_TEXTS: {
  readonly [Kind in TransformValidationError['kind']]: (
    error: Extract<TransformValidationError, { readonly kind: Kind }>,
  ) => string
} = {
  argumentInvalidStaticValue: () => FIXED_VALUE,
  argumentUnknownAction: unknownAction,
  argumentActionCategoryMismatch: category,
  argumentTransformNotAction: () => 'it takes a value, and no action; enter one',
  argumentTransformCategoryMismatch: category,
  argumentCircularReference: () => 'it calls the transform that it belongs to; choose another',
  argumentTransformNotFound: ({ transformId }) => `the transform ${transformId} does not exist; choose another`,
  argumentSourceThroughDependencyResource: () => 'it reads a resource of another package; choose another source',
  argumentSourceUnresolvable: () => 'the property that it reads does not exist; choose another source',
  argumentTypeMismatch: () => WRONG_TYPE,
  duplicateArgument: () => 'it is given twice; remove one',
  argumentWithoutParameter: () => 'the transform has no such parameter; remove it',
  requiredArgumentMissing: () => 'it is needed and not given; fill it',

  unknownActionParameter: () => UNKNOWN_FIELD,
  parameterNotArray: () => 'the field is no list; remove the position',
  parameterNotInnerModel: () => 'the field has no fields of its own; fill it as a whole',
  unknownInnerModel: () => 'the catalog lacks the model of the field; use a catalog that has it',
  unknownInnerModelProperty: () => UNKNOWN_FIELD,
  parameterTypeMismatch: ({ sourceParameter, expectedType }) =>
    `the parameter "${sourceParameter}" does not fit ${expectedType}; choose another`,
  staticValueMismatch: () => FIXED_VALUE,
  resourceKeyNotInModel: ({ model }) => `${model} has no such key; fill the field in another way`,
  mountedResourceNoOwnKey: ({ model }) => `${model} has no key of its own; fill the field in another way`,
  mountedResourcePropertyRequired: ({ model }) => `${model} has several keys; choose one`,
  mountedResourceUnknownOwnKey: ({ model, keyPropertyName }) =>
    `${model} has no key "${keyPropertyName}"; choose another`,
  mountedResourcePropertyTypeIncompatible: ({ keyName }) => `the key "${keyName}" does not fit; choose another`,

  delegationBindingInvalidStaticValue: () => FIXED_VALUE,
  delegationBindingUnknownAction: unknownAction,
  delegationBindingActionCategoryMismatch: category,
  delegationBindingTypeMismatch: () => WRONG_TYPE,
  delegationBindingWithoutParameter: () => 'that transform has no such parameter; remove it',
  invalidNestedDelegationTarget: () => `a transform that it calls in turn calls none; ${FINISH_CALLED}`,
  targetPackageNotInClosure: ({ targetPackageId }) =>
    `the package does not depend on ${targetPackageId}; add the dependency, or choose another transform`,
  targetNotFoundInPackage: () => 'that transform does not exist; choose another',
  circularReference: () => 'the transforms call each other in a circle; choose another',
  unsetTargetOutputAction: () => `an output there sends no action; ${FINISH_CALLED}`,
  unsetTargetOutputSource: ({ actionParameterName }) => `"${actionParameterName}" has no value there; ${FINISH_CALLED}`,
  unsetDelegationBinding: ({ parameterName }) => `"${parameterName}" has no value; fill it`,
  requiredTargetParameterUnbound: ({ parameterName }) => `"${parameterName}" is needed and not given; fill it`,
  undeclaredTargetParameterRead: ({ parameterName }) =>
    `it reads a parameter "${parameterName}" that it does not have; mend that transform`,
  conditionEvaluationFailed: ({ parameterName }) =>
    `a condition cannot be decided for "${parameterName}"; change the value or the condition`,

  actionCategoryMismatch: category,
  transformCategoryMismatch: category,
  dependencyResourceNotResolvable: resourceGone,
  importedResourceNotResolvable: resourceGone,
  transitiveResourceRefCleared: resourceGone,
  transitiveMappingRevertUnresolved: resourceGone,
  structural: ({ error }) =>
    `${'outputIndex' in error ? `${output(error.outputIndex)}, ` : ''}${STRUCTURAL_TEXTS[error.code]}`,
}

const STRUCTURAL_TEXTS: Readonly<Record<ActionTransformStructuralIssue['code'], string>> = {
  duplicateParameterName: 'two parameters share a name; rename one',
  duplicateDelegationTargetParameter: 'an argument is given twice; remove one',
  unsetDelegationParameterBindingSource: 'an argument has no value; fill it',
  unknownDelegationParameterBindingSource: 'an argument reads a parameter that does not exist; choose another',
  duplicateOutputParameterName: 'a field is filled twice; remove one value',
  arrayIndexNotOnFirstStep: 'a field names a position deep inside a list; fill the element as a whole',
  resourceKeyNestedPath: 'a key of a resource fills an inner field; fill that in another way',
  resourceKeyWithoutRef: 'a field takes the key of a resource, but none is chosen; choose one',
  conflictingOutputParameterPath: 'a field is filled as a whole and in part; keep one of them',
  conflictingOutputParameterContainerShape: 'a field is filled as a list and as a record; keep one of them',
  unknownSourceParameter: 'a field or condition reads a parameter that does not exist; choose another',
  numericConditionOnNonNumeric: 'a condition compares a value that is no number; change it',
  conditionValueMismatch: 'a condition compares with a value of another type; change it',
}

const errorText = <Kind extends TransformValidationError['kind']>(
  kind: Kind,
  error: Extract<TransformValidationError, { readonly kind: Kind }>,
): string => ERROR_TEXTS[kind](error)

/** What is wrong with a transform that an overlay lays over an action. */
export function overlayCallText(issue: OverlayCallIssue): string {
  switch (issue.kind) {
    case 'sourceUnreadable':
      return 'the type that it changes cannot be reached; restore that type or the dependency'
    case 'targetNotActionType':
      return 'it holds no actions; remove the transform'
    case 'transformUnselected': {
      const place = issue.argumentPath === undefined ? '' : `${argumentText(issue.argumentPath)}: `
      return `${place}no transform is chosen yet; choose one`
    }
    case 'transformCategoryMismatch':
      return category(issue)
    case 'argumentPropertyNotFound':
      return `${anchorText(issue)}, the property that it reads does not exist; choose another`
    case 'argumentTypeMismatch':
      return `${anchorText(issue)}, ${WRONG_TYPE}`
    case 'argumentInvalid':
      return transformErrorText(issue.error)
    default:
      return assertNever(issue)
  }
}

const anchorText = ({
  anchor: { parameterName, nestedArgumentPath = [] },
}: Extract<OverlayCallIssue, { readonly anchor: unknown }>): string =>
  argumentText([parameterName, ...nestedArgumentPath])
