import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject, type JsonValueTypeName } from '#core/values/json/json-kind.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import type { PrimitiveType, PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue, type StaticPropertyValueIssue } from '#core/values/types/property-value.ts'
import type { CatalogValueIssue } from './catalog-value-issues.ts'

/** Why a fixed value does not fit, in the one form that messages word. The path leads into the value. */
export type StaticValueIssueDetail = { readonly path: ValuePath } & (
  | { readonly reason: 'primitive'; readonly primitiveType: PrimitiveType; readonly issue: PrimitiveValueIssue }
  | { readonly reason: 'notEnumValue'; readonly allowedValues: readonly string[]; readonly value: string }
  | { readonly reason: 'notString' | 'notArray' | 'notObject'; readonly actualType: JsonValueTypeName }
  | { readonly reason: 'notActionLiteral'; readonly value: string }
  | { readonly reason: 'nullForValueType' | 'missingValue' | 'noStaticLiteralForm' }
)

export type ActionNameCategoryIssue =
  | { readonly kind: 'unknownActionName'; readonly actionName: UnverifiedKvxActionName }
  | {
      readonly kind: 'categoryMismatch'
      readonly actionName: UnverifiedKvxActionName
      readonly actualCategory: ActionCategory
      readonly expectedCategory: ActionCategory
    }

export type StaticArgumentIssue =
  { readonly kind: 'shape'; readonly detail: StaticValueIssueDetail } | ActionNameCategoryIssue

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
    if (actualCategory === undefined) return { kind: 'unknownActionName', actionName }
    if (actualCategory === expectedCategory) return undefined
    return { kind: 'categoryMismatch', actionName, actualCategory, expectedCategory }
  },

  literalDetail: (issue: StaticPropertyValueIssue & { readonly path: ValuePath }): StaticValueIssueDetail =>
    issueDetail(issue, issue.path),

  propertyValueDetail: (issue: StaticPropertyValueIssue): StaticValueIssueDetail => issueDetail(issue, []),
}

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
      return { reason: issue.kind, path }
    default:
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
  const shapeIssue = PropertyValue.findStaticValueIssue(value, parameterType)
  if (shapeIssue !== undefined) return { kind: 'shape', detail: StaticValueIssue.propertyValueDetail(shapeIssue) }
  const singleType = parameterType.kind === 'list' ? parameterType.elementType : parameterType
  const expectedCategory = PropertyType.actionCategory(singleType)
  if (expectedCategory === undefined || resolveActionLiteralCategory === undefined) return undefined
  for (const actionName of actionLiteralNames(value)) {
    const actualCategory = resolveActionLiteralCategory(actionName)
    const issue = StaticValueIssue.findActionNameCategory({ actionName, actualCategory, expectedCategory })
    if (issue !== undefined) return issue
  }
  return undefined
}

/** The actions that a value names, in its order; a value without an action names none. */
function actionLiteralNames(value: unknown): UnverifiedKvxActionName[] {
  if (Array.isArray(value)) return value.flatMap(actionLiteralNames)
  const name = isPlainObject(value) ? value.action : value
  return typeof name === 'string' && name !== '' ? [UnverifiedKvxActionName(name)] : []
}
