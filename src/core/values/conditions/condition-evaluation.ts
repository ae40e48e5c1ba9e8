/*
 * Decides whether conditions on properties are met, and replaces the names or values that they
 * contain. `buildRequirementContext` collects the values of one level and then settles the
 * conditional properties in the sequence given by `conditionOrder`. Each condition is evaluated
 * against the same context that the loop is correcting, so it reads properties that are settled
 * already. Evaluation has a third outcome for what is still open, which passes through junctions
 * and negations unless another child decides.
 */
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import type { Requirement } from './requirement.ts'
import type {
  ComparisonOperator,
  EqualityCondition,
  PropertyCondition,
  RequirementCondition,
} from './requirement-condition.ts'

/** Stands for a value, or a condition, that nothing fixes yet. */
export const INDETERMINATE: unique symbol = Symbol('indeterminate')

export type ConditionValue = StaticValue | typeof INDETERMINATE

/** Values by property name; null, like no entry, is a property without a value. */
export type RequirementContext = ReadonlyMap<string, ConditionValue>

/** "notMet" is certain; callers treat "indeterminate" like "met". */
export type ConditionOutcome = 'met' | 'notMet' | 'indeterminate'

export type ConditionedProperty = { readonly name: string; readonly requirement: Requirement }

export function evaluateCondition(condition: RequirementCondition, context: RequirementContext): ConditionOutcome {
  switch (condition.kind) {
    case 'and':
      return junctionOutcome(condition.children, context, 'notMet', 'met')
    case 'or':
      return junctionOutcome(condition.children, context, 'met', 'notMet')
    case 'not':
      return OPPOSITE[evaluateCondition(condition.child, context)]
    default:
      return evaluatePropertyCondition(condition, context)
  }
}

const OPPOSITE = { met: 'notMet', notMet: 'met', indeterminate: 'indeterminate' } as const

/** One child with the `deciding` outcome settles the junction, whatever the others are. */
function junctionOutcome(
  children: readonly RequirementCondition[],
  context: RequirementContext,
  deciding: ConditionOutcome,
  otherwise: ConditionOutcome,
): ConditionOutcome {
  // Without children this remains the outcome: an empty `and` is met, an empty `or` is not.
  let outcome = otherwise
  for (const child of children) {
    const childOutcome = evaluateCondition(child, context)
    if (childOutcome === deciding) return deciding
    // The loop has to go on, since a later child can still decide: an `and` of an indeterminate
    // and a notMet child is notMet.
    if (childOutcome === 'indeterminate') outcome = 'indeterminate'
  }
  return outcome
}

function evaluatePropertyCondition(condition: PropertyCondition, context: RequirementContext): ConditionOutcome {
  // A missing entry becomes null here, while 0, false and the empty text stay values.
  const value = context.get(condition.propertyName) ?? null
  if (value === INDETERMINATE) return 'indeterminate'
  return holds(condition, value) ? 'met' : 'notMet'
}

function holds(condition: PropertyCondition, value: StaticValue): boolean {
  switch (condition.kind) {
    case 'isSet':
      return value !== null
    case 'isNotSet':
      return value === null
    case 'eq':
      // Nothing is converted except null beside a text literal: 5 does not equal "5", and an unset
      // property equals "" but not 0.
      return comparableTo(condition.value, value) === condition.value
    case 'neq':
      return comparableTo(condition.value, value) !== condition.value
    case 'gt':
      // Null is no number, so an unset property fails every ordering comparison: both `< 1` and
      // `>= 1` are notMet for it.
      return typeof value === 'number' && value > condition.value
    case 'gte':
      return typeof value === 'number' && value >= condition.value
    case 'lt':
      return typeof value === 'number' && value < condition.value
    case 'lte':
      return typeof value === 'number' && value <= condition.value
    default:
      return assertNever(condition)
  }
}

/** The backend keeps an unset text as the empty text. */
const comparableTo = (literal: string | number | boolean, value: StaticValue): StaticValue =>
  value === null && typeof literal === 'string' ? '' : value

/**
 * The condition of every conditional property, or `INDETERMINATE` where it depends on itself. A property stands
 * behind the conditional properties that its condition reads.
 */
export function conditionOrder(
  properties: readonly ConditionedProperty[],
): ReadonlyMap<string, RequirementCondition | typeof INDETERMINATE> {
  const conditions = new Map<string, RequirementCondition>()
  for (const { name, requirement } of properties) {
    if (requirement.kind === 'conditional') conditions.set(name, requirement.condition)
  }
  // Only reads of conditional properties become edges. The others need no ordering, and the search
  // for components throws when an edge leads to a name without an entry of its own.
  const reads = new Map(
    [...conditions].map(([name, condition]) => [
      name,
      propertyNamesOf(condition).filter((read) => conditions.has(read)),
    ]),
  )
  const order = new Map<string, RequirementCondition | typeof INDETERMINATE>()
  for (const component of stronglyConnectedComponents(reads).components) {
    for (const name of component) {
      const condition = conditions.get(name)
      // A component of one member is a circle only when the property reads itself, which the
      // components alone do not tell.
      const isCyclic = component.length > 1 || reads.get(name)?.includes(name)
      if (condition !== undefined) order.set(name, isCyclic ? INDETERMINATE : condition)
    }
  }
  return order
}

