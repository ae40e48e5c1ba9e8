import { memo, useId } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { type Emphasis, type GraphBox, type GraphEdge, type GraphPoint, type GraphSize, TITLE_MIDDLE } from './graph.ts'
import { GRAPH_LEVELS } from './graph-selection.ts'
import { textWidth } from './text-width.ts'
import { boxAround, overlaps } from './view-of-picture.ts'

type LineTone = 'plain' | 'gives' | 'takes'

/** How a line looks; what is not said is as plain as possible. */
export type LineLook = {
  readonly tone?: LineTone
  readonly isDashed?: boolean
  readonly hasArrow?: boolean
  readonly isHidden?: boolean
  /** Stands at the line while its card or the line itself is selected. */
  readonly label?: string | undefined
}

const COLORS: Readonly<Record<LineTone, { readonly rest: string; readonly highlighted: string }>> = {
  plain: { rest: 'text-control/60', highlighted: 'text-accent' },
  gives: { rest: 'text-success/70', highlighted: 'text-success' },
  takes: { rest: 'text-warning/70', highlighted: 'text-warning' },
}

type GraphLinesProps<Edge extends GraphEdge> = {
  edges: readonly Edge[]
  boxes: ReadonlyMap<string, GraphBox>
  /** Lines outside are left out. */
  part: GraphBox | undefined
  lookOf: (edge: Edge) => LineLook
  onSelect: (edge: Edge) => void
}

/** All lines in one drawing: hundreds of them cost no more than their paths. */
function Lines<Edge extends GraphEdge>({ edges, boxes, part, lookOf, onSelect }: GraphLinesProps<Edge>) {
  const markerId = useId()
  const lines = edges.flatMap((edge) => {
    const [source, target] = [boxes.get(edge.source), boxes.get(edge.target)]
    const look = lookOf(edge)
    if (source === undefined || target === undefined || look.isHidden) return []
    if (part !== undefined && !overlaps(boxAround([source, target]), part)) return []
    return [{ edge, look, emphasis: edge.data?.emphasis ?? 'neutral', ...linePath(source, target) }]
  })
  // What stands out is drawn last, above all others.
  lines.sort((left, right) => ORDER[left.emphasis] - ORDER[right.emphasis])
  const labelled = lines.flatMap((line) => {
    const { label = '' } = line.look
    if (line.emphasis !== 'highlighted' || label === '') return []
    return [{ ...line, labelSize: { width: textWidth(label, '12px') + 6, height: 16 } }]
  })
  const placedLabels = labelled.length === 0 ? [] : placeLabels(labelled, boxes.values())
  return (
    <svg
      aria-hidden="true"
      className="pointer-events-none absolute size-px overflow-visible"
      style={{ zIndex: GRAPH_LEVELS.line }}
    >
      {Object.entries(COLORS).map(([tone, { highlighted }]) => (
        <marker
          key={tone}
          id={`${markerId}${tone}`}
          viewBox="0 0 8 8"
          refX="7"
          refY="4"
          markerWidth="8"
          markerHeight="8"
          markerUnits="userSpaceOnUse"
          orient="auto"
          className={highlighted}
        >
          <path d="M0 0 8 4 0 8Z" fill="currentColor" />
        </marker>
      ))}
      {lines.map(({ edge, look: { tone = 'plain', isDashed, hasArrow }, emphasis, path }) => (
        <g
          key={edge.id}
          className={classNames(
            COLORS[tone][emphasis === 'highlighted' ? 'highlighted' : 'rest'],
            emphasis === 'dimmed' && 'opacity-25',
          )}
        >
          <path
            d={path}
            fill="none"
            stroke="currentColor"
            strokeWidth={emphasis === 'highlighted' ? 2 : 1}
            strokeDasharray={isDashed ? '4 3' : undefined}
            markerEnd={hasArrow ? `url(#${markerId}${tone})` : undefined}
          />
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys of the picture go from card to card */}
          <path
            d={path}
            fill="none"
            strokeWidth={10}
            className="[pointer-events:stroke] cursor-pointer"
            data-line={edge.id}
            onClick={() => onSelect(edge)}
          />
        </g>
      ))}
      {placedLabels.map(({ edge, look: { label, tone = 'plain' }, box }) => (
        <g key={edge.id}>
          {/* Hides the lines behind the words. */}
          <rect {...box} rx={3} className="fill-background" />
          <text
            x={box.x + box.width / 2}
            y={box.y + box.height / 2}
            textAnchor="middle"
            dominantBaseline="central"
            className={classNames('fill-foreground text-sm', COLORS[tone].highlighted)}
          >
            {label}
          </text>
        </g>
      ))}
    </svg>
  )
}

