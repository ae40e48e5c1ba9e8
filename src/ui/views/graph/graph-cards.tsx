import { type ComponentType, memo } from 'react'
import { type GraphBox, type GraphNode, TITLE_HEIGHT } from './graph.ts'
import { GRAPH_LEVELS } from './graph-selection.ts'
import { overlaps } from './view-of-picture.ts'

export type GraphCardProps<Node extends GraphNode> = {
  readonly node: Node
  readonly isSelected: boolean
  /** A node with others inside is drawn in two parts: lines run over its frame and below its title. */
  readonly part: 'whole' | 'frame' | 'title'
}

type GraphCardsProps<Node extends GraphNode> = {
  nodes: readonly Node[]
  boxes: ReadonlyMap<string, GraphBox>
  /** What lies outside is left out. */
  part: GraphBox | undefined
  Card: ComponentType<GraphCardProps<Node>>
  selectedId: string | undefined
  /** Must stay the same function, else all cards are drawn again. */
  onClick: (node: Node) => void
}

function Cards<Node extends GraphNode>({ nodes, boxes, part, Card, selectedId, onClick }: GraphCardsProps<Node>) {
  const cards = nodes.flatMap((node) => {
    const { id, zIndex = 0 } = node
    const box = boxes.get(id)
    if (box === undefined || (part !== undefined && !overlaps(box, part))) return []
    const drawn = { node, box, Card, onClick, isSelected: id === selectedId }
    if (zIndex !== GRAPH_LEVELS.container) return [<DrawnCard key={id} {...drawn} part="whole" level={zIndex} />]
    return [
      <DrawnCard key={id} {...drawn} part="frame" level={zIndex} />,
      <DrawnCard key={`${id}/title`} {...drawn} part="title" level={GRAPH_LEVELS.card} />,
    ]
  })
  return <>{cards}</>
}

/** Plain elements, each in the box that the layout has given to its node. */
export const GraphCards = memo(Cards) as typeof Cards

type DrawnCardProps<Node extends GraphNode> = GraphCardProps<Node> &
  Pick<GraphCardsProps<Node>, 'Card' | 'onClick'> & { box: GraphBox; level: number }

function PlainCard<Node extends GraphNode>({ box, level, Card, onClick, ...card }: DrawnCardProps<Node>) {
  const { x: left, y: top, width, height } = box
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of the picture go from card to card
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className="pointer-events-auto absolute"
      style={{ left, top, width, height: card.part === 'title' ? TITLE_HEIGHT : height, zIndex: level }}
      onClick={() => onClick(card.node)}
    >
      <Card {...card} />
    </div>
  )
}

const DrawnCard = memo(PlainCard) as typeof PlainCard
