import type { UiComparisonCondition } from '#core/model/ui-components/condition.ts'
import type { UiLiteralValue, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { isOrderingComparisonOp } from '#core/values/conditions/requirement-condition.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { ComparisonIssueKind } from './item-issue.ts'
import { UiSourcePolicy } from './source-policy.ts'

/** Both sides of a comparison are written as this type. */
export type ComparisonType = 'text' | 'bool' | 'integer' | 'float'

export type ComparisonSide = 'lhs' | 'rhs'
export type ComparisonIssue = { readonly kind: ComparisonIssueKind; readonly side: ComparisonSide }

/** The type of the property that an operand reads; nothing for a fixed value and for what is gone. */
type OperandTypeLookup = (source: UiValueSource) => PropertyType | undefined

type NumericLiteral =
  | { readonly kind: 'integer' | 'float'; readonly text: string }
  /** Too large for a whole number of the game, with what it is as another number. */
  | { readonly kind: 'overflow'; readonly asFloat?: string }

type Operand = {
  readonly source: UiValueSource
  /** Of the property that is read. */
  readonly type?: PropertyType | undefined
  readonly number?: 'integer' | 'float' | NumericLiteral | undefined
}

const INT64_MIN = -(2n ** 63n)
const INT64_MAX = 2n ** 63n - 1n

/** Nothing for a fixed value that is no number. */
function numericLiteral(value: UiLiteralValue): NumericLiteral | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined
  const isWhole = typeof value === 'number' ? Number.isInteger(value) : /^[+-]?\d+$/.test(value)
  const asFloat = UiSourcePolicy.literalIsNumeric(value) ? String(Number(value)) : undefined
  if (!isWhole) return asFloat === undefined ? undefined : { kind: 'float', text: asFloat }
  const whole = BigInt(value)
  return whole >= INT64_MIN && whole <= INT64_MAX
    ? { kind: 'integer', text: String(whole) }
    : { kind: 'overflow', ...(asFloat === undefined ? {} : { asFloat }) }
}

/** A fixed value as the game writes it where it needs a whole number. */
export function wholeNumberText(value: UiLiteralValue): string | undefined {
  const number = numericLiteral(value)
  return number?.kind === 'integer' ? number.text : undefined
}

/** The same where any number will do: the shortest text that means it. */
export function floatText(value: UiLiteralValue): string | undefined {
  const number = numericLiteral(value)
  return number?.kind === 'overflow' ? number.asFloat : number?.text
}

/** How the two sides are compared. All that keeps them from it is told at its side. */
export function resolveComparison(
  comparison: UiComparisonCondition,
  typeOf: OperandTypeLookup,
): Result<ComparisonType, readonly ComparisonIssue[]> {
  const isOrdering = isOrderingComparisonOp(comparison.operator)
  const lhs = operandOf(comparison.lhs, typeOf)
  const rhs = operandOf(comparison.rhs, typeOf)
  if (!isOrdering) {
    if (neverEquals(lhs, rhs)) return Result.failure([{ kind: 'incomparableValue', side: 'lhs' }])
    if (neverEquals(rhs, lhs)) return Result.failure([{ kind: 'incomparableValue', side: 'rhs' }])
    if (isBool(lhs) || isBool(rhs)) {
      const issue = nonBooleanLiteral(lhs, rhs)
      if (issue) return Result.failure([issue])
      if (isBool(lhs) && isBool(rhs)) return Result.success('bool')
    }
    // Two texts that look like numbers are still texts.
    if (!isNumber(lhs) && !isNumber(rhs)) return Result.success('text')
  }
  if (lhs.number !== undefined && rhs.number !== undefined) return numericComparison(lhs.number, rhs.number)
  const issues = [
    ...(lhs.number === undefined ? nonNumericOperand('lhs', lhs, rhs, isOrdering) : []),
    ...(rhs.number === undefined ? nonNumericOperand('rhs', rhs, lhs, isOrdering) : []),
  ]
  return issues.length > 0 ? Result.failure(issues) : Result.success('text')
}

function operandOf(source: UiValueSource, typeOf: OperandTypeLookup): Operand {
  if (source.kind === 'literal') return { source, number: numericLiteral(source.value) }
  const type = typeOf(source)
  if (type?.kind !== 'primitive' || !PrimitiveType.isNumeric(type.primitiveType)) return { source, type }
  return { source, type, number: PrimitiveType.isInteger(type.primitiveType) ? 'integer' : 'float' }
}

