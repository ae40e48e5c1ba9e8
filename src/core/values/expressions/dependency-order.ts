/*
 * Puts expressions in an order in which each can be evaluated after those it references, and
 * reports circular references. The graph is first checked for unknown names, then split into
 * strongly connected components. These mark the names that lie on a circle and those that merely
 * depend on one; the rest are sorted by a depth-first walk. A breadth-first search then finds one
 * cycle per circle for the report.
 */
import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import { invariantViolation } from '#core/values/invariant.ts'

/** From each expression's parameter name to the names of the other expressions that it references. */
type ExpressionGraph = ReadonlyMap<string, readonly string[]>

type ExpressionOrder = {
  /** Every name after the names it references; cyclic names and what depends on them are left out. */
  readonly sorted: readonly string[]
  /** One shortest cycle for each circle of references; its first name is not repeated at the end. */
  readonly cycles: readonly (readonly [string, ...string[]])[]
  readonly cyclicNodes: ReadonlySet<string>
  /**
   * In no circle themselves, but their references lead to one, directly or over several steps.
   */
  readonly cycleDependentNodes: readonly string[]
}

export function orderExpressionDependencies(graph: ExpressionGraph): ExpressionOrder {
  // Later steps read a missing entry as an empty list, so an unknown name would pass unnoticed
  // without this check.
  for (const [name, references] of graph) {
    const unknown = references.find((reference) => !graph.has(reference))
    if (unknown !== undefined) {
      invariantViolation(`expression node '${name}' references unknown node '${unknown}'`)
    }
  }
  const { components, componentOf } = stronglyConnectedComponents(graph)
  const cyclicNodes = new Set<string>()
  const cycleDependentNodes = new Set<string>()
  // Relies on referenced components coming before those that reference them, because a name is
  // marked as dependent only if a name it references is marked already. If 'late' references
  // 'early' and 'early' a circle, 'early' has to be seen first.
  for (const component of components) {
    for (const name of component) {
      const references = graph.get(name) ?? []
      // A component of a single name is a circle only if the name references itself.
      if (component.length > 1 || references.includes(name)) cyclicNodes.add(name)
      else if (references.some((reference) => cyclicNodes.has(reference) || cycleDependentNodes.has(reference))) {
        cycleDependentNodes.add(name)
      }
    }
  }
  return {
    sorted: sortIndependentNodes(graph, cyclicNodes, cycleDependentNodes),
    cycles: representativeCycles(graph, cyclicNodes, componentOf),
    cyclicNodes,
    cycleDependentNodes: [...cycleDependentNodes],
  }
}

/** Walks with a stack of its own, because a chain of references may be long. */
function sortIndependentNodes(
  graph: ExpressionGraph,
  cyclic: ReadonlySet<string>,
  cycleDependent: ReadonlySet<string>,
): readonly string[] {
  const sorted: string[] = []
  const visited = new Set<string>()
  const frames: { readonly name: string; readonly references: Iterator<string> }[] = []
  const enter = (name: string) => {
    if (visited.has(name) || cyclic.has(name) || cycleDependent.has(name)) return
    visited.add(name)
    frames.push({ name, references: (graph.get(name) ?? []).values() })
  }
  for (const start of graph.keys()) {
    enter(start)
    // The top frame is read anew on each turn, since enter may have pushed a reference that has to
    // be finished first.
    for (let frame = frames.at(-1); frame !== undefined; frame = frames.at(-1)) {
      const reference = frame.references.next()
      if (reference.done) {
        sorted.push(frame.name)
        frames.pop()
      } else {
        enter(reference.value)
      }
    }
  }
  return sorted
}

function representativeCycles(
  graph: ExpressionGraph,
  cyclic: ReadonlySet<string>,
  componentOf: ReadonlyMap<string, number>,
): ExpressionOrder['cycles'] {
  const reported = new Set<number>()
  const cycles: [string, ...string[]][] = []
  for (const name of graph.keys()) {
    if (!cyclic.has(name)) continue
    const component = componentOf.get(name)
    if (component === undefined) invariantViolation(`cyclic expression node '${name}' has no component index`)
    // The first name of a component in graph order starts its cycle; the other names of that
    // component add no report.
    if (reported.has(component)) continue
    reported.add(component)
    cycles.push(shortestCycle(graph, name, (reference) => componentOf.get(reference) === component))
  }
  return cycles
}

/** Searches breadth first from the start until a reference leads back to it. */
function shortestCycle(
  graph: ExpressionGraph,
  start: string,
  isInside: (name: string) => boolean,
): [string, ...string[]] {
  const reachedFrom = new Map<string, string>()
  const queue = [start]
  // The loop also visits names pushed while it runs, which makes the array a queue.
  for (const name of queue) {
    for (const reference of graph.get(name) ?? []) {
      if (reference === start) return [start, ...pathTo(name, start, reachedFrom)]
      // A way back to the start cannot leave its component, so names outside need no search. The
      // first link to a name is kept, as it belongs to a shortest way.
      if (reachedFrom.has(reference) || !isInside(reference)) continue
      reachedFrom.set(reference, name)
      queue.push(reference)
    }
  }
  return invariantViolation(`Invariant violation: expression node '${start}' is in no cycle`)
}

/**
 * Follows the links back from the end and leaves the start out. For a name that references itself
 * the path is empty, and the cycle is that name alone.
 */
function pathTo(end: string, start: string, reachedFrom: ReadonlyMap<string, string>): string[] {
  const path: string[] = []
  for (let name: string | undefined = end; name !== undefined && name !== start; name = reachedFrom.get(name)) {
    path.push(name)
  }
  return path.reverse()
}
