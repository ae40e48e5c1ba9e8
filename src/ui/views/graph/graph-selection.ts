/*
 * Keeps the selected card or line in page state and derives from it how the graph's nodes and
 * edges stand out. `useGraphSelection` looks up the stored id in the current graph and hands the
 * selection to `applyGraphEmphasis`. That first finds what the selection touches, then the frames
 * around it, and returns copies of the nodes and edges with emphasis and stacking level. A
 * selection that matches nothing gives a wholly neutral picture.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { isTextField } from '#ui/shell/frame/use-browser-defaults.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { childrenByContainer, type Emphasis, type GraphEdge, type GraphNode } from './graph.ts'

export type GraphSelection = { readonly kind: 'node' | 'edge'; readonly id: string } | undefined

export type GraphSelectionState<Node, Edge> = {
  /** With their emphasis; empty without a graph. */
  readonly nodes: readonly Node[]
  readonly edges: readonly Edge[]
  readonly selectedNode: Node | undefined
  readonly selectedEdge: Edge | undefined
  readonly select: (selection: GraphSelection) => void
  readonly clearSelection: () => void
}

/** Lets a selected card or line stand out with all that it touches. Kept under `stateKey` while the tab is open. */
export function useGraphSelection<Node extends GraphNode, Edge extends GraphEdge>(
  stateKey: string,
  nodes: readonly Node[] | undefined,
  edges: readonly Edge[] | undefined,
): GraphSelectionState<Node, Edge> {
  const [selection, select] = usePageState<GraphSelection>(stateKey, undefined)
  const clearSelection = useCallback(() => select(undefined), [select])
  const selectedNode = selection?.kind === 'node' ? nodes?.find(({ id }) => id === selection.id) : undefined
  const selectedEdge = selection?.kind === 'edge' ? edges?.find(({ id }) => id === selection.id) : undefined
  // While `nodes` is undefined there is no graph to judge by, so a stored selection outlives the
  // wait. Only a graph that lacks the id drops it, in the effect below rather than during
  // rendering.
  const isGone = nodes !== undefined && selection !== undefined && !selectedNode && !selectedEdge

  useEffect(() => {
    if (isGone) clearSelection()
  }, [isGone, clearSelection])

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // An Escape that another handler has already claimed, or that is pressed in a text field,
      // leaves the selection alone.
      if (event.key === 'Escape' && !event.defaultPrevented && !isTextField(event.target)) clearSelection()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [clearSelection])

  const emphasised = useMemo(() => applyGraphEmphasis(nodes ?? [], edges ?? [], selection), [nodes, edges, selection])
  return { ...emphasised, selectedNode, selectedEdge, select, clearSelection }
}

/** Frames lie below the lines, and cards above them, so that no line crosses a word. */
export const GRAPH_LEVELS = { container: 0, line: 1, card: 2, highlightedCard: 3 } as const

export function applyGraphEmphasis<Node extends GraphNode, Edge extends GraphEdge>(
  nodes: readonly Node[],
  edges: readonly Edge[],
  selection: GraphSelection,
): { readonly nodes: readonly Node[]; readonly edges: readonly Edge[] } {
  const closure = selectionHighlight(nodes, edges, selection)
  const containers = childrenByContainer(nodes)
  const around = containersAround(closure.nodes, nodes)
  // With no highlighted node nothing stands out, so nothing is dimmed either. Looking at the nodes
  // is enough for lines too, because a highlighted line brings both its ends into the set.
  const emphasisOf = (isHighlighted: boolean): Emphasis => {
    if (isHighlighted) return 'highlighted'
    return closure.nodes.size === 0 ? 'neutral' : 'dimmed'
  }
  return {
    nodes: nodes.map((node) => {
      const isHighlighted = closure.nodes.has(node.id)
      const cardLevel = isHighlighted ? GRAPH_LEVELS.highlightedCard : GRAPH_LEVELS.card
      // A container stays on the lowest level even when highlighted; raised, it would cover the
      // lines and the ordinary cards inside it.
      return {
        ...node,
        zIndex: containers.has(node.id) ? GRAPH_LEVELS.container : cardLevel,
        data: { ...node.data, emphasis: !isHighlighted && around.has(node.id) ? 'neutral' : emphasisOf(isHighlighted) },
      }
    }),
    edges: edges.map((edge) =>
      edge.data === undefined
        ? edge
        : { ...edge, data: { ...edge.data, emphasis: emphasisOf(closure.edges.has(edge.id)) } },
    ),
  }
}

/** They say where a highlighted card belongs, and stay readable. */
function containersAround(ids: ReadonlySet<string>, nodes: readonly GraphNode[]): ReadonlySet<string> {
  const parents = new Map(nodes.map(({ id, parentId }) => [id, parentId]))
  const around = new Set<string>()
  for (const id of ids) {
    // Stops at a frame that is already in the set, since the earlier climb added its ancestors
    // too. The same check ends a loop of parents.
    for (let at = parents.get(id); at !== undefined && !around.has(at); at = parents.get(at)) around.add(at)
  }
  return around
}

/** A card with its lines and their other ends, or a line with its two ends. */
function selectionHighlight(
  nodes: readonly GraphNode[],
  edges: readonly GraphEdge[],
  selection: GraphSelection,
): { readonly nodes: ReadonlySet<string>; readonly edges: ReadonlySet<string> } {
  const highlighted = { nodes: new Set<string>(), edges: new Set<string>() }
  if (selection === undefined) return highlighted
  const present = new Set(nodes.map(({ id }) => id))
  // Added apart from the lines, so that a card without any still stands out.
  if (selection.kind === 'node' && present.has(selection.id)) highlighted.nodes.add(selection.id)
  for (const { id, source, target } of edges) {
    // A selected card reaches one step only: with lines `a>x` and `x>b`, selecting `a` highlights
    // `a`, `x` and `a>x`, while `b` is dimmed.
    const isMeant = selection.kind === 'edge' ? id === selection.id : source === selection.id || target === selection.id
    if (!isMeant || !present.has(source) || !present.has(target)) continue
    highlighted.edges.add(id)
    highlighted.nodes.add(source).add(target)
  }
  return highlighted
}
