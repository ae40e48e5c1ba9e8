import { ECONOMY_LEVELS, type EconomyFlowModel, type EconomyLevel } from './model/economy-flow-model.ts'
import type { FlowGraph, FlowNode } from './model/flow-graph.ts'
import { connectionsOf, mostConnected, neighbourhoodOf, type ShownGraph } from './model/neighbourhood.ts'

/** With more the page takes seconds to place them, and nobody finds anything. */
const MOST_CARDS = 500

/** So many can be read at a glance. */
export const CLEAR_CARDS = 150

/** What of a graph is drawn. */
export type VisibleGraph = ShownGraph & {
  /** Cards without a line. */
  readonly isolatedCount: number
  readonly canShowIsolated: boolean
  /** The one thing that is shown with what gives and takes it; absent when all fits into the picture. */
  readonly centre?: FlowNode
}

export function selectVisibleEconomyNodes(
  graph: FlowGraph,
  showIsolated: boolean,
  centreId: string | undefined,
): VisibleGraph {
  const connections = connectionsOf(graph.edges)
  const isolatedCount = graph.nodes.size - connections.size
  if (connections.size > MOST_CARDS) {
    const chosen = centreId === undefined ? undefined : graph.nodes.get(centreId)
    const centre = chosen ?? mostConnected(graph.nodes.values(), graph.edges)[0]
    if (centre !== undefined) {
      return { ...neighbourhoodOf(graph, centre.id, CLEAR_CARDS), isolatedCount, canShowIsolated: false, centre }
    }
  }
  const canShowIsolated = graph.nodes.size <= MOST_CARDS
  const { edges } = graph
  if (showIsolated && canShowIsolated) return { nodes: graph.nodes, edges, isolatedCount, canShowIsolated }
  const nodes = new Map([...graph.nodes].filter(([id]) => connections.has(id)))
  return { nodes, edges, isolatedCount, canShowIsolated }
}

/** The finest level that can be read at a glance. */
export const clearestLevel = (model: EconomyFlowModel): EconomyLevel =>
  ECONOMY_LEVELS.find((level) => connectionsOf(model.project(level).edges).size <= CLEAR_CARDS) ?? 'package'

/** What stands for a card on another level: the cluster that holds it, or its most connected row. */
export function cardOnLevel(model: EconomyFlowModel, node: FlowNode, level: EconomyLevel): FlowNode | undefined {
  const { nodes, edges } = model.project(level)
  const rows = node.kind === 'cluster' ? node.members : [node]
  if (level === 'instance') return mostConnected(rows, edges)[0]
  const [row] = rows
  return [...nodes.values()].find(
    (other) => other.id === row?.id || (other.kind === 'cluster' && other.members.some(({ id }) => id === row?.id)),
  )
}
