import { childrenByContainer, TITLE_HEIGHT } from '#ui/views/graph/graph.ts'
import { type GraphLayoutOptions, layoutLayeredGraph } from '#ui/views/graph/layered-layout.ts'
import { type LayoutEdge, liftEdges } from '#ui/views/graph/lift-edges.ts'
import { textWidth } from '#ui/views/graph/text-width.ts'
import type { RelationsBox, RelationsEdge, RelationsNode } from './model/flow-graph.ts'

/** More cards in one column could only be read enlarged. */
const MOST_IN_COLUMN = 14

const PACKAGE_OPTIONS: GraphLayoutOptions = {
  direction: 'RIGHT',
  spacingBetweenLayers: 48,
  spacingNodeNode: 8,
  padding: '[top=0,left=0,bottom=0,right=0]',
}

/** Nobody knows packages by their order, so that the engine may look for the fewest crossings. */
const PROJECT_OPTIONS: GraphLayoutOptions = {
  ...PACKAGE_OPTIONS,
  spacingBetweenLayers: 40,
  engine: { 'elk.layered.crossingMinimization.forceNodeModelOrder': 'false' },
}

/** Users stand left of what they use. */
export function layoutRelationsGraph(nodes: readonly RelationsNode[], edges: readonly RelationsEdge[]) {
  const children = childrenByContainer(nodes)
  const isProject = children.size === 0
  const columns = isProject ? columnsOf(nodes, edges) : undefined
  const columnOf = ({ id, parentId }: RelationsNode) => (columns === undefined ? parentId : columns.get(id))
  const widths = new Map<string | number | undefined, number>()
  for (const node of nodes) {
    if (children.has(node.id)) continue
    const column = columnOf(node)
    widths.set(column, Math.max(widths.get(column) ?? 0, cardWidth(node)))
  }
  return layoutLayeredGraph(nodes, edges, isProject ? PROJECT_OPTIONS : PACKAGE_OPTIONS, {
    ...(columns && { columnOf: ({ id }) => columns.get(id) ?? 0 }),
    measureNode: (node) => ({ width: widths.get(columnOf(node)) ?? 0, height: TITLE_HEIGHT }),
    measureContainer: (node) => ({ width: cardWidth(node), height: TITLE_HEIGHT }),
    getContainerPadding: ({ data }) => PADDING[data.kind === 'section' && data.label === '' ? 'unnamed' : data.kind],
    buildElkEdges: (drawn, nodesById) => [
      ...liftEdges(
        drawn.filter(({ data }) => !data?.isImplied),
        nodesById,
      ),
      ...columnEdges([...children.values()]),
    ],
  })
}

/** Each package left of all on which it builds; crowded columns are divided. */
function columnsOf(nodes: readonly RelationsNode[], edges: readonly RelationsEdge[]): ReadonlyMap<string, number> {
  const used = Map.groupBy(edges, ({ source }) => source)
  const heights = new Map<string, number>()
  const heightOf = (id: string, path: ReadonlySet<string>): number => {
    const known = heights.get(id)
    if (known !== undefined) return known
    const below = (used.get(id) ?? []).filter(({ target }) => !path.has(target))
    const height = Math.max(0, ...below.map(({ target }) => heightOf(target, new Set([...path, target])) + 1))
    heights.set(id, height)
    return height
  }
  const levels = Map.groupBy(nodes, ({ id }) => heightOf(id, new Set([id])))
  const columns = [...levels]
    .sort(([left], [right]) => right - left)
    .flatMap(([, members]) => {
      const size = Math.ceil(members.length / Math.ceil(members.length / MOST_IN_COLUMN))
      return Array.from({ length: Math.ceil(members.length / size) }, (_, part) =>
        members.slice(part * size, (part + 1) * size),
      )
    })
  return new Map(columns.flatMap((members, column) => members.map(({ id }) => [id, column] as const)))
}

const PADDING = {
  frame: '[top=40,left=12,bottom=12,right=12]',
  section: '[top=24,left=0,bottom=0,right=0]',
  unnamed: '[top=4,left=0,bottom=0,right=0]',
  card: `[top=${TITLE_HEIGHT},left=8,bottom=8,right=8]`,
} as const

/** Keeps sections in their columns, also those that no line connects. */
const columnEdges = (containers: readonly (readonly RelationsNode[])[]): readonly LayoutEdge[] =>
  containers.flatMap((siblings) =>
    siblings.flatMap((from) =>
      siblings.flatMap((to): readonly LayoutEdge[] => {
        if (from.data.kind !== 'section' || to.data.kind !== 'section' || from.data.column >= to.data.column) return []
        return [{ id: JSON.stringify(['column', from.id, to.id]), sources: [from.id], targets: [to.id] }]
      }),
    ),
  )

const SIDES = 18
const GAP = 6

/** A name of sixty letters would push everything else out of sight. */
const WIDEST_CARD = 480

const cardWidth = ({ data }: RelationsNode): number => Math.min(WIDEST_CARD, wordsWidth(data))

/** Its words are cut off, unless it has room for them above its content. */
export const isTooLong = (box: RelationsBox): boolean => wordsWidth(box) > WIDEST_CARD

function wordsWidth(box: RelationsBox): number {
  if (box.kind === 'section') return textWidth(box.label, '12px')
  if (box.kind === 'frame') return textWidth(box.label, '600 15px') + SIDES
  return textWidth(box.label) + SIDES + (box.note === undefined ? 0 : GAP + textWidth(box.note, '12px'))
}