const isBool = ({ source, type }: Operand): boolean =>
  source.kind === 'literal'
    ? typeof source.value === 'boolean'
    : type !== undefined && PropertyType.isBoolPrimitive(type)

/** A list or a record equals nothing that is there, and a time no text that cannot be read as one. */
const neverEquals = (operand: Operand, other: Operand): boolean =>
  (isListOrRecord(operand) && !isNull(other)) ||
  (operand.source.kind === 'literal' &&
    !isNull(operand) &&
    other.type !== undefined &&
    PropertyType.isTimestampPrimitive(other.type) &&
    PrimitiveType.parseTimestamp(operand.source.value).kind === 'failure')

const isListOrRecord = ({ type }: Operand): boolean =>
  type !== undefined && !UiSourcePolicy.isTextCompatiblePropertyType(type)

/** Anything can be missing. */
const isNull = ({ source }: Operand): boolean => source.kind === 'literal' && source.value === null

/** A number by its type; a text that reads as one is none. */
const isNumber = ({ source, number }: Operand): boolean =>
  source.kind === 'literal' ? typeof source.value === 'number' : number !== undefined

const isOtherLiteral = ({ source }: Operand): boolean => source.kind === 'literal' && source.value !== null

function nonBooleanLiteral(lhs: Operand, rhs: Operand): ComparisonIssue | undefined {
  const [bool, other, side] = isBool(lhs) ? ([lhs, rhs, 'rhs'] as const) : ([rhs, lhs, 'lhs'] as const)
  const isAtFault = bool.source.kind !== 'literal' && isOtherLiteral(other) && !isBool(other)
  return isAtFault ? { kind: 'nonBooleanEqualityLiteral', side } : undefined
}

type NumberOperand = NonNullable<Operand['number']>

function numericComparison(lhs: NumberOperand, rhs: NumberOperand): Result<ComparisonType, readonly ComparisonIssue[]> {
  const kindOf = (operand: NumberOperand) => (typeof operand === 'string' ? operand : operand.kind)
  const type = kindOf(lhs) === 'float' || kindOf(rhs) === 'float' ? 'float' : 'integer'
  const isOutOfRange = (operand: NumberOperand) =>
    typeof operand !== 'string' && operand.kind === 'overflow' && !(type === 'float' && operand.asFloat !== undefined)
  const issues = [
    ...(isOutOfRange(lhs) ? [{ kind: 'outOfRangeIntegerLiteral', side: 'lhs' } as const] : []),
    ...(isOutOfRange(rhs) ? [{ kind: 'outOfRangeIntegerLiteral', side: 'rhs' } as const] : []),
  ]
  return issues.length > 0 ? Result.failure(issues) : Result.success(type)
}

function nonNumericOperand(
  side: ComparisonSide,
  operand: Operand,
  other: Operand,
  isOrdering: boolean,
): readonly ComparisonIssue[] {
  if (isOrdering) return [{ kind: 'incompatibleRelationalOperand', side }]
  const isAtFault = other.number !== undefined && other.source.kind !== 'literal' && isOtherLiteral(operand)
  return isAtFault ? [{ kind: 'nonNumericEqualityLiteral', side }] : []
}

/** A text in several languages is compared as text, and has no order. */
export function checkLocalizedTextComparison(
  { operator, lhs, rhs }: UiComparisonCondition,
  typeOf: OperandTypeLookup,
): ComparisonIssue | undefined {
  const isLocalized = (source: UiValueSource) => typeOf(source)?.kind === 'localizedString'
  const isText = (source: UiValueSource) => {
    if (source.kind === 'literal') return typeof source.value === 'string'
    const type = typeOf(source)
    return type?.kind === 'localizedString' || (type?.kind === 'primitive' && type.primitiveType === 'string')
  }
  const side = isLocalized(lhs) ? 'lhs' : 'rhs'
  if (!isLocalized(lhs) && !isLocalized(rhs)) return undefined
  const isComparable = !isOrderingComparisonOp(operator) && isText(side === 'lhs' ? rhs : lhs)
  return isComparable ? undefined : { kind: 'incomparableLocalizedText', side }
}
