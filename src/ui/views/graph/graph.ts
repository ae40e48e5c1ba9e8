/** How the selection lets a card or line stand out. */
export type Emphasis = 'neutral' | 'highlighted' | 'dimmed'

export type GraphPoint = { readonly x: number; readonly y: number }
export type GraphSize = { readonly width: number; readonly height: number }

/** A card, or a frame around those that name it as their parent. Parents stand before their children. */
export type GraphNode<Data extends object = object> = {
  readonly id: string
  readonly parentId?: string | undefined
  /** Relative to the parent; any value before the layout. */
  readonly position: GraphPoint
  /** The size that the layout found. */
  readonly style?: GraphSize
  readonly zIndex?: number
  /** False for frames that only group others. */
  readonly selectable?: boolean
  readonly data: Data & { readonly emphasis: Emphasis }
}

export type GraphEdge<Data extends object = object> = {
  readonly id: string
  readonly source: string
  readonly target: string
  readonly data?: (Data & { readonly emphasis: Emphasis }) | undefined
}

export type Graph<NodeData extends object, EdgeData extends object> = {
  readonly nodes: readonly GraphNode<NodeData>[]
  readonly edges: readonly GraphEdge<EdgeData>[]
}

/** By the id of the container, in the order of the nodes. A parent that is not among the nodes counts as none. */
export function childrenByContainer<Node extends GraphNode>(
  nodes: readonly Node[],
): ReadonlyMap<string, readonly Node[]> {
  const ids = new Set(nodes.map(({ id }) => id))
  return Map.groupBy(
    nodes.filter(({ parentId }) => parentId !== undefined && ids.has(parentId)),
    ({ parentId = '' }) => parentId,
  )
}

/** Where a card stands in the whole picture. */
export type GraphBox = GraphPoint & GraphSize

/** Of a card, and of the title of one with others inside. */
export const TITLE_HEIGHT = 28

/** Where lines meet a card. */
export const TITLE_MIDDLE = TITLE_HEIGHT / 2

export function boxesOf(nodes: readonly GraphNode[]): ReadonlyMap<string, GraphBox> {
  const boxes = new Map<string, GraphBox>()
  for (const { id, parentId, position, style } of nodes) {
    const parent = parentId === undefined ? undefined : boxes.get(parentId)
    const { width = 0, height = 0 } = style ?? {}
    boxes.set(id, { x: position.x + (parent?.x ?? 0), y: position.y + (parent?.y ?? 0), width, height })
  }
  return boxes
}