/** Cards stand above the lines: a label takes the first place along its line where neither they nor others hide it. */
export function placeLabels<Line extends { readonly places: readonly GraphPoint[]; readonly labelSize: GraphSize }>(
  lines: readonly Line[],
  cards: Iterable<GraphBox>,
): readonly (Line & { readonly box: GraphBox })[] {
  const taken = [...cards]
  return lines.flatMap((line) => {
    const { width, height } = line.labelSize
    const boxes = line.places.map(({ x, y }) => ({ x: x - width / 2, y: y - height / 2, width, height }))
    const box = boxes.find((free) => !taken.some((other) => overlaps(free, other))) ?? boxes[0]
    if (box === undefined) return []
    taken.push(box)
    return [{ ...line, box }]
  })
}

export const GraphLines = memo(Lines) as typeof Lines

const ORDER: Readonly<Record<Emphasis, number>> = { dimmed: 0, neutral: 1, highlighted: 2 }

/** How much lower than the others a line runs that has to go back. */
const BACKWARDS_OFFSET = 5

/** From the right of a card to the left of the next one; a line that has to go back takes the facing sides. */
export function linePath(source: GraphBox, target: GraphBox) {
  const right = source.x + source.width
  if (source === target) return loopPath(source)
  const goesBack = target.x + target.width <= source.x
  const isBeside = !goesBack && target.x < right
  const offset = TITLE_MIDDLE + (goesBack ? BACKWARDS_OFFSET : 0)
  const from = { x: goesBack ? source.x : right, y: source.y + offset }
  const to = { x: goesBack || isBeside ? target.x + target.width : target.x, y: target.y + offset }
  const bend = isBeside ? 40 : Math.max(16, Math.abs(to.x - from.x) / 2)
  const leave = from.x + (goesBack ? -bend : bend)
  const enter = to.x + (goesBack || isBeside ? bend : -bend)
  return {
    path: `M${from.x} ${from.y}C${leave} ${from.y} ${enter} ${to.y} ${to.x} ${to.y}`,
    places: (goesBack ? PLACES_BACK : PLACES).map(([at, below = 0]) => ({
      x: bezier([from.x, leave, enter, to.x], at),
      y: bezier([from.y, from.y, to.y, to.y], at) + below,
    })),
  }
}

/** Where the label of a line may stand, from its start to its end, and how far below it; the first is the usual place. */
type LabelPlace = readonly [at: number, below?: number]

const PLACES: readonly LabelPlace[] = [[0.5], [0.4], [0.6], [0.3], [0.7], [0.2], [0.8], [0.5, -16]]

/** Another line may lead forward between the same cards, with its own label. */
const PLACES_BACK: readonly LabelPlace[] = [[0.2], [0.3], [0.1], [0.4], [0.7, 12], [0.6, 12], [0.8, 12], [0.5, 12]]

const bezier = ([start, leave, enter, end]: readonly [number, number, number, number], at: number): number => {
  const rest = 1 - at
  return rest ** 3 * start + 3 * rest ** 2 * at * leave + 3 * rest * at ** 2 * enter + at ** 3 * end
}

/** Around the upper right corner of a card, back to it. */
function loopPath({ x, y, width }: GraphBox) {
  const right = x + width
  return {
    path: `M${right} ${y + TITLE_MIDDLE}C${right + 28} ${y + TITLE_MIDDLE} ${right - 14} ${y - 24} ${right - 14} ${y}`,
    places: [{ x: right + 14, y: y - 4 }],
  }
}
