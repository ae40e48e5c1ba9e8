/*
 * Checks unknown input against the shapes of a condition tree. The recursive schema describes
 * fields and types, and the exported schema puts a walk in front of it that looks for circles,
 * excess depth, empty lists and empty names. The two complement each other: the shapes accept an
 * empty list or name, while the walk passes over wrong types and extra fields.
 */
import { z } from 'zod'
import { guardInputTree } from '#core/values/grammars/input-tree-guard.ts'
import { type ShapesByKind, tagged, taggedUnion } from '#core/values/grammars/tagged-union.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { MAX_REQUIREMENT_CONDITION_DEPTH, type RequirementCondition } from './requirement-condition.ts'

export const primitiveTypeSchema = z.enum(PrimitiveType.kinds)

const propertyName = z.string()

/** Recursive: input that may be deep or circular goes through `guardedConditionSchema`. */
const conditionSchema: z.ZodType<RequirementCondition> = z.lazy(() => taggedUnion(CONDITION_SHAPES))

const equality = { propertyName, value: z.union([z.string(), z.number(), z.boolean()]) }
const ordering = { propertyName, value: z.number() }

/**
 * `conditionSchema` above refers to this table before it is initialized, which works only because
 * `z.lazy` reads it at the first use.
 */
const CONDITION_SHAPES = {
  eq: tagged('eq', equality),
  neq: tagged('neq', equality),
  gt: tagged('gt', ordering),
  gte: tagged('gte', ordering),
  lt: tagged('lt', ordering),
  lte: tagged('lte', ordering),
  isSet: tagged('isSet', { propertyName }),
  isNotSet: tagged('isNotSet', { propertyName }),
  and: tagged('and', { children: z.array(conditionSchema) }),
  or: tagged('or', { children: z.array(conditionSchema) }),
  not: tagged('not', { child: conditionSchema }),
} satisfies ShapesByKind<RequirementCondition['kind']>

/**
 * The keys are also the kinds of `ConditionTreeIssue`, so a new issue needs its message here.
 */
const MESSAGES = {
  cycle: 'Cyclic requirement condition',
  depthExceeded: 'Requirement condition depth exceeded',
  emptyChildren: 'Expected a nonempty condition array',
  emptyPropertyName: 'Expected a nonempty property name',
}

/** Walks the whole tree first and reports its own issues in place of the union's. */
export const guardedConditionSchema = guardInputTree(conditionSchema, (input) => {
  const issues: ConditionTreeIssue[] = []
  collectConditionTreeIssues(input, [], 0, new Set(), issues)
  return issues.map(({ kind, path }) => ({ path, message: MESSAGES[kind] }))
})

type ConditionTreeIssue = {
  readonly kind: keyof typeof MESSAGES
  readonly path: readonly (string | number)[]
}

/** Appends the issues of a tree, a node's own before its children's; `ancestors` holds the nodes above the value. */
function collectConditionTreeIssues(
  value: unknown,
  path: readonly (string | number)[],
  depth: number,
  ancestors: Set<object>,
  issues: ConditionTreeIssue[],
): void {
  // Anything but a plain object is left for the union to report.
  if (!isPlainObject(value)) return
  // Only ancestors count, so one object used in two branches is no circle. The return below is
  // what ends the recursion on circular input.
  const isCycle = ancestors.has(value)
  if (isCycle || depth >= MAX_REQUIREMENT_CONDITION_DEPTH) {
    issues.push({ kind: isCycle ? 'cycle' : 'depthExceeded', path })
    return
  }
  ancestors.add(value)
  if (value.kind === 'not') {
    collectConditionTreeIssues(value.child, [...path, 'child'], depth + 1, ancestors, issues)
  } else if ((value.kind === 'and' || value.kind === 'or') && Array.isArray(value.children)) {
    // The list gets the issue, not the node, hence the added `children` in the path.
    if (value.children.length === 0) issues.push({ kind: 'emptyChildren', path: [...path, 'children'] })
    value.children.forEach((child, index) => {
      collectConditionTreeIssues(child, [...path, 'children', index], depth + 1, ancestors, issues)
    })
  } else if (value.propertyName === '') {
    issues.push({ kind: 'emptyPropertyName', path: [...path, 'propertyName'] })
  }
  // Without this, a node shared by two siblings would be reported as a cycle at its second place.
  ancestors.delete(value)
}
