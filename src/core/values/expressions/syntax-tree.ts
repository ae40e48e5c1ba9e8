import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import type { AggregationFunctionName } from './aggregation.ts'

/** What a request parameter holds for an expression; a number is finite. */
export type ExpressionValue = string | number

export type ArithmeticOperator = '+' | '-' | '*' | '/'

export type ExpressionNode =
  | { readonly kind: 'literal'; readonly value: ExpressionValue }
  | { readonly kind: 'reference'; readonly name: string }
  | { readonly kind: 'negation'; readonly operand: ExpressionNode }
  | ArithmeticNode
  | AggregationNode

/** Operators of one precedence, applied from left to right; a flat list, so that a long sum does not nest. */
type ArithmeticNode = {
  readonly kind: 'arithmetic'
  readonly first: ExpressionNode
  readonly steps: readonly { readonly operator: ArithmeticOperator; readonly operand: ExpressionNode }[]
}

export type AggregationNode = {
  readonly kind: 'aggregation'
  readonly functionName: AggregationFunctionName
  readonly typeArgument: string
  readonly propertyArgument: string
}

export type CalculationError =
  | { readonly code: 'EXPR_NON_NUMERIC_OPERAND'; readonly operator: ArithmeticOperator; readonly operand: string }
  | { readonly code: 'EXPR_DIVISION_BY_ZERO' }
  | { readonly code: 'EXPR_NUMBER_OUT_OF_RANGE' }

type ExpressionReads<E> = {
  readonly values: ReadonlyMap<string, ExpressionValue>
  readonly aggregate: (call: AggregationNode) => Result<number, E>
}

/** Numbers are calculated; "+" joins as soon as one side is a text. */
export function evaluateNode<E>(
  node: ExpressionNode,
  reads: ExpressionReads<E>,
): Result<ExpressionValue, CalculationError | E> {
  switch (node.kind) {
    case 'literal':
      return inRange(node.value)
    case 'reference': {
      const value = reads.values.get(node.name)
      if (value === undefined)
        invariantViolation(`Invariant violation: expression reads '${node.name}' without a value`)
      return Result.success(value)
    }
    case 'negation':
      return Result.flatMap(evaluateNode(node.operand, reads), (operand) => calculate('-', 0, operand))
    case 'arithmetic':
      return evaluateSteps(node, reads)
    case 'aggregation':
      return Result.flatMap(reads.aggregate(node), inRange)
    default:
      return assertNever(node)
  }
}

function evaluateSteps<E>(
  node: ArithmeticNode,
  reads: ExpressionReads<E>,
): Result<ExpressionValue, CalculationError | E> {
  let total = evaluateNode(node.first, reads)
  for (const { operator, operand } of node.steps) {
    if (total.kind === 'failure') return total
    const left = total.value
    total = Result.flatMap(evaluateNode(operand, reads), (right) => calculate(operator, left, right))
  }
  return total
}

function calculate(
  operator: ArithmeticOperator,
  left: ExpressionValue,
  right: ExpressionValue,
): Result<ExpressionValue, CalculationError> {
  if (typeof left === 'string' || typeof right === 'string') {
    if (operator === '+') return Result.success(`${left}${right}`)
    const operand = typeof left === 'string' ? left : String(right)
    return Result.failure({ code: 'EXPR_NON_NUMERIC_OPERAND', operator, operand })
  }
  switch (operator) {
    case '+':
      return inRange(left + right)
    case '-':
      return inRange(left - right)
    case '*':
      return inRange(left * right)
    case '/':
      return right === 0 ? Result.failure({ code: 'EXPR_DIVISION_BY_ZERO' }) : inRange(left / right)
    default:
      return assertNever(operator)
  }
}

function inRange(value: ExpressionValue): Result<ExpressionValue, CalculationError> {
  if (typeof value === 'string' || Number.isFinite(value)) return Result.success(value)
  return Result.failure({ code: 'EXPR_NUMBER_OUT_OF_RANGE' })
}
