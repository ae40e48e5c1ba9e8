/*
 * Defines the condition tree as types and rebuilds such a tree from an unknown value. Each node is
 * checked for circles, depth and field names before its body is restored, and the body calls back
 * into the same function for its children, so the checks run at every level. Accepted nodes are
 * built anew, and bad input comes back as a failed `Result`.
 */
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'

/**
 * `OrderingCondition` takes every operator except "eq" and "neq", so one added here counts as an
 * ordering with a numeric value unless it is excluded there.
 */
export const COMPARISON_OPERATORS = ['eq', 'neq', 'gt', 'gte', 'lt', 'lte'] as const

export type ComparisonOperator = (typeof COMPARISON_OPERATORS)[number]

export type EqualityCondition = {
  readonly kind: Extract<ComparisonOperator, 'eq' | 'neq'>
  readonly propertyName: string
  readonly value: string | number | boolean
}

export type OrderingCondition = {
  readonly kind: Exclude<ComparisonOperator, EqualityCondition['kind']>
  readonly propertyName: string
  readonly value: number
}

/** Whether the operator asks which value is greater, not only whether they are equal. */
export const isOrderingComparisonOp = (operator: ComparisonOperator): operator is OrderingCondition['kind'] =>
  operator !== 'eq' && operator !== 'neq'

type PresenceCondition = { readonly kind: 'isSet' | 'isNotSet'; readonly propertyName: string }

/** A test of one property. */
export type PropertyCondition = EqualityCondition | OrderingCondition | PresenceCondition

export type JunctionCondition = {
  readonly kind: 'and' | 'or'
  /** Never empty. */
  readonly children: readonly RequirementCondition[]
}

type NegatedCondition = { readonly kind: 'not'; readonly child: RequirementCondition }

/** A condition over sibling properties, which it names by their names, never by their ids. */
export type RequirementCondition = PropertyCondition | JunctionCondition | NegatedCondition

/** The root stands at depth 0; every node stands below this depth. */
export const MAX_REQUIREMENT_CONDITION_DEPTH = 32

/**
 * The fields each kind has besides `kind`. `satisfies` makes a kind without an entry a compile
 * error.
 */
const FIELDS = {
  eq: ['propertyName', 'value'],
  neq: ['propertyName', 'value'],
  gt: ['propertyName', 'value'],
  gte: ['propertyName', 'value'],
  lt: ['propertyName', 'value'],
  lte: ['propertyName', 'value'],
  isSet: ['propertyName'],
  isNotSet: ['propertyName'],
  and: ['children'],
  or: ['children'],
  not: ['child'],
} satisfies Readonly<Record<RequirementCondition['kind'], readonly string[]>>

/** `path` holds the nodes above the value. */
export function restoreRequirementCondition(
  value: unknown,
  depth: number,
  path: Set<object>,
): Result<RequirementCondition, RestoreError> {
  if (!isPlainObject(value)) return Result.failure(RestoreError.invalidField([], 'valid requirement condition', value))
  // Tested before the depth, so that a node meeting both conditions is reported as a circle.
  if (path.has(value)) return Result.failure(RestoreError.invalidValue([], 'circularReference'))
  // With a root at 0 and a limit of 32, depth 31 is the last one accepted.
  if (depth >= MAX_REQUIREMENT_CONDITION_DEPTH) {
    return Result.failure(RestoreError.invalidValue([], 'depthLimitExceeded'))
  }
  const refusal = RestoreError.unlessTaggedObject(
    value,
    'valid requirement condition',
    FIELDS,
    'requirement condition kind',
  )
  // From here on the kind is known to be one of `FIELDS`, which the functions below rely on.
  if (refusal) return refusal
  // The set is shared by the whole walk and must hold just the current branch. The node is added
  // before its children are visited and removed after them, also when they fail, so siblings may
  // share an object.
  path.add(value)
  const restored = restoreBody(value, (child) => restoreRequirementCondition(child, depth + 1, path))
  path.delete(value)
  return restored
}

function restoreBody(
  fields: Readonly<Record<string, unknown>>,
  restoreChild: (child: unknown) => Result<RequirementCondition, RestoreError>,
): Result<RequirementCondition, RestoreError> {
  const { kind } = fields
  if (kind === 'not') {
    return Result.map(RestoreError.at(['child'], restoreChild(fields.child)), (child) => ({ kind, child }))
  }
  if (kind === 'and' || kind === 'or') {
    // Upholds the rule that a junction is never empty. A single child is accepted, although the
    // parser does not produce one.
    if (!Array.isArray(fields.children) || fields.children.length === 0) {
      return Result.failure(RestoreError.invalidField(['children'], 'non-empty condition list', fields.children))
    }
    const children = RestoreError.traverseArray(['children'], fields.children, restoreChild)
    return Result.map(children, (restored) => ({ kind, children: restored }))
  }
  // All remaining kinds name one property. The name is checked first, so a bad name hides a bad
  // value.
  return Result.flatMap(RestoreError.textAt(['propertyName'], fields.propertyName), (propertyName) =>
    restorePropertyCondition(fields, propertyName),
  )
}

function restorePropertyCondition(
  { kind, value }: Readonly<Record<string, unknown>>,
  propertyName: string,
): Result<PropertyCondition, RestoreError> {
  switch (kind) {
    case 'eq':
    case 'neq':
      if (isConditionLiteral(value)) return Result.success({ kind, propertyName, value })
      return Result.failure(RestoreError.invalidField(['value'], 'string, number or boolean', value))
    case 'gt':
    case 'gte':
    case 'lt':
    case 'lte':
      // Stricter than equality: `gt` with the text "1" is refused, not converted.
      if (typeof value === 'number' && Number.isFinite(value)) return Result.success({ kind, propertyName, value })
      return Result.failure(RestoreError.invalidField(['value'], 'number', value))
    case 'isSet':
    case 'isNotSet':
      return Result.success({ kind, propertyName })
    default:
      // Reached only if `FIELDS` gains a kind that neither this switch nor `restoreBody` handles.
      return invariantViolation('Invariant violation: the kind of the condition was checked')
  }
}

/**
 * NaN and the infinities are refused because neither JSON nor the condition language has a
 * notation for them.
 */
const isConditionLiteral = (value: unknown): value is string | number | boolean =>
  typeof value === 'string' || typeof value === 'boolean' || (typeof value === 'number' && Number.isFinite(value))
