/*
 * Parses an expression text into a syntax tree by recursive descent. The text is scanned into
 * tokens first, and a lexical error ends the work there. A shared cursor then moves over the
 * tokens: sums are made of products, products of operands, and an operand may hold a whole sum
 * again in parentheses or call arguments. References are gathered on the cursor along the way.
 * Failures are returned as results, with offsets turned into code points at the very end.
 */
import { Result } from '#core/values/result.ts'
import { AGGREGATION_FUNCTION_NAMES, type AggregationFunctionName } from './aggregation.ts'
import type { ArithmeticOperator, ExpressionNode } from './syntax-tree.ts'
import {
  type ExpressionLexicalError,
  type ExpressionSyntaxError,
  type ExpressionToken,
  type ExpressionTokenKind,
  scanExpressionTokens,
  type UnexpectedInput,
} from './tokens.ts'

/** Positions count code points from the start of the text. */
export type ExpressionParseError =
  { readonly code: 'EXPR_EMPTY'; readonly position: 0 } | ExpressionLexicalError | InvalidArgumentError

/**
 * For a wrong argument count the position is that of the function name; for an argument that is no
 * plain string it is the start of that argument.
 */
type InvalidArgumentError = {
  readonly code: 'EXPR_INVALID_ARGUMENT'
  readonly position: number
  readonly functionName: AggregationFunctionName
} & (
  | { readonly reason: 'nonStringArgument' }
  | { readonly reason: 'argumentCount'; readonly expected: number; readonly actual: number }
)

type ExpressionParseResult = {
  readonly ast: ExpressionNode
  /** Names of the request parameters read, in the order met; one read twice stands twice. */
  readonly references: readonly string[]
}

/** Bounds the recursion of parser and evaluation; no written formula comes near it. */
const MAX_EXPRESSION_DEPTH = 64

export function parseBindingExpression(text: string): Result<ExpressionParseResult, ExpressionParseError> {
  if (text.trim() === '') return Result.failure({ code: 'EXPR_EMPTY', position: 0 })
  const { tokens, error } = scanExpressionTokens(text)
  const parsed = error === undefined ? parseTokens(text, tokens) : Result.failure(error)
  // Scanner and parser count in UTF-16 code units; this is the one place where their positions are
  // converted.
  return Result.mapError(parsed, (found) => ({ ...found, position: codePointCount(text, found.position) }))
}

type ParseFailure = ExpressionLexicalError | InvalidArgumentError
type Parsed = Result<ExpressionNode, ParseFailure>
type Cursor = {
  readonly text: string
  readonly tokens: readonly ExpressionToken[]
  readonly references: string[]
  index: number
  depth: number
}

function parseTokens(text: string, tokens: readonly ExpressionToken[]): Result<ExpressionParseResult, ParseFailure> {
  const cursor: Cursor = { text, tokens, references: [], index: 0, depth: 0 }
  // A complete sum may still be followed by tokens: in '$a $b' the second reference is reported
  // here, at position 3.
  return Result.flatMap(parseSum(cursor), (ast) =>
    peek(cursor).kind === 'EOF' ? Result.success({ ast, references: cursor.references }) : unexpected(cursor),
  )
}

/**
 * Precedence comes from the nesting: a product is read whole before the sum looks for its next
 * operator, so 1 + 2 * 3 adds 1 and 6.
 */
const parseSum = (cursor: Cursor): Parsed => parseSteps(cursor, ['+', '-'], parseProduct)
const parseProduct = (cursor: Cursor): Parsed => parseSteps(cursor, ['*', '/'], parseOperand)

function parseSteps(
  cursor: Cursor,
  operators: readonly ArithmeticOperator[],
  parseNext: (cursor: Cursor) => Parsed,
): Parsed {
  const first = parseNext(cursor)
  if (first.kind === 'failure') return first
  const steps: { operator: ArithmeticOperator; operand: ExpressionNode }[] = []
  for (;;) {
    // The accept call moves past the operator it matches, and find stops at the first match, so
    // one turn takes one operator at most.
    const operator = operators.find((candidate) => accept(cursor, candidate))
    if (operator === undefined) break
    const operand = parseNext(cursor)
    if (operand.kind === 'failure') return operand
    // Steps stay in text order for evaluation from left to right: 10 - 2 - 3 becomes the first
    // operand 10 with the steps - 2 and - 3.
    steps.push({ operator, operand: operand.value })
  }
  // A lone operand is passed on as it is, without an arithmetic node around it.
  return steps.length === 0 ? first : Result.success({ kind: 'arithmetic', first: first.value, steps })
}

function parseOperand(cursor: Cursor): Parsed {
  // Parentheses, signs and call arguments all nest through here. With 64 operands open, the next
  // one is refused as unexpected input, even if its token would be valid elsewhere.
  if (cursor.depth === MAX_EXPRESSION_DEPTH) return unexpected(cursor)
  cursor.depth += 1
  const operand = parseNestedOperand(cursor)
  // Failures are returned and not thrown, so the depth is restored in either case.
  cursor.depth -= 1
  return operand
}

