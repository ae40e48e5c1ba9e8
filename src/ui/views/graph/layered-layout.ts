import type { ElkNode, LayoutOptions as EngineOptions } from 'elkjs/lib/elk-api.js'
import { childrenByContainer, type GraphEdge, type GraphNode, type GraphSize } from './graph.ts'
import { placeGraph } from './layout-worker.ts'
import type { LayoutEdge } from './lift-edges.ts'

export type GraphLayoutOptions = {
  readonly direction: 'RIGHT' | 'DOWN'
  readonly spacingBetweenLayers?: number
  readonly spacingNodeNode?: number
  /** Of the whole picture, as the engine writes it: "[top=8,left=8,bottom=8,right=8]". */
  readonly padding: string
  /** Further options of the engine for the whole picture and each container. */
  readonly engine?: Readonly<Record<string, string>>
}

type GraphLayoutCallbacks<Node extends GraphNode, Edge extends GraphEdge> = {
  /** Size of what contains nothing. */
  readonly measureNode: (node: Node) => GraphSize
  readonly getContainerPadding: (container: Node) => string
  /** Usually `liftEdges`. */
  readonly buildElkEdges: (edges: readonly Edge[], nodesById: ReadonlyMap<string, Node>) => readonly LayoutEdge[]
  /** The least size of a container, such as that of its title. */
  readonly measureContainer?: (container: Node) => GraphSize
  /** Columns from left to right, where the page knows them better than the engine; for graphs without containers. */
  readonly columnOf?: (node: Node) => number
}

/** Users stand before what they use. Cards get the size that was measured, containers grow around their content. */
export async function layoutLayeredGraph<Node extends GraphNode, Edge extends GraphEdge>(
  nodes: readonly Node[],
  edges: readonly Edge[],
  options: GraphLayoutOptions,
  callbacks: GraphLayoutCallbacks<Node, Edge>,
): Promise<{ readonly nodes: readonly Node[]; readonly edges: readonly Edge[] }> {
  const children = childrenByContainer(nodes)
  const entries = buildElkGraphNodes(nodes, children, options, callbacks)
  const nodesById = new Map(nodes.map((node) => [node.id, node]))
  const inContainers = new Set([...children.values()].flat().map(({ id }) => id))
  const placed = await placeGraph({
    id: '',
    layoutOptions: {
      ...containerOptions(options),
      'elk.padding': options.padding,
      ...(callbacks.columnOf && { 'elk.partitioning.activate': 'true' }),
    },
    children: nodes.flatMap(({ id }) => (inContainers.has(id) ? [] : (entries.get(id) ?? []))),
    edges: callbacks.buildElkEdges(edges, nodesById).map((edge) => ({ ...edge })),
  })
  const places = new Map<string, ElkNode>()
  const collect = (entry: ElkNode) => {
    places.set(entry.id, entry)
    entry.children?.forEach(collect)
  }
  placed.children?.forEach(collect)
  const placedNodes = nodes.map((node) => {
    const { x = 0, y = 0, width = 0, height = 0 } = places.get(node.id) ?? {}
    return { ...node, position: { x, y }, style: { width, height } }
  })
  return { nodes: placedNodes, edges }
}

/** The engine's entries by the id of their node, each container with its children. */
function buildElkGraphNodes<Node extends GraphNode>(
  nodes: readonly Node[],
  children: ReadonlyMap<string, readonly Pick<Node, 'id'>[]>,
  options: GraphLayoutOptions,
  {
    measureNode,
    getContainerPadding,
    measureContainer,
    columnOf,
  }: Omit<GraphLayoutCallbacks<Node, GraphEdge>, 'buildElkEdges'>,
): ReadonlyMap<string, ElkNode> {
  const entries = new Map<string, ElkNode>(
    nodes.map((node) => {
      if (!children.has(node.id)) {
        const layoutOptions: EngineOptions = {
          'elk.alignment': 'LEFT',
          ...(columnOf && { 'elk.partitioning.partition': String(columnOf(node)) }),
        }
        return [node.id, { id: node.id, ...measureNode(node), layoutOptions }]
      }
      const least = measureContainer?.(node)
      const layoutOptions: EngineOptions = {
        ...containerOptions(options),
        'elk.padding': getContainerPadding(node),
        'elk.alignment': 'LEFT',
        'elk.nodeSize.constraints': 'MINIMUM_SIZE',
        ...(least && { 'elk.nodeSize.minimum': `(${least.width},${least.height})` }),
      }
      return [node.id, { id: node.id, layoutOptions, children: [] }]
    }),
  )
  for (const [containerId, contained] of children) {
    const entry = entries.get(containerId)
    if (entry !== undefined) entry.children = contained.flatMap(({ id }) => entries.get(id) ?? [])
  }
  return entries
}

const containerOptions = ({ direction, spacingBetweenLayers, spacingNodeNode, engine }: GraphLayoutOptions) => ({
  'elk.algorithm': 'layered',
  'elk.direction': direction,
  // The order in which the page gives its nodes is the one that people know.
  'elk.separateConnectedComponents': 'false',
  'elk.layered.crossingMinimization.forceNodeModelOrder': 'true',
  'elk.layered.considerModelOrder.strategy': 'NODES_AND_EDGES',
  ...(spacingBetweenLayers !== undefined && {
    'elk.layered.spacing.nodeNodeBetweenLayers': String(spacingBetweenLayers),
  }),
  ...(spacingNodeNode !== undefined && { 'elk.spacing.nodeNode': String(spacingNodeNode) }),
  ...engine,
})
