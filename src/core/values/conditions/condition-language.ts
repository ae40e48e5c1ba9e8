/*
 * Turns condition text into a tree and a tree back into text. Reading takes three steps: the
 * scanner makes tokens, a recursive descent over one shared `Reader` builds plain nodes, and
 * `restoreRequirementCondition` checks the finished tree. Printing walks the tree and gives up as
 * a whole once one node cannot be written. Both directions answer failure with undefined and no
 * reason, so a caller cannot tell a syntax error from a tree that is too deep.
 */
import { assertNever } from '#core/values/invariant.ts'
import { writeStringLiteral } from '#core/values/json/string-literal.ts'
import { Result } from '#core/values/result.ts'
import { type ConditionToken, scanConditionTokens } from './condition-tokens.ts'
import {
  type ComparisonOperator,
  type EqualityCondition,
  type JunctionCondition,
  MAX_REQUIREMENT_CONDITION_DEPTH,
  type RequirementCondition,
  restoreRequirementCondition,
} from './requirement-condition.ts'

/**
 * Reads a condition such as `{type} == "action" and {drawnLimit} > 0`; nothing when the text is none. "and" binds
 * closer than "or". A bare `{flag}` asks for true, and a comparison with null asks whether there is a value.
 */
export function parseRequirementCondition(text: string): RequirementCondition | undefined {
  const tokens = scanConditionTokens(text)
  if (tokens === undefined) return undefined
  const reader: Reader = { tokens, position: 0, depth: 0 }
  const node = parseJunction(reader, 'or')
  // Leftover tokens mean that the text goes on after a complete condition. `{a} {b}` stops at
  // position 1 of 2 and is refused, not cut down to `{a}`.
  if (node === undefined || reader.position < tokens.length) return undefined
  // The reader counts brackets and "not", not levels of the tree, so the depth of the tree itself
  // is checked here.
  return validateConditionNode(node, 0)
}

/**
 * `position` is the next unread token and only moves forward. There is no backtracking: once a
 * parse function returns undefined, the whole text is given up.
 */
type Reader = { readonly tokens: readonly ConditionToken[]; position: number; depth: number }

/**
 * The type of `SYMBOLS` is derived from this table, so an operator added here does not compile
 * until it can be printed too.
 */
const COMPARISONS = {
  '==': 'eq',
  '!=': 'neq',
  '>': 'gt',
  '>=': 'gte',
  '<': 'lt',
  '<=': 'lte',
} as const satisfies Readonly<Record<string, ComparisonOperator>>

type ComparisonSymbol = keyof typeof COMPARISONS

/**
 * Brackets and commas are SYMBOL tokens as well; this tells them from comparisons.
 */
const isComparisonSymbol = (symbol: string): symbol is ComparisonSymbol => Object.hasOwn(COMPARISONS, symbol)

/**
 * Consumes the next token only on a match. Otherwise the position stays, so callers can try one
 * alternative after another; past the end nothing matches.
 */
function accept(reader: Reader, kind: ConditionToken['kind'], value?: string): string | undefined {
  const token = reader.tokens[reader.position]
  if (token?.kind !== kind || (value !== undefined && token.value !== value)) return undefined
  reader.position += 1
  return token.value
}

/**
 * Serves both levels of precedence: "or" collects "and" junctions, and "and" collects single
 * parts. `{a} or {b} and {c}` thus becomes or[a, and[b, c]].
 */
function parseJunction(reader: Reader, kind: 'and' | 'or'): RequirementCondition | undefined {
  const children: RequirementCondition[] = []
  do {
    const part = kind === 'or' ? parseJunction(reader, 'and') : parsePart(reader)
    if (part === undefined) return undefined
    children.push(part)
  } while (accept(reader, 'WORD', kind) !== undefined)
  // A single part is returned bare, so reading never makes a junction with one child.
  const [only, second] = children
  return second === undefined ? only : { kind, children }
}

function parsePart(reader: Reader): RequirementCondition | undefined {
  const propertyName = accept(reader, 'PROPERTY')
  // A comparison does not nest, so it is read before the depth check and still works at the limit.
  if (propertyName !== undefined) return parseComparison(reader, propertyName)

  // Every level of brackets or "not" is a call: a text may not nest deeper than a tree.
  if (reader.depth >= MAX_REQUIREMENT_CONDITION_DEPTH) return undefined
  // Lowered again after the part, so neighbours do not add up: `({a}) and ({b})` never goes beyond
  // 1.
  reader.depth += 1
  const part = parseNestedPart(reader)
  reader.depth -= 1
  return part
}

function parseNestedPart(reader: Reader): RequirementCondition | undefined {
  if (accept(reader, 'WORD', 'not') !== undefined) {
    // "not" takes just the next part: `not {a} and {b}` is and[not a, b].
    const child = parsePart(reader)
    return child && { kind: 'not', child }
  }
  if (accept(reader, 'SYMBOL', '(') === undefined) return undefined
  const inner = parseJunction(reader, 'or')
  // `()` already fails in the inner junction and `({a}` fails here; both come out as undefined.
  return accept(reader, 'SYMBOL', ')') === undefined ? undefined : inner
}

