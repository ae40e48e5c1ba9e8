/*
 * Turns the issues of several value checks into one form of detail, and finds the first issue of
 * an argument. Slot errors have their path cut down to the part inside the value; other issues get
 * a path from the caller or an empty one. The argument search checks the form first and compares
 * action categories only when the form fits and a lookup is given.
 */
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject, type JsonValueTypeName } from '#core/values/json/json-kind.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import type { PrimitiveType, PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue, type StaticPropertyValueIssue } from '#core/values/types/property-value.ts'
import type { CatalogValueIssue } from './catalog-value-issues.ts'
import type { StaticSlotError, ValueTypeMismatch } from './static-slot-check.ts'

/** Why a fixed value does not fit, in the one form that messages word. The path leads into the value. */
export type StaticValueIssueDetail = { readonly path: ValuePath } & (
  | { readonly reason: 'primitive'; readonly primitiveType: PrimitiveType; readonly issue: PrimitiveValueIssue }
  | { readonly reason: 'notEnumValue'; readonly allowedValues: readonly string[]; readonly value: string }
  | { readonly reason: 'notString' | 'notArray' | 'notObject'; readonly actualType: JsonValueTypeName }
  | { readonly reason: 'notActionLiteral'; readonly value: string }
  | { readonly reason: 'nullForValueType' | 'missingValue' | 'noStaticLiteralForm' }
  /** An object has a member that its model lacks. */
  | { readonly reason: 'unknownMember'; readonly name: string }
)

/**
 * The name is unknown, or it is known and belongs to another category; only the second case has an
 * actual category to tell.
 */
export type ActionNameCategoryIssue =
  | { readonly kind: 'unknownActionName'; readonly actionName: UnverifiedKvxActionName }
  | {
      readonly kind: 'categoryMismatch'
      readonly actionName: UnverifiedKvxActionName
      readonly actualCategory: ActionCategory
      readonly expectedCategory: ActionCategory
    }

/**
 * Either the form of the value is wrong, or the form fits and an action that it names does not.
 */
export type StaticArgumentIssue =
  { readonly kind: 'shape'; readonly detail: StaticValueIssueDetail } | ActionNameCategoryIssue

/**
 * `findArgument` can point to a function declared further down because function declarations are
 * hoisted. That function uses this object in turn, but only when it is called, after the constant
 * is set.
 */
export const StaticValueIssue = {
  findArgument: findStaticArgumentValueIssue,

  /** The actual category is absent when the catalog does not know the action. */
  findActionNameCategory({
    actionName,
    actualCategory,
    expectedCategory,
  }: {
    readonly actionName: UnverifiedKvxActionName
    readonly actualCategory: ActionCategory | undefined
    readonly expectedCategory: ActionCategory
  }): ActionNameCategoryIssue | undefined {
    // This test must come first. Otherwise undefined would differ from the expected category, and
    // an unknown action would be reported as a mismatch.
    if (actualCategory === undefined) return { kind: 'unknownActionName', actionName }
    if (actualCategory === expectedCategory) return undefined
    return { kind: 'categoryMismatch', actionName, actualCategory, expectedCategory }
  },

  // Keeps the path that the issue carries, so an issue in the second element of a list leads to
  // `[1]`.
  literalDetail: (issue: StaticPropertyValueIssue & { readonly path: ValuePath }): StaticValueIssueDetail =>
    issueDetail(issue, issue.path),

  // These issues carry no path, so the detail points at the value as a whole, even if an element
  // of a list is at fault.
  propertyValueDetail: (issue: StaticPropertyValueIssue): StaticValueIssueDetail => issueDetail(issue, []),

  /** For a value that is written for the field at `root`. */
  slotDetail(error: StaticSlotError, root: BindingParameterPath): StaticValueIssueDetail {
    // Cuts off as many steps as the root has, without comparing them, so `root` must be the start
    // of the parameter name. An error at the root itself gives an empty path.
    const path = valuePathOf(error.parameterName).slice(valuePathOf(root).length)
    switch (error.code) {
      case 'valueTypeMismatch':
        return mismatchDetail(error.mismatch, path)
      case 'invalidPropertyKey':
        // The slot check already places this error at the object that holds the key, so the path
        // stays as it is.
        return { path, reason: 'unknownMember', name: error.key }
      case 'unknownProperty':
        // Here the path ends in the unknown member itself. Dropping the last step makes it lead to
        // the object, as in the case above: `repeatSetting.hour` under the root `repeatSetting`
        // gives an empty path and the name `hour`.
        return { path: path.slice(0, -1), reason: 'unknownMember', name: error.issue.stepName }
      default:
        return assertNever(error)
    }
  },
}

/**
 * Both paths go through the same conversion, so their lengths can be subtracted step by step.
 */
