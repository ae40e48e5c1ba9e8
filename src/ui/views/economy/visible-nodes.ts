import { ECONOMY_LEVELS, type EconomyFlowModel, type EconomyLevel } from './model/economy-flow-model.ts'
import type { FlowGraph, FlowNode } from './model/flow-graph.ts'
import { connectionsOf, mostConnected, neighbourhoodOf, type ShownGraph } from './model/neighbourhood.ts'
import { graphOfRoles } from './model/roles.ts'

/** With more the page takes seconds to place them, and nobody finds anything. */
const MOST_CARDS = 500

/** So many can be read at a glance. */
export const CLEAR_CARDS = 150

/** So many fit into the window. What is drawn in place of too many cards keeps to it. */
const FEW_CARDS = 60

/** What of a graph is drawn. */
export type VisibleGraph = ShownGraph & {
  /** Cards without a line. */
  readonly isolatedCount: number
  readonly canShowIsolated: boolean
  /** The one thing that is shown with what gives and takes it; absent when all fits into the picture. */
  readonly centre?: FlowNode
  /** Rows that do the same are one card. */
  readonly isByRole?: true
}

type Choice = {
  readonly isRowLevel: boolean
  readonly showIsolated: boolean
  readonly centreId: string | undefined
}

/** Too many rows are shown by what they do, or as the one that was chosen with what gives and takes it. */
export function selectVisibleEconomyNodes(
  graph: FlowGraph,
  { isRowLevel, showIsolated, centreId }: Choice,
): VisibleGraph {
  const { nodes, edges } = graph
  const connections = connectionsOf(edges)
  const isolatedCount = nodes.size - connections.size
  const connected = () => new Map([...nodes].filter(([id]) => connections.has(id)))
  if (connections.size > (isRowLevel ? CLEAR_CARDS : MOST_CARDS)) {
    const around = (centre: FlowNode): VisibleGraph => ({
      ...neighbourhoodOf(graph, centre.id, FEW_CARDS),
      isolatedCount,
      canShowIsolated: false,
      centre,
    })
    const chosen = centreId === undefined ? undefined : nodes.get(centreId)
    if (chosen !== undefined) return around(chosen)
    const roles = isRowLevel && graphOfRoles({ nodes: showIsolated ? nodes : connected(), edges }, FEW_CARDS)
    if (roles) return { ...roles, isolatedCount, canShowIsolated: true, isByRole: true }
    const [first] = mostConnected(nodes.values(), edges)
    if (connections.size > MOST_CARDS && first !== undefined) return around(first)
  }
  const canShowIsolated = nodes.size <= MOST_CARDS
  return { nodes: showIsolated && canShowIsolated ? nodes : connected(), edges, isolatedCount, canShowIsolated }
}

/** What people want to see first: the thing that they chose, what they have just let in, or what most has to do with. */
export function startOf(graph: VisibleGraph, showIsolated: boolean): FlowNode | undefined {
  const { nodes, edges, centre, isolatedCount, canShowIsolated } = graph
  if (centre !== undefined) return centre
  const byConnections = mostConnected(nodes.values(), edges)
  return showIsolated && canShowIsolated && isolatedCount > 0 ? byConnections.at(-1) : byConnections[0]
}

type Levels = Pick<EconomyFlowModel, 'project'>

/** The finest level that can be read at a glance. */
export const clearestLevel = (model: Levels): EconomyLevel =>
  ECONOMY_LEVELS.find((level) => connectionsOf(model.project(level).edges).size <= CLEAR_CARDS) ?? 'package'

/** What stands for a card on another level: the cluster that holds it, or its most connected row. */
export function cardOnLevel(model: Levels, node: FlowNode, level: EconomyLevel): FlowNode | undefined {
  const { nodes, edges } = model.project(level)
  const rows = node.kind === 'cluster' ? node.members : [node]
  if (level === 'instance') return mostConnected(rows, edges)[0]
  const [row] = rows
  return [...nodes.values()].find(
    (other) => other.id === row?.id || (other.kind === 'cluster' && other.members.some(({ id }) => id === row?.id)),
  )
}
