import { amountsText } from '#core/validation/action-targets/amounts.ts'
import type { GraphEdge, GraphNode } from '#ui/views/graph/graph.ts'
import type { FlowEdge, FlowNode } from './model/flow-graph.ts'
import type { EconomyNames } from './use-economy-names.ts'
import type { VisibleGraph } from './visible-nodes.ts'

export type EconomyCard = GraphNode<{
  readonly node: FlowNode
  readonly label: string
  /** Muted, behind the label. */
  readonly note: string
}>

export type EconomyLine = GraphEdge<{ readonly edge: FlowEdge; readonly label: string }>

const UNPLACED = { x: 0, y: 0 }

/** What the canvas draws, before it is placed. */
export function economyGraph(
  { nodes, edges, centre }: VisibleGraph,
  isRowLevel: boolean,
  names: EconomyNames,
): { readonly nodes: readonly EconomyCard[]; readonly edges: readonly EconomyLine[] } {
  const cards = Array.from(nodes.values(), (node): EconomyCard => {
    const { label, note } = names.card(node)
    const data = { node, label, note: note === label ? '' : note, emphasis: 'neutral' } as const
    return { id: node.id, position: UNPLACED, data }
  })
  const lines = edges.map((edge): EconomyLine => {
    const isLoop = edge.sourceId === edge.targetId
    const amounts = isRowLevel || centre !== undefined ? flowsText(edge, names) : `×${edge.flows.length}`
    // All loops of a card run the same way, and the details count them.
    const label = isLoop ? '' : amounts
    return { id: edge.id, source: edge.sourceId, target: edge.targetId, data: { edge, label, emphasis: 'neutral' } }
  })
  return { nodes: cards, edges: lines }
}

/** The amounts of a line, or what it does where it moves none. */
export function flowsText({ kind, flows }: Pick<FlowEdge, 'kind' | 'flows'>, names: EconomyNames): string {
  if (kind === 'affects') {
    const [first = '', ...others] = new Set(flows.flatMap(({ action }) => (action ? [names.action(action.name)] : [])))
    return others.length === 0 ? first : `${first}…`
  }
  const isOfOneRow = flows.every(({ actorId }) => actorId === flows[0]?.actorId)
  return amountsText(
    flows.flatMap(({ amount }) => amount ?? []),
    isOfOneRow,
  )
}