/** Names of the properties that a condition reads. */
export function propertyNamesOf(condition: RequirementCondition): string[] {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return condition.children.flatMap(propertyNamesOf)
    case 'not':
      return propertyNamesOf(condition.child)
    default:
      // A name that is read twice is listed twice; the uses in this module ask only for membership
      // or follow edges, where that changes nothing.
      return [condition.propertyName]
  }
}

/** Conditions read properties by their names: this is the requirement after some have got others. */
export function withRenamedProperties(requirement: Requirement, names: ReadonlyMap<string, string>): Requirement {
  if (requirement.kind !== 'conditional') return requirement
  // A requirement that reads none of the renamed properties is given back as the same object.
  const isConcerned = propertyNamesOf(requirement.condition).some((name) => names.has(name))
  return isConcerned ? { ...requirement, condition: renamedIn(requirement.condition, names) } : requirement
}

function renamedIn(condition: RequirementCondition, names: ReadonlyMap<string, string>): RequirementCondition {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return { ...condition, children: condition.children.map((child) => renamedIn(child, names)) }
    case 'not':
      return { ...condition, child: renamedIn(condition.child, names) }
    default:
      // Each name is looked up once by its old form, so two properties can swap names: with a to b
      // and b to a, no name is replaced twice.
      return { ...condition, propertyName: names.get(condition.propertyName) ?? condition.propertyName }
  }
}

type ComparedValue = EqualityCondition['value']

/**
 * Asked once for each compared value, with the property and the operator, so that the answer can
 * depend on both. Conditions that only ask whether a value is set never call it.
 */
type ComparedValueMapper = (value: ComparedValue, propertyName: string, operator: ComparisonOperator) => StaticValue

/** The requirement with other values in the place of those with which its condition compares properties. A list means any of its values. */
export function withComparedValues(requirement: Requirement, map: ComparedValueMapper): Requirement {
  if (requirement.kind !== 'conditional') return requirement
  return withMembers(requirement, { condition: comparedIn(requirement.condition, map) })
}

function comparedIn(condition: RequirementCondition, map: ComparedValueMapper): RequirementCondition {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return withMembers(condition, { children: mapIfChanged(condition.children, (child) => comparedIn(child, map)) })
    case 'not':
      return withMembers(condition, { child: comparedIn(condition.child, map) })
    case 'isSet':
    case 'isNotSet':
      return condition
    case 'eq':
    case 'neq': {
      const mapped = map(condition.value, condition.propertyName, condition.kind)
      // Null, nested lists and objects cannot stand in an equality, so they are dropped from the
      // answer.
      const values = (isStaticList(mapped) ? mapped : [mapped]).filter(isComparable)
      // When nothing comparable is left, the condition keeps the value that it had.
      const [value = condition.value] = values
      if (values.length <= 1) return withMembers(condition, { value })
      const children = values.map((one) => ({ ...condition, value: one }))
      // For the values 1 and 2, `eq` becomes "is 1 or is 2", but `neq` becomes "is not 1 and is
      // not 2": with `or` it would hold for every value.
      return { kind: condition.kind === 'eq' ? 'or' : 'and', children }
    }
    case 'gt':
    case 'gte':
    case 'lt':
    case 'lte': {
      const value = map(condition.value, condition.propertyName, condition.kind)
      // An ordering needs a single number; for a list, a text or null the old bound stays.
      return typeof value === 'number' ? withMembers(condition, { value }) : condition
    }
    default:
      return assertNever(condition)
  }
}

const isComparable = (value: StaticValue): value is ComparedValue => value !== null && typeof value !== 'object'

/**
 * Keyed by the array itself. An array changed in place would keep its old order, and an equal copy
 * has its order computed anew.
 */
const orders = new WeakMap<readonly ConditionedProperty[], ReturnType<typeof conditionOrder>>()

/**
 * What conditions read on one level. A property that does not apply, because its own condition is not met, has no
 * value for the conditions of others.
 */
export function buildRequirementContext<P extends ConditionedProperty>(
  properties: readonly P[],
  valueOfProperty: (property: P) => ConditionValue | undefined,
): RequirementContext {
  const context = new Map<string, ConditionValue>()
  // All values have to be in before the loop starts, because conditions also read unconditional
  // properties, which the loop never visits.
  for (const property of properties) context.set(property.name, valueOfProperty(property) ?? null)

  for (const [name, condition] of cachedCompute(orders, properties, () => conditionOrder(properties))) {
    if (condition === INDETERMINATE) {
      // In a circle no member can be settled before the others, so even one without a value
      // becomes indeterminate.
      context.set(name, INDETERMINATE)
      continue
    }
    const outcome = evaluateCondition(condition, context)
    // Clearing the value at once lets a refusal travel: conditions further on in the order read
    // null. With an open condition, a property without a value stays null, since it has none
    // whether it applies or not.
    if (outcome === 'notMet') context.set(name, null)
    else if (outcome === 'indeterminate' && context.get(name) !== null) context.set(name, INDETERMINATE)
  }
  return context
}