const valuePathOf = (path: BindingParameterPath): ValuePath =>
  ValuePath.fromPropertyPath(PropertyPath.fromBindingParameterPath(path))

/**
 * Folds the expectations of the slot check into fewer reasons. Which part of an action was wrong
 * is no longer told: a bad request and a bad action value both become `notObject`.
 */
function mismatchDetail(mismatch: ValueTypeMismatch, path: ValuePath): StaticValueIssueDetail {
  switch (mismatch.expected) {
    case 'primitive':
      return { reason: 'primitive', path, primitiveType: mismatch.primitiveType, issue: mismatch.issue }
    case 'array':
      return { reason: 'notArray', path, actualType: mismatch.actualType }
    case 'innerModel':
    case 'actionValue':
    case 'actionRequest':
      return { reason: 'notObject', path, actualType: mismatch.actualType }
    case 'enumString':
    case 'zuqString':
    case 'actionName':
      return { reason: 'notString', path, actualType: mismatch.actualType }
    default:
      return assertNever(mismatch)
  }
}

/**
 * Accepts the kinds of two checks, which have different names for the same fault: `refNotString`
 * and `expectedString` both give `notString`. The path is a separate argument because only some
 * callers have one.
 */
export function issueDetail(
  issue: CatalogValueIssue | StaticPropertyValueIssue,
  path: ValuePath,
): StaticValueIssueDetail {
  switch (issue.kind) {
    case 'primitive':
    case 'primitiveInvalid':
      return { reason: 'primitive', path, primitiveType: issue.primitiveType, issue: issue.issue }
    case 'notEnumValue':
      return { reason: 'notEnumValue', path, allowedValues: issue.allowedValues, value: issue.value }
    case 'refNotString':
    case 'expectedString':
      return { reason: 'notString', path, actualType: issue.actualType }
    case 'notActionLiteral':
      return { reason: 'notActionLiteral', path, value: issue.value }
    case 'notArray':
    case 'expectedArray':
      return { reason: 'notArray', path, actualType: issue.actualType }
    case 'expectedObject':
      return { reason: 'notObject', path, actualType: issue.actualType }
    case 'nullForValueType':
    case 'missingValue':
    case 'noStaticLiteralForm':
      // These three kinds have the same names as their reasons, so the kind is passed on
      // unchanged.
      return { reason: issue.kind, path }
    default:
      // Stops compiling when a kind is added to either union without a case here, as long as
      // `assertNever` takes only `never`.
      return assertNever(issue)
  }
}

/** The first issue of a value that is written as the argument of a parameter. */
function findStaticArgumentValueIssue({
  value,
  parameterType,
  resolveActionLiteralCategory,
}: {
  readonly value: unknown
  readonly parameterType: PropertyType
  /** Without it the actions that the value names are not looked up. */
  readonly resolveActionLiteralCategory?: (name: UnverifiedKvxActionName) => ActionCategory | undefined
}): StaticArgumentIssue | undefined {
  // The form is checked before names are read, so a value of the wrong shape is reported as that
  // and not as an unknown action.
  const shapeIssue = PropertyValue.findStaticValueIssue(value, parameterType)
  if (shapeIssue !== undefined) return { kind: 'shape', detail: StaticValueIssue.propertyValueDetail(shapeIssue) }
  // A list is judged by its element type, so each action in it is held to the same category.
  const singleType = parameterType.kind === 'list' ? parameterType.elementType : parameterType
  const expectedCategory = PropertyType.actionCategory(singleType)
  // A parameter type without an action category, or a call without a lookup, ends here with the
  // form alone judged.
  if (expectedCategory === undefined || resolveActionLiteralCategory === undefined) return undefined
  // Follows the order of the value and returns at the first issue, so later actions are not looked
  // up.
  for (const actionName of actionLiteralNames(value)) {
    const actualCategory = resolveActionLiteralCategory(actionName)
    const issue = StaticValueIssue.findActionNameCategory({ actionName, actualCategory, expectedCategory })
    if (issue !== undefined) return issue
  }
  return undefined
}

/** The actions that a value names, in its order; a value without an action names none. */
function actionLiteralNames(value: unknown): UnverifiedKvxActionName[] {
  // Lists are flattened in order, and lists inside them too, so the caller gets one flat list of
  // names.
  if (Array.isArray(value)) return value.flatMap(actionLiteralNames)
  // An object gives its `action` member; another value is taken as a possible bare name, so
  // `'KvxInventory:Nothing'` names itself.
  const name = isPlainObject(value) ? value.action : value
  // An empty name counts as no action and is never looked up, so it cannot be reported as unknown.
  return typeof name === 'string' && name !== '' ? [UnverifiedKvxActionName(name)] : []
}
