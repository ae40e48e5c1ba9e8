import { invariantViolation } from '#core/values/invariant.ts'

type Components<N> = {
  /** A component stands behind every component that it can reach: dependencies come first. */
  readonly components: readonly (readonly N[])[]
  readonly componentOf: ReadonlyMap<N, number>
}

type Visit<N> = {
  readonly node: N
  readonly index: number
  readonly successors: Iterator<N>
  /** Lowest index on the open path that the node reaches. */
  lowlink: number
}

/**
 * Groups the nodes that reach each other. A node with an edge to itself is a component of one member, like a node
 * without edges. Walks with a stack of its own, so that a deep graph cannot exhaust the call stack.
 */
export function stronglyConnectedComponents<N>(adjacency: ReadonlyMap<N, Iterable<N>>): Components<N> {
  const components: N[][] = []
  const componentOf = new Map<N, number>()
  const indexOf = new Map<N, number>()
  const open: N[] = []
  const walk: Visit<N>[] = []

  const enter = (node: N) => {
    const successors = adjacency.get(node)
    if (successors === undefined) {
      return invariantViolation(`Programming invariant violated: node '${String(node)}' has no adjacency entry`)
    }
    const index = indexOf.size
    indexOf.set(node, index)
    open.push(node)
    walk.push({ node, index, successors: successors[Symbol.iterator](), lowlink: index })
  }

  const close = ({ node, index, lowlink }: Visit<N>) => {
    if (lowlink !== index) return
    const members = open.splice(open.lastIndexOf(node))
    for (const member of members) componentOf.set(member, components.length)
    components.push(members)
  }

  for (const root of adjacency.keys()) {
    if (indexOf.has(root)) continue
    enter(root)
    for (let visit = walk.at(-1); visit !== undefined; visit = walk.at(-1)) {
      const next = visit.successors.next()
      if (next.done) {
        walk.pop()
        close(visit)
        const parent = walk.at(-1)
        if (parent !== undefined) parent.lowlink = Math.min(parent.lowlink, visit.lowlink)
        continue
      }
      const index = indexOf.get(next.value)
      if (index === undefined) enter(next.value)
      else if (!componentOf.has(next.value)) visit.lowlink = Math.min(visit.lowlink, index)
    }
  }
  return { components, componentOf }
}
