import { COMPARISON_OPERATORS, type ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { Result } from '#core/values/result.ts'
import { restoreUiComponentTarget, UiComponentTarget } from './component-target.ts'
import { UiValueSource } from './value-source.ts'

/** True for true, a number other than 0 and a text that is not empty. */
type UiTruthyCondition = { readonly kind: 'truthy'; readonly source: UiValueSource }

export type UiComparisonCondition = {
  readonly kind: 'comparison'
  readonly operator: ComparisonOperator
  readonly lhs: UiValueSource
  readonly rhs: UiValueSource
}

/** True when the parent row's list holds true at the place that the shown row has in its own list. */
export type UiRowElementCondition = {
  readonly kind: 'rowElement'
  /** What holds the list. */
  readonly source?: UiComponentTarget
  readonly list: UiValueSource
}

/** When a toggle item is on. */
export type UiCondition =
  | UiTruthyCondition
  | UiComparisonCondition
  | UiRowElementCondition
  | { readonly kind: 'and' | 'or'; readonly children: readonly UiCondition[] }
  | { readonly kind: 'not'; readonly child: UiCondition }

/** How deep groups and negations may stand inside each other in a condition that is generated. */
export const MAX_UI_CONDITION_DEPTH = 32

const FIELDS: Readonly<Record<UiCondition['kind'], readonly string[]>> = {
  truthy: ['source'],
  comparison: ['operator', 'lhs', 'rhs'],
  and: ['children'],
  or: ['children'],
  not: ['child'],
  rowElement: ['source', 'list'],
}

const { unset } = UiValueSource

export const UiCondition = {
  /** What the editor starts from. */
  empty(kind: UiCondition['kind']): UiCondition {
    switch (kind) {
      case 'truthy':
        return { kind, source: unset }
      case 'comparison':
        return { kind, operator: 'eq', lhs: unset, rhs: unset }
      case 'and':
      case 'or':
        return { kind, children: [] }
      case 'not':
        return { kind, child: UiCondition.empty('truthy') }
      case 'rowElement':
        return { kind, list: unset }
      default:
        return assertNever(kind)
    }
  },

  toSnapshotDto(condition: UiCondition): UiCondition {
    const { toSnapshotDto } = UiValueSource
    switch (condition.kind) {
      case 'truthy':
        return { kind: 'truthy', source: toSnapshotDto(condition.source) }
      case 'comparison': {
        const { kind, operator, lhs, rhs } = condition
        return { kind, operator, lhs: toSnapshotDto(lhs), rhs: toSnapshotDto(rhs) }
      }
      case 'and':
      case 'or':
        return { kind: condition.kind, children: condition.children.map(UiCondition.toSnapshotDto) }
      case 'not':
        return { kind: 'not', child: UiCondition.toSnapshotDto(condition.child) }
      case 'rowElement': {
        const { kind, source, list } = condition
        const target = source !== undefined && { source: UiComponentTarget.toSnapshotDto(source) }
        return { kind, ...target, list: toSnapshotDto(list) }
      }
      default:
        return assertNever(condition)
    }
  },

  restore: (json: unknown): Result<UiCondition, RestoreError> => restoreCondition(json, new NestedTreeTraversal()),
}

/** Levels of groups and negations; a single test has none. */
export function uiConditionDepth(condition: UiCondition): number {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return 1 + Math.max(0, ...condition.children.map(uiConditionDepth))
    case 'not':
      return 1 + uiConditionDepth(condition.child)
    default:
      return 0
  }
}

type UiConditionFacts = {
  /** What is tested or compared. */
  readonly sources: readonly UiValueSource[]
  readonly comparisons: readonly UiComparisonCondition[]
  readonly rowElements: readonly UiRowElementCondition[]
}

/** The tests of a condition, from left to right. */
export function uiConditionFacts(condition: UiCondition): UiConditionFacts {
  const tests = testsOf(condition)
  return {
    sources: tests.flatMap((test) => {
      if (test.kind === 'rowElement') return []
      return test.kind === 'truthy' ? [test.source] : [test.lhs, test.rhs]
    }),
    comparisons: tests.filter((test) => test.kind === 'comparison'),
    rowElements: tests.filter((test) => test.kind === 'rowElement'),
  }
}

function testsOf(
  condition: UiCondition,
): readonly (UiTruthyCondition | UiComparisonCondition | UiRowElementCondition)[] {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return condition.children.flatMap(testsOf)
    case 'not':
      return testsOf(condition.child)
    default:
      return [condition]
  }
}

function restoreCondition(json: unknown, traversal: NestedTreeTraversal): Result<UiCondition, RestoreError> {
  const refusal = RestoreError.unlessTaggedObject(json, 'UI condition', FIELDS, 'UI condition kind')
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return traversal.visit(
    fields,
    ({ kind }) => RestoreError.invalidValue([], kind),
    (inner) => restoreUiConditionBody(fields, (child) => restoreCondition(child, inner)),
  )
}

function restoreUiConditionBody(
  fields: Readonly<Record<string, unknown>>,
  restoreChild: (json: unknown) => Result<UiCondition, RestoreError>,
): Result<UiCondition, RestoreError> {
  const { kind } = fields
  const sourceAt = (name: string) => RestoreError.at([name], UiValueSource.restore(fields[name]))
  switch (kind) {
    case 'truthy':
      return Result.map(sourceAt('source'), (source) => ({ kind, source }))
    case 'comparison':
      return Result.combine({
        kind: () => Result.success(kind),
        operator: () =>
          RestoreError.oneOfAt(['operator'], fields.operator, COMPARISON_OPERATORS, 'comparison operator'),
        lhs: () => sourceAt('lhs'),
        rhs: () => sourceAt('rhs'),
      })
    case 'and':
    case 'or':
      return Result.map(RestoreError.traverseArray(['children'], fields.children, restoreChild), (children) => ({
        kind,
        children,
      }))
    case 'not':
      return Result.map(RestoreError.at(['child'], restoreChild(fields.child)), (child) => ({ kind, child }))
    case 'rowElement': {
      const restored = Result.combine({
        list: () => sourceAt('list'),
        source: () => RestoreError.optionalAt(['source'], fields.source, restoreUiComponentTarget),
      })
      return Result.map(restored, (members) => UiCondition.toSnapshotDto({ kind, ...members }))
    }
    default:
      return invariantViolation('Invariant violation: the kind of the condition was checked')
  }
}
