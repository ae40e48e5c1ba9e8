/*
 * Runs an asynchronous layout function for a graph and turns its promise into a state that a
 * component can render. The effect starts the computation and stores the outcome together with the
 * inputs that it was made from. Each render compares those inputs with the present ones and
 * answers with pending until they match. An absent or an empty graph is answered directly, without
 * a computation.
 */
import { useLayoutEffect, useState } from 'react'
import type { GraphEdge, GraphNode } from './graph.ts'

export type GraphLayoutState<Node, Edge> =
  | { readonly status: 'idle' }
  | { readonly status: 'pending' }
  | { readonly status: 'ready'; readonly nodes: readonly Node[]; readonly edges: readonly Edge[] }
  | { readonly status: 'error'; readonly message: string }

type GraphLayoutInput<Node, Edge, Options> = {
  /** Absent while there is no graph. */
  readonly nodes: readonly Node[] | undefined
  readonly edges: readonly Edge[] | undefined
  readonly options: Options
  readonly computeLayout: (
    nodes: readonly Node[],
    edges: readonly Edge[],
    options: Options,
  ) => Promise<{ readonly nodes: readonly Node[]; readonly edges: readonly Edge[] }>
}

const IDLE = { status: 'idle' } as const
const PENDING = { status: 'pending' } as const
const EMPTY = { status: 'ready', nodes: [], edges: [] } as const

/** Runs again when one of the four inputs is another object, and never shows the result of earlier ones. */
export function useGraphLayout<Node extends GraphNode, Edge extends GraphEdge, Options>({
  nodes,
  edges,
  options,
  computeLayout,
}: GraphLayoutInput<Node, Edge, Options>): GraphLayoutState<Node, Edge> {
  // The inputs are kept beside the state so that a render with new inputs recognises an old result
  // at once, even before the effect has run again.
  const [stored, store] = useState<{
    readonly input: readonly unknown[]
    readonly state: GraphLayoutState<Node, Edge>
  }>()
  // The worker begins before the window paints the frame in which it waits.
  useLayoutEffect(() => {
    if (nodes === undefined || edges === undefined || nodes.length === 0) return
    const input = [nodes, edges, options, computeLayout]
    let isCurrent = true
    const keep = (state: GraphLayoutState<Node, Edge>) => {
      if (isCurrent) store({ input, state })
    }
    computeLayout(nodes, edges, options).then(
      (placed) => keep({ status: 'ready', nodes: placed.nodes, edges: placed.edges }),
      (error: unknown) => keep({ status: 'error', message: error instanceof Error ? error.message : String(error) }),
    )
    // Runs before the next effect and on unmount, so a promise that settles late stores nothing.
    // The computation itself goes on.
    return () => {
      isCurrent = false
    }
  }, [nodes, edges, options, computeLayout])

  if (nodes === undefined || edges === undefined) return IDLE
  if (nodes.length === 0) return EMPTY
  const current = [nodes, edges, options, computeLayout]
  return stored?.input.every((value, index) => value === current[index]) ? stored.state : PENDING
}
