import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { buildCellContext, type ConditionedCell } from './cell-context.ts'
import {
  type ConditionOutcome,
  type ConditionValue,
  evaluateCondition,
  type RequirementContext,
} from './condition-evaluation.ts'
import type { RequirementCondition } from './requirement-condition.ts'

/** The properties of one level of a domain type; every condition made for the level shares the record. */
type ConditionLevel = {
  readonly properties: readonly ConditionedCell[]
  readonly nameOf: ReadonlyMap<string, string>
}

/** A condition that is read against values by property id. */
export type PropertyIdCondition = { readonly condition: RequirementCondition; readonly level: ConditionLevel }

/** Such as a map from property id to value; ids of other levels are ignored. */
type ValuesByPropertyId = Iterable<readonly [string, ConditionValue | undefined]>

export const PropertyIdCondition = {
  forLevel(
    properties: readonly (ConditionedCell & { readonly id: PropertyId })[],
  ): (condition: RequirementCondition) => PropertyIdCondition {
    const level: ConditionLevel = { properties, nameOf: new Map(properties.map(({ id, name }) => [id, name])) }
    return (condition) => ({ condition, level })
  },

  evaluate: ({ condition, level }: PropertyIdCondition, values: ValuesByPropertyId): ConditionOutcome =>
    evaluateCondition(condition, contextOf(level, values)),

  /** Builds one context for each row and level, however many cells ask. */
  createEvaluator<Row extends object>(
    valuesOf: (row: Row) => ValuesByPropertyId,
  ): (row: Row, condition: PropertyIdCondition) => ConditionOutcome {
    const contexts = new WeakMap<Row, WeakMap<ConditionLevel, RequirementContext>>()
    return (row, { condition, level }) =>
      evaluateCondition(
        condition,
        cachedComputeWeakPair(contexts, row, level, () => contextOf(level, valuesOf(row))),
      )
  },
}

function contextOf({ properties, nameOf }: ConditionLevel, values: ValuesByPropertyId): RequirementContext {
  const byName = new Map<string, ConditionValue>()
  for (const [id, value] of values) {
    const name = nameOf.get(id)
    if (name !== undefined && value !== undefined) byName.set(name, value)
  }
  return buildCellContext(properties, ({ name }) => byName.get(name))
}