function parseNestedOperand(cursor: Cursor): Parsed {
  const token = peek(cursor)
  switch (token.kind) {
    case 'STRING':
      cursor.index += 1
      return Result.success({ kind: 'literal', value: token.value })
    case 'NUMBER':
      cursor.index += 1
      return Result.success({ kind: 'literal', value: Number(token.value) })
    case 'REFERENCE':
      cursor.index += 1
      cursor.references.push(token.value)
      return Result.success({ kind: 'reference', name: token.value })
    case '-':
      cursor.index += 1
      // The sign binds tighter than any operator and may be repeated; each sign uses up one level
      // of depth.
      return Result.map(parseOperand(cursor), (operand) => ({ kind: 'negation', operand }))
    case '(': {
      cursor.index += 1
      const inner = parseSum(cursor)
      // Parentheses add no node of their own; the grouping shows in the shape of the tree.
      return inner.kind === 'failure' || accept(cursor, ')') ? inner : unexpected(cursor)
    }
    case 'IDENTIFIER':
      return parseCall(cursor, token)
    default:
      return unexpected(cursor)
  }
}

function parseCall(cursor: Cursor, name: ExpressionToken): Parsed {
  const functionName = AGGREGATION_FUNCTION_NAMES.find((candidate) => candidate === name.value)
  // The cursor has not moved yet, so the error names the unknown function itself.
  if (functionName === undefined) return unexpected(cursor)
  cursor.index += 1
  if (!accept(cursor, '(')) return unexpected(cursor)
  const parsed = parseArguments(cursor)
  if (parsed.kind === 'failure') return parsed

  const failure = { code: 'EXPR_INVALID_ARGUMENT', functionName } as const
  const [type, property, ...surplus] = parsed.value
  // The count is checked before the kind of the arguments, so a call with a single argument that
  // is no string is reported for its count.
  if (type === undefined || property === undefined || surplus.length > 0) {
    const actual = parsed.value.length
    return Result.failure({ ...failure, position: name.pos, reason: 'argumentCount', expected: 2, actual })
  }
  if (type.text === undefined || property.text === undefined) {
    const position = type.text === undefined ? type.position : property.position
    return Result.failure({ ...failure, position, reason: 'nonStringArgument' })
  }
  return Result.success({
    kind: 'aggregation',
    functionName,
    typeArgument: type.text,
    propertyArgument: property.text,
  })
}

/** `text` is there only for a plain string literal. */
type Argument = { readonly position: number; readonly text?: string }

/** Any expression is read as an argument, so that a wrong one is named as such and not as a syntax error. */
function parseArguments(cursor: Cursor): Result<readonly Argument[], ParseFailure> {
  const found: Argument[] = []
  // An empty list is accepted here so that MAX() is reported with 0 arguments. After a comma an
  // argument must follow, and a closing parenthesis there is a syntax error.
  if (accept(cursor, ')')) return Result.success(found)
  for (;;) {
    const start = peek(cursor)
    const next = cursor.index + 1
    const argument = parseSum(cursor)
    if (argument.kind === 'failure') return argument
    // Starting with a string is not enough: "a" + "b" does too, but takes three tokens. A literal
    // is plain if exactly one token was read.
    const isLiteral = start.kind === 'STRING' && cursor.index === next
    found.push(isLiteral ? { position: start.pos, text: start.value } : { position: start.pos })
    if (accept(cursor, ')')) return Result.success(found)
    if (!accept(cursor, ',')) return unexpected(cursor)
  }
}

function peek(cursor: Cursor): ExpressionToken {
  // Past the last token this stands in for the end of the text, so callers need no bounds check.
  return cursor.tokens[cursor.index] ?? { kind: 'EOF', value: '', pos: cursor.text.length, end: cursor.text.length }
}

/**
 * Moves the cursor only on a match; after false the same token can be tried against another kind.
 */
function accept(cursor: Cursor, kind: ExpressionTokenKind): boolean {
  if (peek(cursor).kind !== kind) return false
  cursor.index += 1
  return true
}

function unexpected(cursor: Cursor): Result<never, ExpressionSyntaxError> {
  const token = peek(cursor)
  return Result.failure({
    code: 'EXPR_SYNTAX_ERROR',
    position: token.pos,
    unexpected: unexpectedInput(token, cursor.text),
  })
}

function unexpectedInput(token: ExpressionToken, text: string): UnexpectedInput {
  if (token.kind === 'EOF') return { kind: 'endOfInput' }
  if (token.kind === 'IDENTIFIER') return { kind: 'identifier', identifier: token.value }
  // Cut from the text, because the token's value lacks the quotes of a string or the dollar sign
  // of a reference.
  return { kind: 'token', token: text.slice(token.pos, token.end) }
}

function codePointCount(text: string, offset: number): number {
  // Spreading a string splits it by code points, so a character of two code units counts once.
  return [...text.slice(0, offset)].length
}