function parseComparison(reader: Reader, propertyName: string): RequirementCondition | undefined {
  if (accept(reader, 'WORD', 'in') !== undefined) return parseAlternatives(reader, propertyName)
  const token = reader.tokens[reader.position]
  const kind = token?.kind === 'SYMBOL' && isComparisonSymbol(token.value) ? COMPARISONS[token.value] : undefined
  // The token is not consumed, so the caller still sees the "and", the bracket or whatever else
  // follows the flag.
  if (kind === undefined) return { kind: 'eq', propertyName, value: true }
  reader.position += 1
  const value = acceptLiteral(reader)
  if (value === undefined) return undefined
  if (kind === 'eq' || kind === 'neq') {
    // No equality node can hold null, so `== null` turns into `isNotSet` and `!= null` into
    // `isSet`.
    return value === null ? { kind: kind === 'eq' ? 'isNotSet' : 'isSet', propertyName } : { kind, propertyName, value }
  }
  return typeof value === 'number' ? { kind, propertyName, value } : undefined
}

/**
 * "in" is shorthand that leaves no trace: `{a} in [1, 2]` gives the tree of `{a} == 1 or {a} ==
 * 2`. A literal must follow the opening bracket and each comma, which refuses `[]` and `[1,]`.
 */
function parseAlternatives(reader: Reader, propertyName: string): RequirementCondition | undefined {
  if (accept(reader, 'SYMBOL', '[') === undefined) return undefined
  const children: RequirementCondition[] = []
  do {
    const value = acceptLiteral(reader)
    if (value === undefined || value === null) return undefined
    children.push({ kind: 'eq', propertyName, value })
  } while (accept(reader, 'SYMBOL', ',') !== undefined)
  if (accept(reader, 'SYMBOL', ']') === undefined) return undefined
  return children.length === 1 ? children[0] : { kind: 'or', children }
}

const WORDS: Readonly<Record<string, boolean | null>> = { true: true, false: false, null: null }

/**
 * Null stands for the word `null`, undefined for no literal, so callers must keep them apart. The
 * position moves on even without a literal, which is fine only while every caller gives up then.
 * `Object.hasOwn` keeps a word such as `constructor` from finding an inherited member.
 */
function acceptLiteral(reader: Reader): EqualityCondition['value'] | null | undefined {
  const token = reader.tokens[reader.position]
  reader.position += 1
  if (token?.kind === 'STRING') return token.value
  // Several hundred digits become Infinity here; the final check of the tree refuses that.
  if (token?.kind === 'NUMBER') return Number(token.value)
  return token?.kind === 'WORD' && Object.hasOwn(WORDS, token.value) ? WORDS[token.value] : undefined
}

/** The typed condition; nothing for a node with a wrong, missing or extra field, or one that reaches the depth limit. */
const validateConditionNode = (node: unknown, depth: number): RequirementCondition | undefined =>
  Result.valueOrUndefined(restoreRequirementCondition(node, depth, new Set()))

/** The text that `parseRequirementCondition` reads; nothing for a tree that the language cannot write. */
export function formatConditionDslAtDepth(condition: RequirementCondition, depth: number): string | undefined {
  if (depth >= MAX_REQUIREMENT_CONDITION_DEPTH) return undefined
  switch (condition.kind) {
    case 'eq':
    case 'neq':
    case 'gt':
    case 'gte':
    case 'lt':
    case 'lte':
      return formatComparison(condition.propertyName, SYMBOLS[condition.kind], formatLiteral(condition.value))
    case 'isSet':
      return formatComparison(condition.propertyName, '!=', 'null')
    case 'isNotSet':
      return formatComparison(condition.propertyName, '==', 'null')
    case 'and':
    case 'or':
      return formatJunction(condition, depth)
    case 'not': {
      const child = formatConditionDslAtDepth(condition.child, depth + 1)
      // Without brackets "not" would cover only the first part of a printed junction.
      return child && `not (${child})`
    }
    default:
      return assertNever(condition)
  }
}

/** Each comparison is written as it is read. */
const SYMBOLS: { readonly [Symbol in ComparisonSymbol as (typeof COMPARISONS)[Symbol]]: Symbol } = {
  eq: '==',
  neq: '!=',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
}

/**
 * A name that is empty or contains a brace has no written form, because the scanner reads names up
 * to the first brace.
 */
const formatComparison = (propertyName: string, symbol: string, literal: string) =>
  /^[^{}]+$/.test(propertyName) ? `{${propertyName}} ${symbol} ${literal}` : undefined

function formatJunction({ kind, children }: JunctionCondition, depth: number): string | undefined {
  const parts: string[] = []
  for (const child of children) {
    const part = formatConditionDslAtDepth(child, depth + 1)
    if (part === undefined) return undefined
    // Junctions of the same kind need brackets too: or[a, or[b, c]] printed flat would be read
    // back as one "or" with three children.
    parts.push(child.kind === 'and' || child.kind === 'or' ? `(${part})` : part)
  }
  return parts.length === 0 ? undefined : parts.join(` ${kind} `)
}

/**
 * Grouping is off because the scanner takes a comma for a separate symbol: 1000 must not become
 * `1,000`. Large numbers are written out, so 1e21 is a 1 with 21 zeros.
 */
function formatLiteral(value: EqualityCondition['value']): string {
  if (typeof value === 'string') return writeStringLiteral(value)
  if (typeof value === 'boolean') return String(value)
  // The language has no exponents. Significant digits, unlike fraction digits, also reach the smallest numbers.
  return value.toLocaleString('en-US', { useGrouping: false, maximumSignificantDigits: 21 })
}
