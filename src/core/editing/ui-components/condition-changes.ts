import type { UiCondition } from '#core/model/ui-components/condition.ts'
import { UiCondition as Condition } from '#core/model/ui-components/condition.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type { ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'

export type ConditionGroup = Extract<UiCondition, { readonly kind: 'and' | 'or' }>

/** From a condition down to one inside it: positions in groups, and 0 behind "not". */
export type ConditionPath = readonly number[]

export const isConditionGroup = (condition: UiCondition): condition is ConditionGroup =>
  condition.kind === 'and' || condition.kind === 'or'

/** Nothing when others have taken away what stood there. */
export function conditionAt(condition: UiCondition, [position, ...rest]: ConditionPath): UiCondition | undefined {
  if (position === undefined) return condition
  const child = isConditionGroup(condition)
    ? condition.children[position]
    : condition.kind === 'not'
      ? condition.child
      : undefined
  return child && conditionAt(child, rest)
}

/** The same condition when nothing stands there any more. */
export function withConditionAt(
  condition: UiCondition,
  [position, ...rest]: ConditionPath,
  change: (present: UiCondition) => UiCondition,
): UiCondition {
  if (position === undefined) return change(condition)
  if (condition.kind === 'not') return { ...condition, child: withConditionAt(condition.child, rest, change) }
  const child = isConditionGroup(condition) ? condition.children[position] : undefined
  return isConditionGroup(condition) && child !== undefined
    ? { ...condition, children: condition.children.with(position, withConditionAt(child, rest, change)) }
    : condition
}

/** The conditions of a group, each with a key by which it is known again. */
type KeyedConditions = { readonly children: readonly UiCondition[]; readonly keys: readonly number[] }

/** A condition that others have only moved keeps its key, and so does one that was changed in its place. */
export function keyedAfter(known: KeyedConditions, children: readonly UiCondition[]): KeyedConditions {
  const [before, after] = [known.children, children].map((conditions) => conditions.map(DomainFingerprint.canonicalize))
  const free = new Map(known.keys.map((key, place) => [key, before?.[place]]))
  const taken = new Map<number, number>()
  const take = (place: number, key: number | undefined) => {
    if (!taken.has(place) && key !== undefined && free.delete(key)) taken.set(place, key)
  }
  for (const [place, text] of after?.entries() ?? []) if (text === before?.[place]) take(place, known.keys[place])
  for (const [place, text] of after?.entries() ?? [])
    take(
      place,
      [...free.keys()].find((key) => free.get(key) === text),
    )
  let last = Math.max(-1, ...known.keys)
  return {
    children,
    keys: children.map((_, place) => {
      take(place, known.keys[place])
      return taken.get(place) ?? ++last
    }),
  }
}

/** A single condition needs no group; a second one makes it. */
export const withAddedCondition = (condition: UiCondition): UiCondition => {
  const added = Condition.empty('truthy')
  return isConditionGroup(condition)
    ? { ...condition, children: [...condition.children, added] }
    : { kind: 'and', children: [condition, added] }
}

/** Without the condition at the path, and without a group around the one that is left of two. */
export function withoutConditionAt(condition: UiCondition, path: ConditionPath): UiCondition {
  const position = path.at(-1)
  if (position === undefined) return Condition.empty('truthy')
  const above = path.slice(0, -1)
  const holder = conditionAt(condition, above)
  if (holder === undefined) return condition
  // What was negated goes with its "not".
  if (!isConditionGroup(holder)) return withoutConditionAt(condition, above)
  const left = withConditionAt(condition, above, () => ({
    ...holder,
    children: holder.children.toSpliced(position, 1),
  }))
  const [only, ...others] = above.length === 0 && isConditionGroup(left) ? left.children : []
  return only === undefined || others.length > 0 ? left : only
}

export const asGroup = (condition: UiCondition): UiCondition => ({ kind: 'and', children: [condition] })

export const negated = (condition: UiCondition): UiCondition =>
  condition.kind === 'not' ? condition.child : { kind: 'not', child: condition }

/** What a line asks of what stands before it. */
export type ConditionTest = 'isSet' | 'isNotSet' | ComparisonOperator

/** A condition that one line shows. */
export type ConditionLine = Exclude<UiCondition, { readonly kind: 'and' | 'or' | 'not' }>

/** A line that asks about a value of the row, and not about a list of the row above. */
export type ValueLine = Exclude<ConditionLine, { readonly kind: 'rowElement' }>

export const withOperand = (line: ValueLine, side: 'lhs' | 'rhs', source: UiValueSource): ValueLine =>
  line.kind === 'truthy' ? { ...line, source } : { ...line, [side]: source }

/** Of a condition that one line shows, with or without a "not" around it. */
export const testOf = (line: ConditionLine, isNegated: boolean): ConditionTest => {
  if (line.kind === 'comparison') return line.operator
  return isNegated ? 'isNotSet' : 'isSet'
}

/** The same operand with another test. What it was compared with stays as long as it is compared. */
export function withTest(line: ConditionLine, test: ConditionTest): UiCondition {
  if (test === 'isSet' || test === 'isNotSet') {
    const tested: UiCondition = line.kind === 'comparison' ? { kind: 'truthy', source: line.lhs } : line
    return test === 'isSet' ? tested : { kind: 'not', child: tested }
  }
  if (line.kind === 'comparison') return { ...line, operator: test }
  // The list of a row above has nothing to compare.
  if (line.kind === 'rowElement') return line
  return { kind: 'comparison', operator: test, lhs: line.source, rhs: UiValueSource.unset }
}
