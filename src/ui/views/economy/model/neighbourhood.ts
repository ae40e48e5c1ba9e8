/*
 * Cuts smaller pictures out of a flow graph and ranks cards by their number of lines. Where rows
 * are folded into one card, the flows of the lines nearby are joined anew with the card as their
 * end, so that none of them is lost. The graphs passed in are not changed; the only shared state
 * is the cache of line counts.
 */
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { clustersOf } from './cluster-projection.ts'
import { edgesOfFlows, type FlowEdge, type FlowGraph, type FlowNode, type RowNode } from './flow-graph.ts'

export type ShownGraph = Pick<FlowGraph, 'nodes' | 'edges'>

/**
 * The key is the array itself, so a list of edges must not change once it has been counted.
 */
const connections = new WeakMap<readonly FlowEdge[], ReadonlyMap<string, number>>()

/** How many lines lead to each card. */
export const connectionsOf = (edges: readonly FlowEdge[]): ReadonlyMap<string, number> =>
  cachedCompute(connections, edges, countConnections)

function countConnections(edges: readonly FlowEdge[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  for (const { sourceId, targetId } of edges) {
    // The set makes a line from a card to itself count once.
    for (const id of new Set([sourceId, targetId])) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  return counts
}

/** Those with the most lines first. */
export function mostConnected<Node extends FlowNode>(
  nodes: Iterable<Node>,
  edges: readonly FlowEdge[],
): readonly Node[] {
  const counts = connectionsOf(edges)
  const countOf = ({ id }: Node) => counts.get(id) ?? 0
  // Sorts a copy, and cards with equally many lines keep their order.
  return [...nodes].sort((left, right) => countOf(right) - countOf(left))
}

/** What players hold of all that something gives or takes, the most connected first. */
export function heldThingsOf({ nodes, edges: all }: ShownGraph): readonly RowNode[] {
  // Counted apart from the whole graph, so that a thing that is merely checked does not appear.
  // The same array goes to `mostConnected`, which can then reuse the counts.
  const edges = all.filter(({ kind }) => kind !== 'affects')
  const connections = connectionsOf(edges)
  const held = Array.from(nodes.values()).flatMap((node) =>
    node.kind === 'row' && !node.isActor && connections.has(node.id) ? [node] : [],
  )
  return mostConnected(held, edges)
}

/** One thing with what gives and takes it. Where these are too many, those of one resource are one card. */
export function neighbourhoodOf({ nodes, edges }: ShownGraph, centreId: string, mostCards: number): ShownGraph {
  const near = edges.filter(({ sourceId, targetId }) => sourceId === centreId || targetId === centreId)
  const shown = new Map<string, FlowNode>()
  // The centre comes first and keeps that place when its id turns up again.
  for (const id of [centreId, ...near.flatMap(({ sourceId, targetId }) => [sourceId, targetId])]) {
    const node = nodes.get(id)
    if (node !== undefined) shown.set(id, node)
  }
  const clusterIds = new Map<string, string>()
  const others = [...shown.values()].filter(({ id }) => id !== centreId)
  const clusters = clustersOf(others, 'masterDataResource')
  for (const cluster of clusters.toSorted((left, right) => right.members.length - left.members.length)) {
    // The largest groups are folded first, until the rest fits. A group of one saves no card, and
    // all after it are as small, so more than `mostCards` can remain.
    if (shown.size <= mostCards || cluster.members.length === 1) break
    shown.set(cluster.id, { ...cluster, isAmongRows: true })
    for (const { id } of cluster.members) {
      clusterIds.set(id, cluster.id)
      shown.delete(id)
    }
  }
  if (clusterIds.size === 0) return { nodes: shown, edges: near }
  return {
    nodes: shown,
    edges: edgesOfFlows(
      near.flatMap(({ flows }) => flows),
      (id) => clusterIds.get(id) ?? id,
    ),
  }
}

/** A card with all of its lines, where the picture shows only those to one other card. */
export function surroundingsOf({ nodes, edges }: ShownGraph, node: FlowNode): ShownGraph {
  if (node.kind !== 'cluster' || nodes.has(node.id)) return { nodes, edges }
  const ids = new Set(node.members.map(({ id }) => id))
  // A line between two members is kept too, and then leads from the card to itself.
  const near = edges.filter(({ sourceId, targetId }) => ids.has(sourceId) || ids.has(targetId))
  return {
    nodes: new Map(nodes).set(node.id, node),
    edges: edgesOfFlows(
      near.flatMap(({ flows }) => flows),
      (id) => (ids.has(id) ? node.id : id),
    ),
  }
}
